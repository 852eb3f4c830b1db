import { hasPerm, PERM, resolveMask } from '../../../shared/permissions.ts'
import type { ChannelRecord, CommunityRecord } from './sync.ts'

/** The text channels that the person may both see and post in. */
export const postableChannels = ({ channels, myPerms }: CommunityRecord): ChannelRecord[] =>
  channels.filter(({ id, kind }) => kind === 'text' && hasPerm(resolveMask(myPerms, id), PERM.VIEW | PERM.POST))
