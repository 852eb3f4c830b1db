// A home with something in it, for the checks that look at whole screens.
import type { Page } from 'playwright'
import { expect } from './expect.ts'
import { conversationRow } from './friends.ts'
import { newFriendOf, sharedService } from './service.ts'
import { borrowSignedIn } from './shared-client.ts'
import { messageRow } from './thread.ts'

export const QUESTION = 'Are we still on for Thursday?'
export const ANSWER = 'If the tide agrees.'

/** Mirel at home: Ilvo has answered her, and Saskia's message is unread. */
export async function mirelWithFriends() {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const ilvo = newFriendOf(service, mirel, 'Ilvo')
  const saskia = newFriendOf(service, mirel, 'Saskia')
  service.post(saskia.id, mirel.id, 'The varnish needs one more day')
  service.post(ilvo.id, mirel.id, ANSWER, { replyToId: service.post(mirel.id, ilvo.id, QUESTION).id })
  const { page } = await borrowSignedIn(service, mirel)
  return { service, page, mirel, ilvo, saskia }
}

export async function openIlvo(page: Page) {
  await conversationRow(page, 'Ilvo').click()
  await expect(messageRow(page, ANSWER)).toBeVisible()
}
