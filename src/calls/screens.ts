import type { ReactNode } from 'react'
import { laterScreen } from '../state/later.ts'
import type { IncomingCall } from './invites.ts'
import type { PeopleSource } from './people.ts'
import type { CallSession } from './session.ts'
import type { CallState } from './state.ts'

/** The tiles and controls, with the screen picker, the audio diagnostics and the floating reactions over them. */
export const CallScreen = laterScreen<{
  session: CallSession
  call: CallState
  people: PeopleSource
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
