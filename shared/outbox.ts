import type { ClientFrame } from './frames/index.ts'

/** A frame that waits for the gateway. */
export interface OutboxEntry {
  msg: ClientFrame
  queuedAt: number
  /** It went to a socket before, and nobody knows whether it arrived. */
  written?: boolean
  /** What the server held of the values that it changes, when the person changed them. */
  before?: object
  /** It was given up because the same was changed elsewhere while it waited. */
  overtaken?: boolean
}

const MAX_PERSISTED_OUTBOX = 200

export const capPersistedOutbox = <Entry>(entries: readonly Entry[]): Entry[] => entries.slice(-MAX_PERSISTED_OUTBOX)

/** The longest JSON text of unsent secret messages that is stored. */
export const SECRET_OUTBOX_MAX_CHARS = 4 * 2 ** 20
