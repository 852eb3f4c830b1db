// Direct messages and groups under one set of names, so that the same moves and checks serve both.
import type { MemoryService } from '../../service/index.ts'
import type { createDmSync } from '../../src/domains/dms/dm-sync.ts'
import type { createGroupSync } from '../../src/domains/groups/group-sync.ts'

interface Slices {
  dms: ReturnType<typeof createDmSync>
  groups: ReturnType<typeof createGroupSync>
}

/** The service begins the id of a group with "g", and that of a person with "u". */
export const isGroup = (convoId: string): boolean => convoId.startsWith('g')

/** Each map is by conversation id. */
export function heldBy({ dms, groups }: Slices) {
  // The two sets of ids can't collide, since a group's begins with "g" and a person's with "u".
  // That is why the maps below can be spread together without one entry replacing another.
  const [d, g] = [dms.state.get(), groups.state.get()]
  return {
    messages: { ...d.dms, ...g.groupMessages },
    pending: { ...d.pendingDms, ...g.pendingGroupSends },
    hasMore: { ...d.hasMoreHistory, ...g.groupHasMore },
    hasMoreNewer: { ...d.hasMoreNewerHistory, ...g.groupHasMoreNewer },
    unread: { ...d.unread, ...g.groupUnread },
    mentionUnread: { ...d.mentionUnread, ...g.groupMentionUnread },
  }
}

/**
 * Binds the conversation's id, so callers pass just what differs between moves. Edits, removals
 * and reactions reach the slice by message id alone, whereas their counterparts for groups pass
 * the group's id too.
 */
const withFriend = (dms: Slices['dms']['actions'], id: string) => ({
  // Without a reply the options are {} and have no replyToId key at all, instead of a key that
  // holds undefined. An empty string counts as no reply as well.
  send: (body: string, replyToId?: string) => dms.sendDm(id, body, { ...(replyToId && { replyToId }) }),
  retry: (nonce: string) => dms.retryPendingDm(id, nonce),
  edit: (messageId: string, body: string, base?: number) => dms.editDm(messageId, body, [], base),
  remove: (messageId: string) => dms.deleteDm(messageId),
  react: (messageId: string, emoji: string, add: boolean) => dms.reactDm(messageId, emoji, add),
  markRead: () => dms.markRead(id),
  sendRead: (upToTs: number) => dms.sendRead(id, upToTs),
  loadNewest: () => dms.requestHistory(id),
  loadOlder: () => dms.loadOlderHistory(id),
  loadNewer: () => dms.loadNewerHistory(id),
  jumpTo: (messageId: string) => dms.jumpToMessage(id, messageId),
  cancelJump: () => dms.cancelJump(id),
  returnToPresent: () => dms.returnToPresent(id),
})

/**
 * The return type is taken from withFriend, so a move added there and forgotten here fails to
 * compile. It also gives the parameters below their types.
 */
const inGroup = (groups: Slices['groups']['actions'], id: string): ReturnType<typeof withFriend> => ({
  send: (body, replyToId) => groups.sendGroupMessage(id, body, { ...(replyToId && { replyToId }) }),
  retry: (nonce) => groups.retryPendingGroupSend(id, nonce),
  edit: (messageId, body, base) => groups.editGroupMessage(id, messageId, body, [], base),
  remove: (messageId) => groups.deleteGroupMessage(id, messageId),
  react: (messageId, emoji, add) => groups.reactGroupMessage(id, messageId, emoji, add),
  markRead: () => groups.markGroupRead(id),
  sendRead: (upToTs) => groups.sendGroupRead(id, upToTs),
  loadNewest: () => groups.requestGroupHistory(id),
  loadOlder: () => groups.loadOlderGroupHistory(id),
  loadNewer: () => groups.loadNewerGroupHistory(id),
  jumpTo: (messageId) => groups.jumpToGroupMessage(id, messageId),
  cancelJump: () => groups.cancelGroupJump(id),
  returnToPresent: () => groups.returnGroupToPresent(id),
})

/**
 * Goes by the id alone and doesn't check that the conversation exists: 'g7' gets the moves of a
 * group, 'u3' those of a person. Each call builds a new set around the slice's current actions.
 */
export const actionsIn = ({ dms, groups }: Slices, convoId: string) =>
  isGroup(convoId) ? inGroup(groups.actions, convoId) : withFriend(dms.actions, convoId)

/** What the service holds, as that person would be sent it. */
export const storedThread = (service: MemoryService, userId: string, convoId: string) =>
  isGroup(convoId) ? service.groupThread(userId, convoId) : service.thread(userId, convoId)
