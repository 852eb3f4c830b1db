import type { Messages } from '../../ground/chat/history.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { DmsApi } from '../dms/index.ts'
import type { GroupsApi } from '../groups/index.ts'

/** What is held of one conversation, of whatever kind. */
export interface HeldThread {
  messages?: Messages
  /** Known once a history page has landed. */
  hasMore?: boolean
  /** The messages are old ones that a jump has loaded. */
  hasMoreNewer?: boolean
  /** There was an outage, and no page has come since. */
  staleUpTo?: number
  jumpTarget?: string
}

export const heldDm = (api: DmsApi, id: string): HeldThread => ({
  messages: api.dms[id],
  hasMore: api.hasMoreHistory[id],
  hasMoreNewer: api.hasMoreNewerHistory[id],
  staleUpTo: api.staleUpTo[id],
  jumpTarget: api.jumpTarget[id],
})

export const heldGroup = (api: GroupsApi, id: string): HeldThread => ({
  messages: api.groupMessages[id],
  hasMore: api.groupHasMore[id],
  hasMoreNewer: api.groupHasMoreNewer[id],
  staleUpTo: api.groupStaleUpTo[id],
  jumpTarget: api.groupJumpTarget[id],
})

export const heldChannel = (api: CommunitiesApi, id: string): HeldThread => ({
  messages: api.channelMessages[id],
  hasMore: api.channelHasMore[id],
  hasMoreNewer: api.channelHasMoreNewer[id],
  staleUpTo: api.channelStaleUpTo[id],
  jumpTarget: api.channelJumpTarget[id],
})

/** The newest messages are there to be read. Until then a conversation keeps its unread count, though it is open. */
export const isLoaded = ({ messages = [], hasMore, hasMoreNewer, staleUpTo }: HeldThread): boolean =>
  (hasMore !== undefined || messages.length > 0) && !hasMoreNewer && staleUpTo === undefined
