import type { Clock } from '../../../../shared/clock.ts'
import type { Send } from '../../../ground/gateway/slice.ts'

/** The way to the server that all parts of the media slice share. */
export interface MediaLink {
  send: Send
  /** False when no connection came in time, or the sign-in ended meanwhile. */
  whenLive(): Promise<boolean>
  selfId(): string | null
  clock: Clock
}
