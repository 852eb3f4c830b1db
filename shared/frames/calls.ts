// Saying that one is in a call, or no longer.

export type CallClientFrame =
  | { type: 'dm-call-join'; withUserId: string }
  | { type: 'dm-call-leave'; withUserId: string }
  | { type: 'group-call-join'; groupId: string }
  | { type: 'group-call-leave'; groupId: string }

/** One call of the history with a friend. */
export interface CallEvent {
  id: string
  ts: number
  callerId: string
  calleeId: string
  kind: 'voice' | 'video'
  outcome: 'answered' | 'missed' | 'declined'
  durationSec?: number
}
