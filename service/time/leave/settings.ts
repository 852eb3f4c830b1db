// A company's leave types, its year end, and how far ahead its people plan.
import type { LeaveCarryPolicy, LeaveTypeRecord } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import {
  LEAVE_CARRY_CAP_MAX_MINUTES,
  LEAVE_CARRY_EXPIRY_MAX_MONTHS,
  LEAVE_CARRY_EXTRA_EXPIRY_MAX_MONTHS,
  MAX_LEAVE_TYPE_NAME_LEN,
  SCHEDULE_HORIZON_MAX_DAYS,
} from '../../../shared/time/limits.ts'
import { isWholeBetween } from '../../../shared/time/numbers.ts'
import { type Asked, nameOf } from '../../communities/actors.ts'
import { audit, detailOf } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { REFUSALS } from '../../communities/refusals.ts'
import { flag, id, optional, orNull, text } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePeople } from '../changes.ts'
import { badName, number, sameName } from '../checks.ts'
import { setPolicy, tellEveryone } from '../company.ts'
import { inCompany } from '../guard.ts'
import { personOf } from '../person.ts'
import { leaveTypes, settingsOf, updateSettings } from '../records.ts'
import { type Asker, colleaguesIn, mayWrite, type TimeAction } from '../rights.ts'
import type { OfCompany } from '../tables.ts'
import { balanceOf } from './balance.ts'
import { typesOf } from './views.ts'

const { MANAGE_LEAVE } = PERM
/**
 * Archived types don't count towards this.
 */
const MAX_LIVE_TYPES = 50
const NO_TYPE = 'That leave type no longer exists.'

const typesFrame = (ctx: Context, company: OfCompany) =>
  ({ type: 'leave-types', communityId: company.communityId, types: typesOf(ctx, company) }) as const

/**
 * Names, the limit and edits are checked against these alone, so the name of an archived type can
 * be used again.
 */
const liveTypes = (ctx: Context, company: OfCompany) =>
  typesOf(ctx, company).filter(({ archivedAt }) => archivedAt === undefined)

/** The queues change with it: they tell a balance only for leave that deducts. */
function storeType(ctx: Context, asker: Asker, type: LeaveTypeRecord, detail: string) {
  // Puts communityId back, because typesOf strips it and archiveType passes on a type that came
  // from there.
  changePeople(ctx, asker, [], () => leaveTypes.set(ctx, type.id, { ...type, communityId: asker.communityId }))
  // Built after the store, so the frame already holds the change.
  tellEveryone(ctx, asker.communityId, typesFrame(ctx, asker))
  // Saving a type with nothing changed gives no detail, and so no audit entry.
  if (detail) audit(ctx, asker, 'leave.type', {}, detail)
}

function changesOf(before: LeaveTypeRecord, { name, deductsFromBalance }: LeaveTypeRecord) {
  const moved = detailOf(
    name !== before.name && `renamed from ${before.name}`,
    deductsFromBalance !== before.deductsFromBalance && (deductsFromBalance ? 'now deducts' : 'no longer deducts'),
  )
  // The name goes in front only when something moved; otherwise the empty result is passed on.
  return moved && detailOf(name, moved)
}

const setType: TimeAction<Asked<'leave-type-set'>> = (ctx, asker, { typeId, deductsFromBalance, ...asked }) => {
  const [name, live] = [nameOf(asked.name, MAX_LEAVE_TYPE_NAME_LEN), liveTypes(ctx, asker)]
  const before = live.find((type) => type.id === typeId)
  // Leaves out the type being edited, so it can keep its own name, and can still be edited at the
  // limit: with 50 live types an edit sees 49 others, while an addition sees 50 and is refused.
  const others = live.filter((type) => type !== before)
  // No typeId means a new type. An id that is unknown or archived is refused rather than added.
  if (typeId !== undefined && !before) return NO_TYPE
  if (!name) return badName(MAX_LEAVE_TYPE_NAME_LEN)
  if (others.some((type) => sameName(type.name, name))) return 'There is already a leave type with that name.'
  if (others.length >= MAX_LIVE_TYPES) return `A company can have at most ${MAX_LIVE_TYPES} leave types.`
  const type = { id: typeId ?? newId(ctx, 'lt'), name, deductsFromBalance }
  storeType(ctx, asker, type, before ? changesOf(before, type) : `added ${name}`)
}

/**
 * The record stays in the store with a time on it, so requests that point to it can still look it
 * up. Archiving it a second time finds no live type and is refused.
 */
const archiveType: TimeAction<{ typeId: string }> = (ctx, asker, { typeId }) => {
  const type = liveTypes(ctx, asker).find((each) => each.id === typeId)
  if (!type) return NO_TYPE
  storeType(ctx, asker, { ...type, archivedAt: ctx.clock.now() }, `archived ${type.name}`)
}

