// Outgoing and incoming call invitations. Not built yet: no call ever rings.
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'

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

export interface CallsApi {
  incomingCall: IncomingCall | null
}

const NONE = inertSlice<CallsApi>({ incomingCall: null })

export const useCallInvites = (_options: Partial<CallEvents>): Slice<CallsApi> => NONE

export const CallsContext = domainContext<CallsApi>('useCallsApi')
export const useCallsApi = selectorHook(CallsContext)
