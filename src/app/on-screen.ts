import type { BoundThread } from '../domains/calls/index.ts'
import type { Gateway } from './use-gateway.ts'

interface Screen {
  /** The home screen is in front: there is no call, or it is minimised. */
  viewingChat: boolean
  selectedFriend: string | null
  selectedGroupId: string | null
  bound: BoundThread
  /** The call's side panel is visible, at its chat. */
  callChatShown: boolean
}

/** The conversation that the person can see, which is read as it comes and raises no notification. */
export function activeConversation({ viewingChat, selectedFriend, selectedGroupId, bound, callChatShown }: Screen) {
  if (viewingChat) return { activeDmId: selectedFriend, activeGroupId: selectedGroupId }
  if (!callChatShown) return { activeDmId: null, activeGroupId: null }
  return { activeDmId: bound.friend?.userId ?? null, activeGroupId: bound.group?.id ?? null }
}

export const unreadTotalOf = (counts: Pick<Gateway, 'unread' | 'groupUnread' | 'channelUnread'>): number =>
  [counts.unread, counts.groupUnread, counts.channelUnread].flatMap(Object.values).reduce((sum, n) => sum + n, 0)
