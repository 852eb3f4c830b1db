// A community's name and look, its feature switches, and how long it keeps messages.
import {
  COMMUNITY_FEATURE_META,
  COMMUNITY_FEATURES,
  describeChannelRetention,
  featureOff,
} from '../../shared/communities/features.ts'
import { MAX_COMMUNITY_NAME_LEN } from '../../shared/limits.ts'
import { PERM } from '../../shared/permissions.ts'
import { flag, listOf, optional, orNull, shaped, text } from '../core/check.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Action, type Asked, nameOf, needing } from './actors.ts'
import { audit, detailOf } from './audit.ts'
import { changeCommunity } from './changes.ts'
import { IN_COMMUNITY, whole, word } from './checks.ts'
import { type Community, communities } from './records.ts'
import { prune } from './retention.ts'

const MAX_RETENTION_DAYS = 3650
/**
 * Counts names as sent and stored. They are not checked against the known features, so this is
 * what bounds the list.
 */
const MAX_FEATURE_NAMES = 32

const identityNotes = (before: Community, after: Community) =>
  detailOf(
    after.name !== before.name && `Renamed from ${before.name} to ${after.name}`,
    after.iconAccent !== before.iconAccent && 'New icon colour',
    after.showOwnerCrown !== before.showOwnerCrown && `Owner’s crown ${after.showOwnerCrown ? 'on' : 'off'}`,
  )

/**
 * Goes through the known features and compares their state, not the lists, so a new order or an
 * unknown name in the list produces no note.
 */
function policyNotes(before: Community, { disabledFeatures, channelRetentionDays }: Community) {
  const switched = COMMUNITY_FEATURES.filter(
    (feature) => featureOff(disabledFeatures, feature) !== featureOff(before.disabledFeatures, feature),
  )
  return detailOf(
    ...switched.map(
      (each) => `${COMMUNITY_FEATURE_META[each].label} ${featureOff(disabledFeatures, each) ? 'off' : 'on'}`,
    ),
    channelRetentionDays !== before.channelRetentionDays &&
      `Message history: ${describeChannelRetention(channelRetentionDays)}`,
  )
}

/** With what the sender saw, only the switches that they have changed. */
function featuresOff(
  stored: readonly string[],
  { disabledFeatures = stored, base }: Asked<'community-update'>,
): string[] {
  // Without a base, the sender's list simply replaces the stored one.
  const seen = base?.disabledFeatures ?? stored
  // Keeps a stored switch if the sender still lists it or never saw it. With a and c stored, a
  // seen and b asked for, a goes because the sender dropped it, c stays because they didn't know
  // of it, and b is added below: c, b.
  const others = base ? stored.filter((feature) => disabledFeatures.includes(feature) || !seen.includes(feature)) : []
  // A name that the sender saw and still lists is not added here. If somebody else has taken it
  // out of the stored list meanwhile, it stays out.
  return [...new Set([...others, ...disabledFeatures.filter((feature) => !base || !seen.includes(feature))])]
}

/** A retention of 0 or null keeps messages forever. */
export const updateCommunity: Action<Asked<'community-update'>> = (ctx, actor, patch) => {
  const before = actor.community
  const name = nameOf(patch.name ?? before.name, MAX_COMMUNITY_NAME_LEN)
  const disabledFeatures = featuresOff(before.disabledFeatures, patch)
  // Undefined means that the patch leaves retention alone, while null is a real request to keep
  // everything. Hence the test for undefined: a plain `??` between patch and stored value would
  // turn null into the old number.
  const days = (patch.channelRetentionDays === undefined ? before : patch).channelRetentionDays ?? 0
  // Managing the community is not enough for this field. Sending it at all needs the owner, even
  // with the value unchanged.
  if (patch.channelRetentionDays !== undefined && !actor.scope.isOwner) return 'notOwner'
  if (!name) return 'badName'
  if (days < 0 || days > MAX_RETENTION_DAYS || disabledFeatures.length > MAX_FEATURE_NAMES) return 'badValue'

  const { iconAccent = before.iconAccent, showOwnerCrown = before.showOwnerCrown } = patch
  // A fresh object, so that `before` still holds the old values for the notes. Zero days are
  // stored as undefined.
  const after = {
    ...before,
    name,
    iconAccent,
    showOwnerCrown,
    disabledFeatures,
    channelRetentionDays: days || undefined,
  }
  changeCommunity(ctx, after.id, () => communities(ctx).set(after.id, after))
  // Comes after the store, since it is given only the id and not the new retention.
  prune(ctx, after.id)
  const [identity, policy] = [identityNotes(before, after), policyNotes(before, after)]
  // Look and policy are logged as separate actions, so one update can leave two entries, one or
  // none.
  if (identity) audit(ctx, actor, 'community.update', {}, identity)
  if (policy) audit(ctx, actor, 'community.policy', {}, policy)
}

/**
 * Serves twice: for the values asked for, and for `base`, the values that the sender saw.
 */
const PATCH = {
  name: optional(text),
  iconAccent: optional(word),
  showOwnerCrown: optional(flag),
  disabledFeatures: optional<readonly string[]>(listOf(word)),
  channelRetentionDays: optional(orNull(whole)),
}

export const communitySettings: Domain = {
  frames: [
    on(
      'community-update',
      { ...IN_COMMUNITY, ...PATCH, base: optional(shaped(PATCH)) },
      needing(PERM.MANAGE_COMMUNITY, updateCommunity),
    ),
  ],
}
