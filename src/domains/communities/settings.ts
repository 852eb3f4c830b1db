// What the gateway asks about changes that waited for a connection, or that it wrote twice.
import { isolate } from '../../../shared/bidi.ts'
import { COMMUNITY_FEATURE_META } from '../../../shared/communities/features.ts'
import { PERM_META } from '../../../shared/communities/permission-labels.ts'
import type { ClientFrame, ClientFrameOf, CommunityRecord } from '../../../shared/frames/index.ts'
import type { SettingValues } from '../../../shared/outbox.ts'
import { hasPerm, PERM } from '../../../shared/permissions.ts'
import { namedIn, type Parts, type Setting } from '../../ground/gateway/revision.ts'
import { CHANNEL_PERM_META, overrideOf } from './roles/overrides.ts'
import { byRank, orderOf } from './roles/role-order.ts'
import type { Communities } from './types.ts'

const BITS = Array.from({ length: 32 }, (_, at) => 2 ** at)
/** These decide who may read. */
const READER_PARTS = [
  ...[PERM.VIEW, PERM.ADMINISTRATOR].map((bit) => `right ${bit}`),
  ...['installed', 'permissions', 'channelIds'],
]

const LABELS = new Map([
  ...[...PERM_META, ...CHANNEL_PERM_META].map(({ bit, label }) => [`right ${bit}`, label] as const),
  ...Object.entries(COMMUNITY_FEATURE_META).map(([feature, { label }]) => [`off ${feature}`, label] as const),
  ...Object.entries({
    name: 'Name',
    topic: 'Topic',
    color: 'Colour',
    iconAccent: 'Icon colour',
    iconUrl: 'Icon',
    showOwnerCrown: 'Owner’s crown',
    channelRetentionDays: 'Message history',
    orderedRoleIds: 'Order of roles',
    orderedChannelIds: 'Order of channels',
    installed: 'Bot',
    channelIds: 'Channel scope',
  }),
])

const rightsIn = (mask: unknown, value: unknown): Parts =>
  Object.fromEntries(BITS.filter((bit) => (Number(mask ?? 0) & bit) !== 0).map((bit) => [`right ${bit}`, value]))
const ALL_OFF = Object.fromEntries(BITS.map((bit) => [`right ${bit}`, false]))
const maskOf = (parts: Parts, value: unknown) =>
  BITS.filter((bit) => parts[`right ${bit}`] === value).reduce((mask, bit) => mask + bit, 0)

const without = (parts: Parts, prefix: string): Parts =>
  Object.fromEntries(Object.entries(parts).filter(([part]) => !part.startsWith(prefix)))

/** Of a role or a bot, each right is decided for itself. Installing a bot decides them all. */
const BY_RIGHT = {
  split: ({ permissions, ...others }: SettingValues) => ({
    ...others,
    ...(permissions !== undefined && { ...ALL_OFF, ...rightsIn(permissions, true) }),
  }),
  join: (parts: Parts) => ({ ...without(parts, 'right '), permissions: maskOf(parts, true) }),
}

/** In a channel, each right is allowed, denied or left to the role. */
const BY_OVERRIDE = {
  split: ({ allow, deny }: SettingValues) => ({ ...rightsIn(allow, 'allow'), ...rightsIn(deny, 'deny') }),
  join: (parts: Parts) => ({ allow: maskOf(parts, 'allow'), deny: maskOf(parts, 'deny') }),
}

/** Each feature is switched for itself. */
const BY_FEATURE = {
  split: ({ disabledFeatures = [], ...others }: SettingValues) => ({
    ...others,
    ...Object.fromEntries([disabledFeatures].flat().map((feature) => [`off ${feature}`, true])),
  }),
  join: (parts: Parts) => {
    const off = Object.keys(parts).filter((part) => part.startsWith('off ') && parts[part])
    return { ...without(parts, 'off '), disabledFeatures: off.map((part) => part.slice('off '.length)) }
  },
}

/** The frames that set something, with how it falls into parts, and what a frame without values stands for. */
const SETTINGS: {
  readonly [Type in ClientFrame['type']]?: Pick<Setting, 'split' | 'join' | 'isUntold'> & { sets?: SettingValues }
} = {
  'community-update': BY_FEATURE,
  'community-icon-commit': { sets: { iconUrl: 'uploaded' }, isUntold: true },
  'community-icon-clear': { sets: { iconUrl: undefined } },
  'community-roles-reorder': {},
  'community-role-update': BY_RIGHT,
  'channel-reorder': {},
  'channel-update': {},
  'channel-set-override': BY_OVERRIDE,
  'community-bot-install': { ...BY_RIGHT, sets: { installed: true } },
  'community-bot-uninstall': { sets: { installed: false } },
}

type Named = { name: string; values: SettingValues }

