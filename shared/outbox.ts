import type { ClientFrame } from './frames/index.ts'

/** A frame that waits for the gateway. */
export interface OutboxEntry {
  msg: ClientFrame
  queuedAt: number
}

const MAX_PERSISTED_OUTBOX = 200

export const capPersistedOutbox = <Entry>(entries: readonly Entry[]): Entry[] => entries.slice(-MAX_PERSISTED_OUTBOX)

/** The longest JSON text of unsent secret messages that is stored. */
export const SECRET_OUTBOX_MAX_CHARS = 4 * 2 ** 20
