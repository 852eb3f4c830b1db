// What a community can switch off or limit for everyone in it.
import { PERM } from '../permissions.ts'

/**
 * The order here is the order in which normalizeDisabledFeatures returns names. The union type
 * below comes from this list, and both tables are Records over it, so a name added here won't
 * compile until it has its bits and its wording.
 */
export const COMMUNITY_FEATURES = ['attachments', 'reactions', 'voice', 'invites', 'remoteControl'] as const

export type CommunityFeature = (typeof COMMUNITY_FEATURES)[number]

/** The bits that nobody has while the feature is off, not even the owner. Roles keep them. */
const COMMUNITY_FEATURE_PERMS: Record<CommunityFeature, number> = {
  attachments: PERM.ATTACH_FILES,
  reactions: PERM.ADD_REACTIONS,
  voice: PERM.JOIN_CALL | PERM.START_CALL,
  invites: PERM.INVITE,
  remoteControl: PERM.REMOTE_CONTROL,
}

export const COMMUNITY_FEATURE_META: Record<CommunityFeature, { label: string; hint: string }> = {
  attachments: {
    label: 'Images and files',
    hint: 'Members can attach images and files to channel messages. Anything already posted stays.',
  },
  reactions: { label: 'Reactions', hint: 'Members can react to messages. Existing reactions stay visible.' },
  voice: {
    label: 'Voice calls',
    hint: 'Members can start and join voice channels and event calls. Switching it off takes every call off the channel list; anyone still talking stays connected until they hang up, but nobody can join.',
  },
  invites: {
    label: 'Invites',
    hint: 'Members can create invite links, and existing links can be used to join. Turning this off pauses every link until it is back on.',
  },
  remoteControl: {
    label: 'Remote control',
    hint: 'In this community’s calls, members can ask someone sharing their screen to let them control it. Turning this off ends any control session in progress.',
  },
}

/** Only the names that this version knows, each once and in their own order. */
export const normalizeDisabledFeatures = (names: readonly unknown[] = []): CommunityFeature[] =>
  COMMUNITY_FEATURES.filter((feature) => names.includes(feature))

/**
 * Names are normalized before the table lookup, so an unknown name adds no bits and a repeated one
 * changes nothing: ['voice', 'voice', 'x'] gives JOIN_CALL | START_CALL. An undefined or empty
 * list gives 0.
 */
export const policyDeniedBits = (disabledFeatures: readonly string[] | undefined): number =>
  normalizeDisabledFeatures(disabledFeatures).reduce((bits, feature) => bits | COMMUNITY_FEATURE_PERMS[feature], 0)

/**
 * Looks in the raw list, which is enough because `feature` is itself a known name. With no list,
 * nothing is off.
 */
export const featureOff = (disabledFeatures: readonly string[] | undefined, feature: CommunityFeature): boolean =>
  disabledFeatures?.includes(feature) ?? false

/**
 * The choices only; describeChannelRetention doesn't check against them, so 45 reads "45 days".
 */
export const CHANNEL_RETENTION_DAYS_OPTIONS: readonly number[] = [1, 7, 30, 90, 365]

export function describeChannelRetention(days: number | null | undefined): string {
  // 0 counts as no limit, just like null and undefined.
  if (!days) return 'Keep forever'
  if (days === 1) return '1 day'
  // Only exactly 365 becomes a year; 730 still reads "730 days".
  return days === 365 ? '1 year' : `${days} days`
}
