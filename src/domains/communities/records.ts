// Changes to the records. Whatever the server repeats keeps the object it had, so that nothing redraws for it.
import type { ChannelRecord, CommunityRecord, InviteInfo, ServerFrameOf } from '../../../shared/frames/index.ts'
import { keptIfEqual, mapKept, reconciled } from '../../ground/chat/identity.ts'
import { pruneWhere } from '../../ground/chat/prune.ts'
import { type ByKey, patched, withKey, without } from '../../ground/state/records.ts'
import type { Records } from './types.ts'

/**
 * `communitiesLoaded` tells "no list has come yet" from "the list came and was empty"; `onList`
 * sets it.
 */
export const NO_RECORDS: Records = {
  communities: {},
  communitiesLoaded: false,
  communityPerms: {},
  communityRosters: {},
  communityInvites: {},
  communityBans: {},
  communityAudit: {},
  communityOverridesAt: {},
  communityOverridesAskedAt: {},
  channelOverrides: {},
  voiceStates: {},
  inviteInfoByCode: {},
  botInfoById: {},
}

type Keep = (id: string) => boolean

/**
 * Files an answer under its key, but hands back the held value when the fresh one equals it, so a
 * repeated answer keeps its identity.
 */
export const withAnswer = <Value>(answers: ByKey<Value>, key: string, fresh: Value): ByKey<Value> =>
  withKey(answers, key, keptIfEqual(answers[key], fresh))

/**
 * Unread counts change far more often than channels do. Left in, each new count would make an
 * otherwise equal channel a new object. `onList` passes the counts to `chat.reading` separately.
 */
const withoutCounts = ({ unread: _unread, mentionUnread: _mentions, ...channel }: ChannelRecord) => channel

export function withCommunity(records: Records, fresh: CommunityRecord): Records {
  const held = records.communities[fresh.id]
  // The parts take over their held objects first, and then the whole is compared, so a repeated
  // record can come out as the held one. `bots` is reconciled only when the fresh record has it; a
  // held bot list isn't carried over into a record without one.
  const community = keptIfEqual(held, {
    ...fresh,
    channels: reconciled(held?.channels, fresh.channels.map(withoutCounts), ({ id }) => id),
    roles: reconciled(held?.roles, fresh.roles, ({ id }) => id),
    myPerms: keptIfEqual(held?.myPerms, fresh.myPerms),
    ...(fresh.bots && { bots: reconciled(held?.bots, fresh.bots, ({ botId }) => botId) }),
  })
  // Both entries share one `myPerms` object, so they can't drift apart here.
  return patched(records, {
    communities: withKey(records.communities, fresh.id, community),
    communityPerms: withKey(records.communityPerms, fresh.id, community.myPerms),
  })
}

/** Does nothing when the community isn't held. */
export function withCommunityPatched(
  records: Records,
  id: string,
  patch: (held: CommunityRecord) => Partial<CommunityRecord>,
): Records {
  const held = records.communities[id]
  return held
    ? patched(records, { communities: withKey(records.communities, id, patched(held, patch(held))) })
    : records
}

/**
 * A known role is replaced at its place in the list and a new one goes to the end. With roles a
 * and b held, an upsert of a gives a, b again, and one of c gives a, b, c.
 */
export const withRole = (records: Records, { communityId, role }: ServerFrameOf<'community-role-upsert'>): Records =>
  withCommunityPatched(records, communityId, ({ roles }) => ({
    roles: roles.some(({ id }) => id === role.id)
      ? mapKept(roles, (held) => (held.id === role.id ? keptIfEqual(held, role) : held))
      : [...roles, role],
  }))

export const applyBotStatus = (
  records: Records,
  { communityId, botId, online }: ServerFrameOf<'community-bot-status'>,
): Records =>
  withCommunityPatched(records, communityId, ({ bots }) => ({
    bots: bots && mapKept(bots, (bot) => (bot.botId === botId ? patched(bot, { online }) : bot)),
  }))

/**
 * An empty call loses its key instead of holding an empty list, so a channel that is set here has
 * at least one participant.
 */
export function withVoiceState(records: Records, { channelId, participantIds }: ServerFrameOf<'voice-state'>): Records {
  const held = records.voiceStates
  return patched(records, {
    voiceStates: participantIds.length > 0 ? withAnswer(held, channelId, participantIds) : without(held, channelId),
  })
}

/** Each filter has its own pages. An older page counts only while it continues those that are held. */
export function applyCommunityAudit(records: Records, page: ServerFrameOf<'community-audit'>): Records {
  const { communityId, beforeId, more, action = '' } = page
  const byFilter = records.communityAudit[communityId] ?? {}
  const earlier = beforeId === undefined ? [] : (byFilter[action]?.entries ?? [])
  // With entries 9 and 8 held, a page before 8 is appended. The same page coming again, or one for
  // a filter that holds nothing, doesn't match the last held id and is dropped, so no entry
  // doubles. A page without `beforeId` starts from an empty list, passes this check and replaces
  // what was held.
  if (earlier.at(-1)?.id !== beforeId) return records
  const pages = withKey(byFilter, action, { entries: [...earlier, ...page.entries], more })
  return { ...records, communityAudit: withKey(records.communityAudit, communityId, pages) }
}

/** A link into a community that the person has left must be looked up again. */
const withoutMemberPreviews = (previews: ByKey<InviteInfo>, isGone: Keep): ByKey<InviteInfo> =>
  pruneWhere(previews, (code) => {
    // Only an "already-member" preview of a community that is gone is dropped; the rest stay.
    const { reason, communityId } = previews[code] ?? {}
    return !(reason === 'already-member' && communityId !== undefined && isGone(communityId))
  })

/**
 * Covers what is keyed by community. Overrides and voice states are keyed by channel, so
 * `withChannelsOnly` has to be called for them as well.
 */
export const withCommunitiesOnly = (records: Records, keep: Keep): Records =>
  patched(records, {
    communities: pruneWhere(records.communities, keep),
    communityPerms: pruneWhere(records.communityPerms, keep),
    communityRosters: pruneWhere(records.communityRosters, keep),
    communityInvites: pruneWhere(records.communityInvites, keep),
    communityBans: pruneWhere(records.communityBans, keep),
    communityAudit: pruneWhere(records.communityAudit, keep),
    communityOverridesAt: pruneWhere(records.communityOverridesAt, keep),
    communityOverridesAskedAt: pruneWhere(records.communityOverridesAskedAt, keep),
    inviteInfoByCode: withoutMemberPreviews(records.inviteInfoByCode, (id) => !keep(id)),
  })

export const withChannelsOnly = (records: Records, keep: Keep): Records =>
  patched(records, {
    channelOverrides: pruneWhere(records.channelOverrides, keep),
    voiceStates: pruneWhere(records.voiceStates, keep),
  })

export const communityWithChannel = ({ communities }: Records, channelId: string): CommunityRecord | undefined =>
  Object.values(communities).find(({ channels }) => channels.some(({ id }) => id === channelId))
