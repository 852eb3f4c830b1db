import type { BoundThread } from '../domains/calls/index.ts'

interface Screen {
  /** Something hides the conversation, such as a video in full screen. */
  covered: boolean
  /** The home screen is in front: there is no call, or it is minimised. */
  viewingChat: boolean
  selectedFriend: string | null
  selectedGroupId: string | null
  bound: BoundThread
  /** The call's side panel is visible, at its chat. */
  callChatShown: boolean
}

/** The conversation that the person can see, whose messages count as read and raise no notification. */
export function activeConversation(screen: Screen) {
  const { covered, viewingChat, selectedFriend, selectedGroupId, bound, callChatShown } = screen
  if (covered || !(viewingChat || callChatShown)) return { activeDmId: null, activeGroupId: null }
  if (viewingChat) return { activeDmId: selectedFriend, activeGroupId: selectedGroupId }
  return { activeDmId: bound.friend?.userId ?? null, activeGroupId: bound.group?.id ?? null }
}
