// Saying that one is in a call, or no longer.

export type CallClientFrame =
  | { type: 'dm-call-join'; withUserId: string }
  | { type: 'dm-call-leave'; withUserId: string }
  | { type: 'group-call-join'; groupId: string }
  | { type: 'group-call-leave'; groupId: string }
