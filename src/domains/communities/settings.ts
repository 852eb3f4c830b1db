// What the gateway asks about changes that waited for a connection, or that it wrote twice.
import type { ClientFrame, CommunityRecord } from '../../../shared/frames/index.ts'
import type { Subject } from '../../ground/gateway/revision.ts'
import { overrideOf } from './roles/overrides.ts'
import { byRank, orderOf } from './roles/role-order.ts'
import type { Communities, Records } from './types.ts'

const GONE: Subject = { isGone: true }

/** What `record` holds under the names of the frame's fields. */
function valuesIn(record: object | undefined, frame: ClientFrame): Subject {
  if (!record) return GONE
  const held = new Map(Object.entries(record))
  return Object.fromEntries(Object.keys(frame).map((name) => [name, held.get(name)]))
}

function settingIn(community: CommunityRecord, frame: ClientFrame): Subject | undefined {
  switch (frame.type) {
    case 'community-update':
      return valuesIn(community, frame)
    case 'community-role-update':
      return valuesIn(
        community.roles.find(({ id }) => id === frame.roleId),
        frame,
      )
    case 'community-roles-reorder':
      return { orderedRoleIds: orderOf(byRank(community.roles)) }
    case 'community-bot-install': {
      const bot = community.bots?.find(({ botId }) => botId === frame.botId)
      return { isInstalled: bot !== undefined, ...(bot && valuesIn(bot, frame)) }
    }
    default:
      return undefined
  }
}

/** What the server holds of the setting that the frame changes; of overrides it has to be asked. */
export function settingOf(slice: Communities, frame: ClientFrame, current: boolean): Subject | undefined {
  if (!('communityId' in frame) || frame.communityId === undefined) return undefined
  const { records, asks, options } = slice
  if (current && !asks.isListed) return undefined
  const community = records.get().communities[frame.communityId]
  if (!community) return GONE
  if (frame.type !== 'channel-set-override') return settingIn(community, frame)

  const { communityId, channelId, roleId } = frame
  if (!community.channels.some(({ id }) => id === channelId) || !community.roles.some(({ id }) => id === roleId)) {
    return GONE
  }
  const held = records.get().channelOverrides[channelId]
  if (held && !(current && asks.staleOverrides.has(channelId))) return overrideOf(held, roleId)
  if (current && !asks.overrides.isUnanswered(channelId)) {
    asks.overrides.note(channelId)
    options().send({ type: 'channel-overrides-req', communityId, channelId })
  }
  return undefined
}

/** Whether what the frame asks for is already so. */
export function isDone({ communities, communityRosters, inviteInfoByCode }: Records, frame: ClientFrame): boolean {
  const community = 'communityId' in frame && frame.communityId ? communities[frame.communityId] : undefined
  switch (frame.type) {
    case 'community-invite-accept':
      return (inviteInfoByCode[frame.code]?.communityId ?? '') in communities
    case 'community-leave':
    case 'community-delete':
      return !community
    case 'community-transfer-owner':
      return community?.ownerId === frame.userId
    case 'community-role-delete':
      return !community?.roles.some(({ id }) => id === frame.roleId)
    case 'channel-delete':
      return !community?.channels.some(({ id }) => id === frame.channelId)
    case 'community-remove-member':
    case 'community-ban': {
      const roster = communityRosters[frame.communityId]
      return roster !== undefined && !roster[frame.userId]
    }
    // These can happen only once, so the first try has done it, or someone else has.
    case 'community-event-delete':
    case 'community-invite-revoke':
      return true
    default:
      return false
  }
}