/** What the ids name, with everything that can be set of it. */
function subjectIn(community: CommunityRecord | undefined, fields: SettingValues): Named | undefined {
  const { roleId, channelId, botId } = fields
  const role = community?.roles.find(({ id }) => id === roleId)
  const channel = community?.channels.find(({ id }) => id === channelId)
  if (!community || (roleId && !role) || (channelId && !channel)) return undefined
  if (role && channel) return { name: `#${channel.name}, ${role.name}`, values: {} }
  if (role) return { name: role.name, values: { ...role } }
  if (channel) return { name: channel.name, values: { ...channel, topic: channel.topic ?? '' } }
  if (botId) {
    const bot = community.bots?.find((each) => each.botId === botId)
    return { name: bot?.name ?? community.name, values: { ...bot, installed: bot !== undefined } }
  }
  // Of an order, only what the frame names can be compared: others may have come since.
  const named = (ids: readonly string[], asked: unknown) =>
    ids.filter((id) => Array.isArray(asked) && asked.includes(id))
  // The frame lists the text channels first, wherever voice channels stand between them.
  const channels = community.channels.toSorted((a, b) => a.kind.localeCompare(b.kind) || a.position - b.position)
  const orders = {
    orderedRoleIds: named(orderOf(byRank(community.roles)), fields.orderedRoleIds),
    orderedChannelIds: named(
      channels.map(({ id }) => id),
      fields.orderedChannelIds,
    ),
  }
  const { name, showOwnerCrown = false, disabledFeatures = [], channelRetentionDays } = community
  const values = { showOwnerCrown, disabledFeatures, channelRetentionDays: channelRetentionDays ?? 0, ...orders }
  return { name, values: { ...community, ...values } }
}

/** The setting that the frame changes. */
export function settingOf(slice: Communities, frame: ClientFrame): Setting | undefined {
  const { communities, inviteInfoByCode } = slice.records.get()
  const isFresh = slice.asks.isListed
  if (frame.type === 'community-invite-accept') {
    const { communityId = '', name = 'a community' } = inviteInfoByCode[frame.code] ?? {}
    const held = { joined: communityId in communities }
    return { key: frame.code, sets: { joined: true }, held, isFresh, labelOf: () => `Joining ${isolate(name)}` }
  }

  const kind = SETTINGS[frame.type]
  if (!kind || !('communityId' in frame) || frame.communityId === undefined) return undefined
  const { type, communityId, roleId, channelId, botId, base, ...fields } = namedIn({ ...frame })
  const subject = subjectIn(communities[frame.communityId], { ...frame })
  const sets = { ...fields, ...kind.sets }
  // A bot that isn't installed has no rights to be decided one by one.
  const isMissingBot = botId !== undefined && subject?.values.installed !== true
  const how = isMissingBot ? {} : kind
  const held = subject && Object.fromEntries(Object.keys(sets).map((name) => [name, subject.values[name]]))
  return {
    ...how,
    key: [communityId, roleId, channelId, botId].join(),
    sets,
    held: held ?? null,
    isFresh,
    ...(held && frame.type === 'channel-set-override' && overrideHeld(slice, frame)),
    labelOf(part) {
      const what = isMissingBot ? 'Bot' : (LABELS.get(part) ?? 'Settings')
      return `${what}${subject ? ` (${isolate(subject.name)})` : ''}`
    },
    isForReaders: (part) => READER_PARTS.includes(part),
  }
}

/** The server tells them only to those who may manage roles. */
function overrideHeld(
  { records, asks }: Communities,
  { communityId, channelId, roleId }: ClientFrameOf<'channel-set-override'>,
): Pick<Setting, 'held' | 'isFresh' | 'reads'> {
  const rights = records.get().communities[communityId]?.myPerms.community
  if (asks.isListed && !hasPerm(rights, PERM.MANAGE_ROLES)) return { held: null, isFresh: true }
  const held = records.get().channelOverrides[channelId]
  return {
    held: held && overrideOf(held, roleId),
    isFresh: asks.isListed && held !== undefined && !asks.staleOverrides.has(channelId),
    reads: [{ type: 'channel-overrides-req', communityId, channelId }],
  }
}

/** Whether what the frame asks for is already so. */
export function isDone({ records, asks }: Communities, frame: ClientFrame): boolean {
  const { communities, communityRosters, inviteInfoByCode } = records.get()
  const community = 'communityId' in frame && frame.communityId ? communities[frame.communityId] : undefined
  switch (frame.type) {
    case 'community-invite-accept':
      return (inviteInfoByCode[frame.code]?.communityId ?? '') in communities
    case 'community-delete':
      return !community
    case 'community-transfer-owner':
      return community?.ownerId === frame.userId
    case 'community-remove-member': {
      const roster = asks.staleRosters.has(frame.communityId) ? undefined : communityRosters[frame.communityId]
      return roster !== undefined && !(frame.userId in roster)
    }
    case 'community-role-delete':
      return !community?.roles.some(({ id }) => id === frame.roleId)
    case 'channel-delete':
      return !community?.channels.some(({ id }) => id === frame.channelId)
    // These can happen only once, so the first try has done it, or someone else has.
    case 'community-event-delete':
    case 'community-invite-revoke':
      return true
    default:
      return false
  }
}
