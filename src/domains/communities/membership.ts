// Communities and channels come and go; nothing of them stays behind.
import type { CommunityRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import { withCutAt } from '../../ground/chat/threads.ts'
import { patched } from '../../ground/state/records.ts'
import { withChannelsOnly, withCommunitiesOnly, withCommunity } from './records.ts'
import { withRetention } from './retention.ts'
import type { Communities } from './types.ts'

const channelIdsOf = (community: CommunityRecord | undefined) => new Set(community?.channels.map(({ id }) => id))

/** Also forgets the open channel and the voice channel, or every reconnect would ask for them and be refused. */
function pruneChannelState({ records, chat, homes, voice }: Communities, keep: (channelId: string) => boolean) {
  chat.keepOnly(keep)
  chat.pending.prune(keep)
  records.update((held) => withChannelsOnly(held, keep))
  voice.update((joined) => (joined && keep(joined.channelId) ? joined : null))
  for (const channelId of homes.keys()) if (!keep(channelId)) homes.delete(channelId)
}

function pruneCommunities({ records, asks }: Communities, keep: (communityId: string) => boolean) {
  for (const communityId of Object.keys(records.get().communities))
    if (!keep(communityId)) asks.forgetCommunity(communityId)
  records.update((held) => withCommunitiesOnly(held, keep))
}

export function askForRoster({ asks, options }: Pick<Communities, 'asks' | 'options'>, communityId: string): void {
  asks.rosters.note(communityId)
  options().send({ type: 'community-roster-req', communityId })
}

export function onAuthOk(slice: Communities, { features }: ServerFrameOf<'auth-ok'>): void {
  const { records, chat, asks, homes, voice, options } = slice
  if (Object.keys(records.get().voiceStates).length > 0) records.set({ ...records.get(), voiceStates: {} })
  const joined = voice.get()
  if (joined) options().send({ type: 'voice-join', ...joined })
  chat.onAuthOk(features)

  const open = homes.get(chat.reading.openKey() ?? '')
  // The answer may have been lost with its socket, and a member list that is waiting doesn't ask twice.
  const rosterAwaited = open !== undefined && asks.rosters.isUnanswered(open)
  asks.clear()
  for (const communityId of Object.keys(records.get().communityRosters)) asks.staleRosters.add(communityId)
  for (const channelId of Object.keys(records.get().channelOverrides)) asks.staleOverrides.add(channelId)
  if (open !== undefined && (rosterAwaited || asks.staleRosters.has(open))) askForRoster(slice, open)
}

export function onList(slice: Communities, listed: readonly CommunityRecord[]): void {
  const { records, chat, outcomes, now } = slice
  const held = records.get().communities
  const channels = listed.flatMap((community) => community.channels)
  const communityIds = new Set(listed.map(({ id }) => id))
  const channelIds = new Set(channels.map(({ id }) => id))
  pruneCommunities(slice, (id) => communityIds.has(id))
  pruneChannelState(slice, (id) => channelIds.has(id))
  records.update((all) => patched(listed.reduce(withCommunity, all), { communitiesLoaded: true }))
  slice.asks.isListed = true
  for (const community of listed) chat.threads.update((threads) => withRetention(threads, community, now()))
  chat.reading.onServerCounts(channels)
  // The answer to a create or a join may have been lost with its connection.
  for (const community of listed) if (!held[community.id]) outcomes.onNewCommunity(community)
  outcomes.onListed()
}

export function onUpsert(slice: Communities, community: CommunityRecord): void {
  const { records, chat, outcomes, now } = slice
  const held = records.get().communities[community.id]
  const [before, after] = [channelIdsOf(held), channelIdsOf(community)]
  records.update((all) => withCommunity(all, community))
  pruneChannelState(slice, (id) => after.has(id) || !before.has(id))

  // A late echo from when the channel was last visible: what was written between it and now is missing.
  for (const id of after) {
    const leftOver = before.has(id) ? undefined : chat.threads.get().messages[id]?.at(-1)
    if (leftOver) chat.threads.update((threads) => withCutAt(threads, id, leftOver.ts))
  }
  chat.threads.update((threads) => withRetention(threads, community, now()))
  if (!held) outcomes.onNewCommunity(community)
}

export function onRemoved(slice: Communities, communityId: string): void {
  const gone = channelIdsOf(slice.records.get().communities[communityId])
  pruneChannelState(slice, (id) => !gone.has(id))
  pruneCommunities(slice, (id) => id !== communityId)
}
