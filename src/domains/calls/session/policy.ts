import { featureOff } from '../../../../shared/communities/features.ts'
import { hasPerm, PERM, resolveMask } from '../../../../shared/permissions.ts'
import type { CommunitiesApi } from '../../communities/index.ts'
import type { CallBinding } from '../state.ts'
import { voiceChannelOf } from './binding.ts'

export interface RemoteControlPolicy {
  mayRequest: boolean
  /** The community has switched remote control off. */
  controlOff: boolean
}

export const UNSCOPED: RemoteControlPolicy = { mayRequest: true, controlOff: false }

/** Only a community's call has rules, and only with a server that knows the right. */
export function remoteControlPolicy(
  serverKnowsRight: boolean,
  binding: CallBinding,
  { communities, communityPerms }: Pick<CommunitiesApi, 'communities' | 'communityPerms'>,
): RemoteControlPolicy {
  if (!serverKnowsRight || !('communityId' in binding)) return UNSCOPED
  const controlOff = featureOff(communities[binding.communityId]?.disabledFeatures, 'remoteControl')
  const perms = communityPerms[binding.communityId]
  const hasRight = !perms || hasPerm(resolveMask(perms, voiceChannelOf(binding)?.channelId), PERM.REMOTE_CONTROL)
  return { mayRequest: hasRight && !controlOff, controlOff }
}
