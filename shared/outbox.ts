import type { ClientFrame } from './frames/index.ts'

/** What the server holds of a setting, under the names of the frame that sets it. */
export type SettingValues = Readonly<Record<string, unknown>>

/** Something that a person did, or a read, which waits for the gateway or for the news that it has arrived. */
export interface OutboxEntry {
  msg: ClientFrame
  queuedAt: number
  /** It went to a socket before, and nobody knows whether it arrived. */
  written?: boolean
  /** Of a setting: what the server held when the person changed it, and what own changes had made of that since. */
  before?: readonly SettingValues[]
  /** Of a setting that was given up: the names of what wasn't changed. */
  lost?: readonly string[]
}

const MAX_PERSISTED_OUTBOX = 200

export const capPersistedOutbox = <Entry>(entries: readonly Entry[]): Entry[] => entries.slice(-MAX_PERSISTED_OUTBOX)

/** The longest JSON text of unsent secret messages that is stored. */
export const SECRET_OUTBOX_MAX_CHARS = 4 * 2 ** 20
