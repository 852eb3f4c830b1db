import type { ServerFrame } from '../../../shared/frames/index.ts'
import { createMultiPartyChat, type MultiPartyKind } from '../../ground/chat/multi-party.ts'
import type { ChatEnvironment } from '../../ground/chat/pending-sends.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { groupActions } from './actions.ts'
import { type Groups, handleGroupFrame } from './frames.ts'
import { NO_ROSTER } from './roster.ts'
import type { GroupSyncOptions, GroupsState } from './types.ts'

/** The account's groups, kept in step with the gateway. `options` is asked anew at every use. */
export function createGroupSync(options: () => GroupSyncOptions, environment: ChatEnvironment) {
  const send: Send = (frame) => options().send(frame)
  const roster = createStore(NO_ROSTER)
  const kind: MultiPartyKind = {
    sendType: 'group-send',
    requestPage: (groupId, cursor) => send({ type: 'group-history-req', groupId, ...cursor }),
    reportRead: (groupId, upToTs) => send({ type: 'group-read', groupId, upToTs }),
    notify(groupId, message, mentionsMe) {
      const group = roster.get().groups[groupId]
      const sender = group?.members.find(({ userId }) => userId === message.fromUserId)
      if (group) options().onGroupMessage?.(message, group, sender?.displayName ?? 'Someone', mentionsMe)
    },
  }
  const chat = createMultiPartyChat(kind, options, environment)
  const groups: Groups = { chat, roster, options }

  return {
    state: publishedState(groups),
    actions: groupActions(groups, send),
    start: chat.start,
    handle: (frame: ServerFrame) => handleGroupFrame(groups, frame),
    reset() {
      chat.reset()
      roster.set(NO_ROSTER)
    },
    messageOf: chat.messageOf,
    restoreOutbox: chat.pending.restore,
    outboxDropped: chat.pending.dropped,
  }
}

/** Only what screens read, so that the bookkeeping of requests and cuts redraws nothing. */
function publishedState({ chat: { threads, reading, pending, typing, reads }, roster }: Groups) {
  const current = (): GroupsState => ({
    groups: roster.get().groups,
    groupCalls: roster.get().calls,
    groupMessages: threads.get().messages,
    groupPins: threads.get().pins,
    groupHasMore: threads.get().hasMore,
    groupHasMoreNewer: threads.get().hasMoreNewer,
    groupStaleUpTo: threads.get().staleUpTo,
    groupJumpTarget: threads.get().jumpTarget,
    groupUnread: reading.badges.get().unread,
    groupMentionUnread: reading.badges.get().mentionUnread,
    groupTyping: typing.marks.get(),
    groupReads: reads.get(),
    pendingGroupSends: pending.rows.get(),
  })

  const state = createStore(current())
  for (const source of [roster, threads, reading.badges, pending.rows, typing.marks, reads]) {
    source.subscribe(() => state.set(patched(state.get(), current())))
  }
  return state
}
