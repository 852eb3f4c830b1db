import type { ReactNode } from 'react'
import type { CallSession, CallState, IncomingCall, PeopleSource } from '../../domains/calls/index.ts'
import { laterScreen } from '../../ground/state/later.ts'
import type { Source } from '../../ground/state/source.ts'

/** The tiles and controls, with the screen picker, the audio diagnostics and the floating reactions over them. */
export const CallScreen = laterScreen<{
  session: CallSession
  call: CallState
  people: Source<PeopleSource>
  header: string
  groupCallName?: string
  /** The bound conversation, for the side panel. */
  thread: ReactNode
  unread: number
  minimized: boolean
  onReturn(): void
  onLeave(): void
}>()

export const IncomingCallModal = laterScreen<
  Pick<IncomingCall, 'from' | 'kind'> & { onAccept(withVideo: boolean): void; onDecline(): void }
>()