/**
 * Null passes whatever the bounds are.
 */
const isOptionalIn = (value: number | null, min: number, max: number) =>
  value === null || isWholeBetween(value, min, max)

const setCarryPolicy: TimeAction<LeaveCarryPolicy> = (ctx, asker, asked) => {
  const { enabled, deficit, capMinutes } = asked
  // A term that is missing keeps the stored one, while null clears it. With 3 months stored,
  // undefined gives 3 and null gives null; with no stored policy, undefined gives null as well.
  const term = (name: 'expiryMonths' | 'extraExpiryMonths') =>
    (asked[name] === undefined ? asker.community.leaveCarry : asked)?.[name] ?? null
  const policy = {
    enabled,
    deficit,
    capMinutes,
    expiryMonths: term('expiryMonths'),
    extraExpiryMonths: term('extraExpiryMonths'),
  }
  // Checks the merged terms, so a stored term that was kept must fit the bounds too. The cap may
  // be 0, but a term is at least 1 month.
  const isSound =
    isOptionalIn(capMinutes, 0, LEAVE_CARRY_CAP_MAX_MINUTES) &&
    isOptionalIn(policy.expiryMonths, 1, LEAVE_CARRY_EXPIRY_MAX_MONTHS) &&
    isOptionalIn(policy.extraExpiryMonths, 1, LEAVE_CARRY_EXTRA_EXPIRY_MAX_MONTHS)
  if (!isSound) return REFUSALS.badValue

  // A longer term gives hours to those whose carried hours would expire, so it takes the right to set their leave.
  const affected = colleaguesIn(ctx, asker).filter((member) => {
    const person = personOf(ctx, member)
    // Looks at the leave year that today falls in for this person. Someone without a carried pot
    // has no lots and isn't affected.
    const lots = balanceOf(ctx, person, leaveYearOfDay(person.today)).pots.carried?.lots
    return lots?.some((lot) => lot.kind === 'statutory' && lot.atRiskMinutes)
  })
  // One affected member whose leave the asker may not set makes this false for the whole policy.
  // With nobody affected it is true.
  const extendsNow = affected.every((member) => mayWrite(asker, member, MANAGE_LEAVE))
  // Appends to the list, so earlier policies keep their place and their `since`.
  const carryPolicies = [...settingsOf(ctx, asker).carryPolicies, { since: ctx.clock.now(), policy, extendsNow }]
  const userIds = affected.map(({ userId }) => userId)
  // The policy is kept in two places, here for the community and below in the list with its start.
  // Both have to change together, and after the affected members were worked out under the terms
  // stored until now.
  setPolicy(ctx, asker, { leaveCarry: policy }, 'year end')
  changePeople(ctx, asker, userIds, () => updateSettings(ctx, asker, { carryPolicies }))
}

const setHorizon: TimeAction<{ horizonDays: number }> = (ctx, asker, { horizonDays }) => {
  // Zero, fractions and anything above the maximum are refused, not rounded.
  if (!isWholeBetween(horizonDays, 1, SCHEDULE_HORIZON_MAX_DAYS)) return REFUSALS.badValue
  setPolicy(ctx, asker, { scheduleHorizonDays: horizonDays }, `plan ahead ${horizonDays} days`)
}

const sendTypes: TimeAction<unknown> = (ctx, asker) => void asker.reply(typesFrame(ctx, asker))

/**
 * Missing and null must stay distinct here: setCarryPolicy keeps a missing term and clears a null
 * one.
 */
const months = optional(orNull(number))

/**
 * Every member may read the types; each change of a setting takes MANAGE_LEAVE.
 */
export const leaveSettings: Domain = {
  features: { leaveCarry: true },
  frames: [
    on('leave-types-req', IN_COMMUNITY, inCompany('member', sendTypes)),
    on(
      'leave-type-set',
      { ...IN_COMMUNITY, name: text, deductsFromBalance: flag, typeId: optional(id) },
      inCompany(MANAGE_LEAVE, setType),
    ),
    on('leave-type-archive', { ...IN_COMMUNITY, typeId: id }, inCompany(MANAGE_LEAVE, archiveType)),
    on(
      'leave-carry-policy-set',
      {
        ...IN_COMMUNITY,
        enabled: flag,
        deficit: flag,
        capMinutes: orNull(number),
        expiryMonths: months,
        extraExpiryMonths: months,
      },
      inCompany(MANAGE_LEAVE, setCarryPolicy),
    ),
    on('community-schedule-policy-set', { ...IN_COMMUNITY, horizonDays: number }, inCompany(MANAGE_LEAVE, setHorizon)),
  ],
}
