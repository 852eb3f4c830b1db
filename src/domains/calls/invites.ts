// Outgoing and incoming call invitations. Not built yet: no call ever rings.
import type { CallEvent } from '../../../shared/frames/index.ts'
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'
import { notBuilt } from '../../ground/state/later.ts'
import type { ByKey } from '../../ground/state/records.ts'

export type CallKind = 'voice' | 'video'

export interface IncomingCall {
  roomId: string
  from: { userId: string; displayName: string }
  kind: CallKind
}

export interface CallEvents {
  onCallDeclined(byUserId: string, roomId: string): void
  onCallReach(toUserId: string, roomId: string, reach: string): void
  onCallNoAnswer(toUserId: string, roomId: string): void
  onCallCancelled(fromUserId: string, roomId: string, kind: CallKind): void
  onCallPromoted(roomId: string, groupId: string): void
  onCallbackRequested(fromUserId: string): void
  onCallbackSent(toUserId: string): void
}

/** A running call between two friends. */
export interface DmCallState {
  roomId: string
  participantIds: readonly string[]
}

/** A friend asks to be called back. */
export interface CallbackRequest {
  fromUserId: string
  at: number
}

export interface CallsApi {
  incomingCall: IncomingCall | null
  /** Both by friend. The events are oldest first. */
  callEvents: ByKey<readonly CallEvent[]>
  dmCalls: ByKey<DmCallState>
  callbackRequests: readonly CallbackRequest[]
  requestCallback(toUserId: string): void
  dismissCallback(fromUserId: string): void
}

export const NO_CALLS: CallsApi = {
  incomingCall: null,
  callEvents: {},
  dmCalls: {},
  callbackRequests: [],
  requestCallback: notBuilt,
  dismissCallback: notBuilt,
}

const NONE = inertSlice(NO_CALLS)

export const useCallInvites = (_options: Partial<CallEvents>): Slice<CallsApi> => NONE

export const CallsContext = domainContext<CallsApi>('useCallsApi')
export const useCallsApi = selectorHook(CallsContext)
