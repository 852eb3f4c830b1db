/*
 * Lets the page load and save two sorts of outbox, ordinary and secret, each over its own pair of
 * channels.
 */
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { getSession } from '../session/index.ts'

export function registerOutboxHandlers(): void {
  const { outboxes } = getSession()
  handle(CH.outbox.load, outboxes.load)
  handle(CH.outbox.save, outboxes.save)
  handle(CH.outbox.secretLoad, outboxes.loadSecret)
  handle(CH.outbox.secretSave, outboxes.saveSecret)
}
