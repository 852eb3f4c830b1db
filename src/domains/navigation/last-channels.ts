// The channel that was last open in each community, on this device.
import { pruneWhere } from '../../ground/chat/prune.ts'
import { read, readStored, SK, writeStored } from '../../ground/prefs/index.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'
import { type ChannelRecord, type CommunityRecord, firstTextChannel } from '../communities/index.ts'

const loadCommunities = () => readStored(SK.communities, read.recordOf({ lastChannel: read.mapOf(read.text) }))

function changeLastChannels(change: (held: ByKey<string>) => ByKey<string>) {
  const held = loadCommunities().lastChannel
  const lastChannel = change(held)
  if (lastChannel !== held) writeStored(SK.communities, { lastChannel })
}

export const saveLastChannel = (communityId: string, channelId: string): void =>
  changeLastChannels((held) => withKey(held, communityId, channelId))

/** An empty list removes nothing: it is also what a signed-out client holds. */
export function pruneLastChannels(keep: ReadonlySet<string>): void {
  if (keep.size > 0) changeLastChannels((held) => pruneWhere(held, (communityId) => keep.has(communityId)))
}

/** `goneId` is the one that was open last, if it is no longer there. */
export function channelToOpen(community: CommunityRecord): { channel?: ChannelRecord; goneId?: string } {
  const lastId = loadCommunities().lastChannel[community.id]
  const last = community.channels.find(({ id }) => id === lastId)
  return { channel: last?.kind === 'text' ? last : firstTextChannel(community), goneId: last ? undefined : lastId }
}
