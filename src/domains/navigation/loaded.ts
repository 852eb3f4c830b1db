// A conversation of which nothing has arrived keeps its unread count when it is opened: offline, nobody can read it.
import type { Messages } from '../../ground/chat/history.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { DmsApi } from '../dms/index.ts'
import type { GroupsApi } from '../groups/index.ts'

/** `hasMore` is known once a history page has landed. */
const isLoaded = (messages: Messages | undefined, hasMore: boolean | undefined) =>
  hasMore !== undefined || Boolean(messages?.length)

export const isDmLoaded = (api: DmsApi, id: string): boolean => isLoaded(api.dms[id], api.hasMoreHistory[id])

export const isGroupLoaded = (api: GroupsApi, id: string): boolean =>
  isLoaded(api.groupMessages[id], api.groupHasMore[id])

export const isChannelLoaded = (api: CommunitiesApi, id: string): boolean =>
  isLoaded(api.channelMessages[id], api.channelHasMore[id])
