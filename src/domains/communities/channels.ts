import type { ChannelRecord, CommunityRecord } from '../../../shared/frames/index.ts'
import { hasPerm, PERM, resolveMask } from '../../../shared/permissions.ts'

/** The text channels that the person may both see and post in. */
export const postableChannels = ({ channels, myPerms }: CommunityRecord): ChannelRecord[] =>
  channels.filter(({ id, kind }) => kind === 'text' && hasPerm(resolveMask(myPerms, id), PERM.VIEW | PERM.POST))

/** The channels that muting their community also mutes. */
export const communityMuteChannelIds = (channels: readonly ChannelRecord[]): string[] =>
  channels.filter(({ kind }) => kind === 'text').map(({ id }) => id)
