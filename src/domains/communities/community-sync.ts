import type { ChannelRef, ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { createMultiPartyChat, type MultiPartyKind } from '../../ground/chat/multi-party.ts'
import type { ChatEnvironment } from '../../ground/chat/pending-sends.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { communityActions } from './actions.ts'
import { createAsks } from './asks.ts'
import { channelAuthorName } from './authors.ts'
import { handleCommunityFrame } from './frames.ts'
import { createOutcomes } from './outcomes.ts'
import { communityWithChannel, NO_RECORDS } from './records.ts'
import { withRoster } from './roster-wait.ts'
import { isDone, settingOf } from './settings.ts'
import type { Communities, CommunitiesState, CommunitySyncOptions } from './types.ts'

/** The account's communities, kept in step with the gateway. `options` is asked anew at every use. */
export function createCommunitySync(options: () => CommunitySyncOptions, environment: ChatEnvironment) {
  const { clock } = environment
  const send: Send = (frame) => options().send(frame)
  const base = {
    records: createStore(NO_RECORDS),
    homes: new Map<string, string>(),
    asks: createAsks(clock),
    now: clock.now,
    monotonic: clock.monotonic,
    after: clock.after,
    options,
  }
  const slice: Communities = {
    ...base,
    chat: createMultiPartyChat(channelKind(base), options, environment),
    outcomes: createOutcomes(options),
    voice: createStore<ChannelRef | null>(null),
  }

  return {
    state: publishedState(slice),
    actions: communityActions(slice, send),
    start: slice.chat.start,
    handle: (frame: ServerFrame) => handleCommunityFrame(slice, frame),
    reset() {
      slice.chat.reset()
      slice.asks.clear()
      slice.outcomes.reset()
      slice.homes.clear()
      slice.voice.set(null)
      slice.records.set(NO_RECORDS)
    },
    settingOf: (frame: ClientFrame) => settingOf(slice, frame),
    isDone: (frame: ClientFrame) => isDone(slice, frame),
    messageOf: slice.chat.messageOf,
    restoreOutbox: slice.chat.pending.restore,
    outboxDropped: slice.chat.pending.dropped,
  }
}

const channelKind = ({ homes, ...slice }: Omit<Communities, 'chat' | 'outcomes' | 'voice'>): MultiPartyKind => ({
  sendType: 'channel-send',
  requestPage(channelId, cursor) {
    const communityId = homes.get(channelId)
    if (communityId) slice.options().send({ type: 'channel-history-req', communityId, channelId, ...cursor })
  },
  reportRead(channelId, upToTs) {
    const communityId = homes.get(channelId)
    if (communityId) slice.options().send({ type: 'channel-read', communityId, channelId, upToTs })
  },
  notify(channelId, message, mentionsMe) {
    const records = slice.records.get()
    const community = records.communities[message.communityId ?? ''] ?? communityWithChannel(records, channelId)
    if (!community) return
    withRoster(slice, community.id, (roster) => {
      const author = channelAuthorName(message, community, roster)
      slice.options().onChannelMessage?.(message, community, author, mentionsMe)
    })
  },
})

/** Only what screens read, so that the bookkeeping of requests and cuts redraws nothing. */
function publishedState({ chat: { threads, reading, pending, typing, reads }, records }: Communities) {
  const current = (): CommunitiesState => ({
    ...records.get(),
    channelMessages: threads.get().messages,
    channelPins: threads.get().pins,
    channelHasMore: threads.get().hasMore,
    channelHasMoreNewer: threads.get().hasMoreNewer,
    channelStaleUpTo: threads.get().staleUpTo,
    channelJumpTarget: threads.get().jumpTarget,
    channelUnread: reading.badges.get().unread,
    channelMentionUnread: reading.badges.get().mentionUnread,
    channelTyping: typing.marks.get(),
    channelReads: reads.get(),
    pendingChannelSends: pending.rows.get(),
  })

  const state = createStore(current())
  for (const source of [records, threads, reading.badges, pending.rows, typing.marks, reads]) {
    source.subscribe(() => state.set(patched(state.get(), current())))
  }
  return state
}
