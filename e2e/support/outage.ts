import type { Page } from 'playwright'
import type { Client } from './client.ts'
import { openConversation } from './friends.ts'
import { newFriendOf, sharedService } from './service.ts'
import { borrowSignedIn } from './shared-client.ts'
import { startSignedIn } from './sign-in.ts'

export const reconnectingBanner = (page: Page) => page.getByText(/^Reconnecting…/)

async function talkingTo(friendName: string, signingIn: Promise<Client>) {
  const client = await signingIn
  await openConversation(client.page, friendName)
  await client.page.getByText(`This is the start of your chat with ${friendName}`).waitFor()
  return client
}

/** Two friends on an empty service. A client of theirs, borrowed or started, has their empty conversation open. */
export async function adaAndBea() {
  const service = await sharedService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  return {
    service,
    ada,
    bea,
    borrowAda: () => talkingTo('Bea', borrowSignedIn(service, ada)),
    borrowBea: () => talkingTo('Ada', borrowSignedIn(service, bea)),
    startAda: () => talkingTo('Bea', startSignedIn(service, ada)),
    startBea: () => talkingTo('Ada', startSignedIn(service, bea)),
    /** The words that the service holds. */
    stored: () => service.thread(ada.id, bea.id).map(({ body }) => body),
  }
}
