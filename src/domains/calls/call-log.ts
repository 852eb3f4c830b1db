// What is reported for each way in which a ring, or a call between two friends, can end.
import type { CallKind, CallLogEntry } from '../../../shared/frames/index.ts'
import { sleptMs } from '../../ground/state/sleep.ts'

/** Of the running call, if it began between two friends. */
export interface CallLogContext extends Pick<CallLogEntry, 'roomId' | 'withUserId' | 'direction' | 'kind'> {
  /** When someone else was first seen in the room. */
  connectedAt: number | null
  /** Two or more others have been in the room at once. */
  group: boolean
}

/** "quiet": the friend is not to be heard for a while. Only "declined" is a person's answer. */
export type RingEnding = 'declined' | 'busy' | 'timeout' | 'cancelled' | 'quiet'

export const ringCallLog = (
  { from, roomId, kind }: { from: { userId: string }; roomId: string; kind: CallKind },
  ending: RingEnding,
): CallLogEntry => ({
  withUserId: from.userId,
  roomId,
  direction: 'incoming',
  kind,
  outcome: ending === 'declined' ? 'declined' : 'missed',
  durationSec: 0,
})

export function remoteDeclinedCallLog(context: CallLogContext | null, roomId: string): CallLogEntry | null {
  if (context?.roomId !== roomId || context.connectedAt !== null) return null
  const { withUserId, kind } = context
  return { withUserId, roomId, direction: 'outgoing', kind, outcome: 'declined', durationSec: 0 }
}

export function concludedCallLog(context: CallLogContext | null, now: number): CallLogEntry | null {
  if (!context) return null
  const { connectedAt, group, ...call } = context
  if (group) return null
  if (connectedAt === null) return call.direction === 'outgoing' ? { ...call, outcome: 'missed', durationSec: 0 } : null
  const awakeMs = now - connectedAt - sleptMs(connectedAt, now)
  return { ...call, outcome: 'answered', durationSec: Math.max(0, Math.round(awakeMs / 1000)) }
}

/** Null when nothing changes. */
export function callLogRosterUpdate(context: CallLogContext, peerCount: number, now: number) {
  const group = context.group || peerCount > 1
  const connectedAt = context.connectedAt ?? (peerCount > 0 ? now : null)
  return group === context.group && connectedAt === context.connectedAt ? null : { connectedAt, group }
}
