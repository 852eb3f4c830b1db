import type { Page } from 'playwright'
import { openConversation } from './friends.ts'
import { newFriendOf, startService } from './service.ts'
import { startSignedIn } from './sign-in.ts'

export const reconnectingBanner = (page: Page) => page.getByText(/^Reconnecting…/)

/** Rows that are still on their way, or have failed. */
export const waitingRows = (page: Page) => page.locator('article.pending')

/** Two friends on a service of their own. A client of theirs starts with their conversation open, and still empty. */
export async function adaAndBea() {
  const service = await startService()
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')

  async function startTalking(account: typeof ada, friendName: string) {
    const client = await startSignedIn(service, account)
    await openConversation(client.page, friendName)
    await client.page.getByText(`This is the start of your chat with ${friendName}`).waitFor()
    return client
  }

  return {
    service,
    ada,
    bea,
    startAda: () => startTalking(ada, 'Bea'),
    startBea: () => startTalking(bea, 'Ada'),
    /** The words that the service holds. */
    stored: () => service.thread(ada.id, bea.id).map(({ body }) => body),
  }
}
