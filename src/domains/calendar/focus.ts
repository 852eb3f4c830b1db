// What a community's calendar is to open on. Other screens ask before they navigate, and the calendar takes the ask.

const requests = new Map<string, string>()
const members = new Map<string, string>()
const myTime = new Set<string>()
const listeners = new Set<() => void>()

function notify() {
  for (const listener of [...listeners]) listener()
}

/** The listener is called after every ask, and not when one is taken or dropped. */
export function subscribeCalendarFocus(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function focusCalendarRequest(communityId: string, requestId: string): void {
  requests.set(communityId, requestId)
  notify()
}

export const peekCalendarFocus = (communityId: string): string | undefined => requests.get(communityId)

/** Leaves a newer ask alone. */
export function clearCalendarFocus(communityId: string, requestId: string): void {
  if (requests.get(communityId) === requestId) requests.delete(communityId)
}

export function focusCalendarMember(communityId: string, userId: string): void {
  members.set(communityId, userId)
  notify()
}

export const peekCalendarMember = (communityId: string): string | undefined => members.get(communityId)

/** Leaves a newer ask alone. */
export function clearCalendarMember(communityId: string, userId: string): void {
  if (members.get(communityId) === userId) members.delete(communityId)
}

export function focusCalendarMyTime(communityId: string): void {
  myTime.add(communityId)
  notify()
}

export const takeCalendarMyTime = (communityId: string): boolean => myTime.delete(communityId)

export function dropCalendarFocusOutside(keep: ReadonlySet<string>): void {
  for (const asks of [requests, members, myTime]) {
    for (const communityId of asks.keys()) if (!keep.has(communityId)) asks.delete(communityId)
  }
}

export const clearAllCalendarFocus = (): void => dropCalendarFocusOutside(new Set())
