import type { BoundThread } from '../domains/calls/index.ts'

interface Standing {
  inCall: boolean
  /** The server demands a newer version. */
  mustUpdate: boolean
  /** It is known whether someone is signed in. */
  checked: boolean
  signedIn: boolean
}

type MainArea = 'home' | 'update' | 'connecting' | 'sign-in'

/** What fills the window. Nothing takes an open call off the screen, which is drawn with the home screen. */
export function mainAreaOf({ inCall, mustUpdate, checked, signedIn }: Standing): MainArea {
  if (inCall) return 'home'
  if (mustUpdate) return 'update'
  if (!checked) return 'connecting'
  return signedIn ? 'home' : 'sign-in'
}

interface Screen {
  /** Something hides the conversation, such as a video in full screen. */
  covered: boolean
  /** The home screen is in front: there is no call, or it is minimised. */
  viewingChat: boolean
  selectedFriend: string | null
  selectedGroupId: string | null
  bound: BoundThread
  /** The call is in front, with its side panel at the chat. */
  callChatShown: boolean
}

/** The conversation that the person can see, whose messages count as read and raise no notification. */
export function activeConversation(screen: Screen) {
  const { covered, viewingChat, selectedFriend, selectedGroupId, bound, callChatShown } = screen
  if (covered || !(viewingChat || callChatShown)) return { activeDmId: null, activeGroupId: null }
  if (viewingChat) return { activeDmId: selectedFriend, activeGroupId: selectedGroupId }
  return { activeDmId: bound.friend?.userId ?? null, activeGroupId: bound.group?.id ?? null }
}
