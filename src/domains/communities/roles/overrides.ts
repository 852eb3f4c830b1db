// What a channel allows or denies to one role, in place of what the roles say.
import { isolate } from '../../../../shared/bidi.ts'
import { computeChannelPerms, computePerms } from '../../../../shared/communities/masks.ts'
import type { PermLabel } from '../../../../shared/communities/permission-labels.ts'
import type { ChannelOverride, RoleRecord } from '../../../../shared/frames/index.ts'
import { ALL_PERMS, hasPerm, mixedMask, PERM } from '../../../../shared/permissions.ts'
import type { TriState } from '../../../ground/ui/rows/index.ts'
import { labelsIn } from './permission-rows.ts'

/**
 * A bit set in neither mask is left on inherit.
 */
export type Override = Omit<ChannelOverride, 'roleId'>

/**
 * Stands in for a role that has no record on the channel.
 */
const EMPTY_OVERRIDE: Override = { allow: 0, deny: 0 }

/** Every channel shows all of these, whatever its kind. */
export const CHANNEL_PERM_META: readonly PermLabel[] = [
  { bit: PERM.VIEW, label: 'View channel', description: 'See the channel and read its messages.' },
  { bit: PERM.POST, label: 'Send messages', description: 'Post in this channel.' },
  { bit: PERM.ATTACH_FILES, label: 'Attach media', description: 'Post pictures and files in this channel.' },
  { bit: PERM.ADD_REACTIONS, label: 'Add reactions', description: 'React to messages here.' },
  { bit: PERM.MANAGE_MESSAGES, label: 'Manage messages', description: "Delete anyone's messages here." },
  { bit: PERM.JOIN_CALL, label: 'Join voice', description: 'Join this voice channel.' },
  { bit: PERM.START_CALL, label: 'Start voice', description: 'Be the first into this voice channel.' },
  {
    bit: PERM.REMOTE_CONTROL,
    label: 'Request remote control',
    description: 'Ask someone sharing their screen in this channel to let you control it.',
  },
]

/**
 * If a role has several records, the last one counts. A list that isn't there, or a role without a
 * record, gives two empty masks, and `roleId` is left out of the result.
 */
export function overrideOf(overrides: readonly ChannelOverride[] | undefined, roleId: string | undefined): Override {
  const { allow, deny } = overrides?.findLast((override) => override.roleId === roleId) ?? EMPTY_OVERRIDE
  return { allow, deny }
}

export const overridesAnything = ({ allow, deny }: Override): boolean => (allow | deny) !== 0

/**
 * Allow is looked at first, so a bit set in both masks reads as 'allow'.
 */
export function triStateOf({ allow, deny }: Override, bit: number): TriState {
  if (hasPerm(allow, bit)) return 'allow'
  return hasPerm(deny, bit) ? 'deny' : 'inherit'
}

/**
 * Touches the bit in both masks, so it can't end up in both at once. With allow 1 and deny 2,
 * setting bit 2 to 'allow' gives allow 3 and deny 0; 'inherit' clears it from both.
 */
export const withTriState = ({ allow, deny }: Override, bit: number, state: TriState): Override => ({
  allow: state === 'allow' ? allow | bit : allow & ~bit,
  deny: state === 'deny' ? deny | bit : deny & ~bit,
})

export function rebaseOverrideDraft(draft: Override, from: Override, live: Override): Override {
  // A bit changed in either mask counts as the draft's own in both. Turning a deny of 4 into an
  // allow of 4 makes `own` 4, and the two halves of that choice stay together instead of mixing
  // with the live masks.
  const own = (draft.allow ^ from.allow) | (draft.deny ^ from.deny)
  return { allow: mixedMask(own, draft.allow, live.allow), deny: mixedMask(own, draft.deny, live.deny) }
}

/**
 * Masks that allow VIEW and POST and deny JOIN_CALL give "Allows View channel, Send messages ·
 * Denies Join voice". A side without labels is left out, so an empty override gives an empty
 * string.
 */
export const overrideSummary = ({ allow, deny }: Override): string =>
  Object.entries({ Allows: labelsIn(allow, CHANNEL_PERM_META), Denies: labelsIn(deny, CHANNEL_PERM_META) })
    .filter(([, labels]) => labels.length > 0)
    .map(([verb, labels]) => `${verb} ${labels.join(', ')}`)
    .join(' · ')

interface Inheritance {
  role: RoleRecord
  everyone: RoleRecord | undefined
  everyoneOverride: Override | undefined
}

/** What someone with only this role gets in the channel while the bit is left on inherit, and why. */
export function inheritReadout(bit: number, { role, everyone, everyoneOverride }: Inheritance) {
  const inherited = !role.managed && everyone ? [everyone] : []
  const overrides = inherited.map(({ id }) => ({ ...EMPTY_OVERRIDE, ...everyoneOverride, roleId: id }))
  const standing = { isOwner: false, roles: [role, ...inherited], assignedRoleIds: [role.id] }
  const allowed = hasPerm(computeChannelPerms({ ...standing, overrides }), bit)

  const reasons: [applies: boolean, allows: boolean, text: string][] = [
    [computePerms(standing) === ALL_PERMS, true, ', by Administrator, which overrides never limit'],
    [hasPerm(overrides[0]?.deny, bit), false, ', by @everyone’s Deny on this channel'],
    [hasPerm(overrides[0]?.allow, bit), true, ', by @everyone’s Allow on this channel'],
    [role.managed && hasPerm(role.permissions, bit), true, ', by @everyone’s permissions'],
    [role.managed, false, ': @everyone doesn’t have it'],
    [hasPerm(role.permissions, bit), true, `, by ${isolate(role.name)}’s permissions`],
    [hasPerm(everyone?.permissions, bit), true, ', from @everyone'],
    [true, false, `: neither ${isolate(role.name)} nor @everyone has it`],
  ]
  const [, allows, reason] = reasons.find(([applies]) => applies) ?? []
  return { allowed, text: `${allowed ? 'allowed' : 'denied'}${allows === allowed ? reason : ''}` }
}
