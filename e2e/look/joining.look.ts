/*
 * Walks one signed-in account past the invite cards in a conversation, then through the create and
 * join dialogs, stopping at each for a photograph and an accessibility audit. Accounts,
 * communities, invites and the message are put into the service before a page is borrowed, so the
 * conversation already holds its three links when it opens.
 */
import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  addCommunity,
  borrowSignedIn,
  button,
  expect,
  joinDialog,
  lookUpInvite,
  newFriendOf,
  openConversation,
  photograph,
  sharedService,
} from '../support/index.ts'

const LONG = 'The Worshipful Company of Shipwrights, Riggers and Sailmakers 64'
const ARABIC = 'ورشة بناء السفن عند الرصيف الشمالي للميناء القديم'

test('creating and joining a community, and invites in a message', async () => {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const ilvo = newFriendOf(service, mirel, 'Ilvo')
  const yard = service.createCommunity(ilvo.id, { name: LONG })
  const joined = service.createCommunity(ilvo.id, { name: ARABIC, memberIds: [mirel.id] })
  // A negative expiresIn makes the second code expired from the start, so the refusal can be shown
  // without waiting. Both codes lead to the community that Mirel was not added to.
  const [open, expired] = [service.createInvite(yard.id), service.createInvite(yard.id, { expiresIn: -1 })]
  const links = [open, service.createInvite(joined.id), expired].map((code) => `palvorin://invite/${code}`)
  service.post(ilvo.id, mirel.id, `Come on in: ${links.join(' ')}`)
  const { page } = await borrowSignedIn(service, mirel)
  const { barriers, examine } = audit()
  async function look(name: string) {
    await photograph(page, name)
    await examine(page, name)
  }

  await openConversation(page, 'Ilvo')
  await expect(page.getByText('This invite has expired')).toBeVisible()
  await look('joining-cards')

  await addCommunity(page, 'Create a community')
  await page.getByRole('radio', { name: /^Company/ }).check()
  await look('joining-create')
  await page.keyboard.press('Escape')

  await addCommunity(page, 'Join with a code')
  await expect(joinDialog(page)).toBeVisible()
  await look('joining-code')
  await lookUpInvite(page, open)
  await expect(joinDialog(page)).toContainText(LONG)
  await look('joining-preview')
  await button(page, 'Back').click()
  await lookUpInvite(page, expired)
  await expect(joinDialog(page)).toContainText('This invite has expired.')
  await look('joining-refused')
  // Compared after the last look, so barriers gathered early don't keep the later photographs from
  // being taken.
  expect(barriers).toEqual([])
})
