// Members' contracts, and the preview of what changing one does to approved leave and to days they planned.
import type { ScheduleBody, ScheduleChange, ScheduleRecord } from '../../../shared/frames/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { PERM } from '../../../shared/permissions.ts'
import { sameWorkingTime } from '../../../shared/time/hours/blocks.ts'
import { dayRefusal } from '../../../shared/time/hours/rule-sets.ts'
import { validateWeekBlocks, validateWeekSum, WEEKDAY_NAMES } from '../../../shared/time/hours/weeks.ts'
import { formatMinutes } from '../../../shared/time/minutes.ts'
import { UNKNOWN_PLACE_ZONE } from '../../../shared/time/places/spans.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { isValidTimeZone } from '../../../shared/time/zones.ts'
import type { Asked } from '../../communities/actors.ts'
import { audit, personAsTarget } from '../../communities/audit.ts'
import { ON_MEMBER, whole } from '../../communities/checks.ts'
import { id, oneOf, optional, orNull, type Shape, shaped } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePerson } from '../changes.ts'
import { copyBlocks, day, dayBlocks, list } from '../checks.ts'
import { inCompany } from '../guard.ts'
import { changesPrice, fingerprintOf, repricingsOf, storeRepricings, yearImpactsOf } from '../leave/reprice.ts'
import { compareDays, type Person, personOf, standardHours } from '../person.ts'
import { calendars, contracts, plannedDays, ruleSets } from '../records.ts'
import { type Asker, type Colleague, colleaguesIn, mayWrite, readingMember, writingMember } from '../rights.ts'
import { keyOf, whoOf } from '../tables.ts'
import { lostDay, repricedTimeOff, sicknessAsLeave } from './told-as-leave.ts'
import { contractsFrame } from './views.ts'

const { MANAGE_SCHEDULE, MANAGE_LEAVE } = PERM
/**
 * Counted after the replaced contract has been taken out. With 200 stored, replacing one gives 199
 * + 1 and passes, while a new start day gives 201 and is refused.
 */
const MAX_CONTRACTS_PER_MEMBER = 200

/**
 * Returns the text of the first rule broken, or a nullish value when the body may be stored. The
 * lookups of zone, calendar and rule set come before the judging of hours.
 */
function bodyRefusal(ctx: Context, person: Person, body: ScheduleBody) {
  const { blocks, coreOverrides, holidayCalendarId, workingRulesId } = body
  if (!isValidTimeZone(body.zone)) return UNKNOWN_PLACE_ZONE
  // An empty or null id means none and isn't looked up. An id that was left out isn't either:
  // contractFrom then takes the one of the contract being replaced.
  if (holidayCalendarId && !calendars.find(ctx, person, holidayCalendarId))
    return 'That holiday calendar no longer exists.'
  if (workingRulesId && !ruleSets.find(ctx, person, workingRulesId)) return 'That rule set no longer exists.'
  // The overrides are matched to weekdays by position, so a shorter or longer list would put core
  // times on the wrong day. A single day may still be null.
  if (coreOverrides && coreOverrides.length !== 7) return 'Core times need all seven days.'
  // Blocks and core times share the weekday index of WEEKDAY_NAMES. A missing day counts as one
  // without blocks, and the core times' refusal names them as such.
  const ofDays = WEEKDAY_NAMES.map(
    (name, at) => dayRefusal(blocks[at] ?? [], name) ?? dayRefusal(coreOverrides?.[at] ?? [], `${name}'s core times`),
  )
  // Single days go first, so a malformed day is named before the week as a whole and its sum
  // against the contracted minutes are judged.
  return ofDays.find(Boolean) ?? validateWeekBlocks(blocks) ?? validateWeekSum(blocks, body.contractedWeeklyMinutes)
}

/** It replaces the contract that starts on the same day, and keeps of that what the editor didn't send. */
function contractFrom(body: ScheduleBody, replaced: ScheduleRecord | undefined): ScheduleRecord {
  const { effectiveFrom, mode, contractedWeeklyMinutes, zone } = body
  // These defaults apply to undefined alone. With calendar 'c1' on the replaced contract, a body
  // without the field keeps 'c1', and a body with null clears it.
  const {
    holidayCalendarId = replaced?.holidayCalendarId,
    workingRulesId = replaced?.workingRulesId,
    coreOverrides = replaced?.coreOverrides,
  } = body
  // A contract that replaces none has an empty id until apply gives it one, so a preview uses up
  // no id. Blocks are copied, so the record doesn't share them with the frame.
  return {
    ...{ id: replaced?.id ?? '', effectiveFrom, mode, contractedWeeklyMinutes, zone },
    blocks: body.blocks.map(copyBlocks),
    holidayCalendarId: holidayCalendarId || null,
    workingRulesId: workingRulesId || null,
    coreOverrides: coreOverrides?.map((core) => core && copyBlocks(core)) ?? null,
  }
}

/** What a change would do, or the text of its refusal. Nothing is stored. */
function planOf(ctx: Context, asker: Asker, member: Colleague, change: ScheduleChange) {
  const person = personOf(ctx, member)
  // A set finds its predecessor by start day, so two contracts can't be made to start on the same
  // day this way. A delete goes by id.
  const old = person.schedules.find((contract) =>
    change.kind === 'set' ? contract.effectiveFrom === change.effectiveFrom : contract.id === change.scheduleId,
  )
  // For a delete that found its contract this is false, which passes the check below just as a
  // missing refusal does.
  const refusal = change.kind === 'set' ? bodyRefusal(ctx, person, change) : !old && 'That schedule no longer exists.'
  if (refusal) return refusal
  const added = change.kind === 'set' ? contractFrom(change, old) : undefined
  // Compared by identity: without an old contract nothing is filtered out. A delete adds nothing.
  const schedules = [...person.schedules.filter((contract) => contract !== old), ...(added ? [added] : [])]
  if (schedules.length > MAX_CONTRACTS_PER_MEMBER)
    return `A member can have at most ${MAX_CONTRACTS_PER_MEMBER} schedules.`

  // A flexible day was planned from the old day's hours, and would keep their total.
  const changed = { ...person, schedules: schedules.sort((a, b) => compareDays(a.effectiveFrom, b.effectiveFrom)) }
  // No contract on a day counts as no hours, so a day that gains or loses its contract is compared
  // like any other.
  const getsOtherHours = (dayKey: string) =>
    !sameWorkingTime(standardHours(person, dayKey) ?? [], standardHours(changed, dayKey) ?? [])
  // Days planned with another source stay, and so do days before today. With 9-17 becoming 9-13, a
  // flexible 7-15 is reset, while an approved 9-19 is kept.
  const resets = [...person.planned.values()]
    .filter(({ dayKey, source }) => source === 'flex' && dayKey >= person.today && getsOtherHours(dayKey))
    .map(({ dayKey }) => dayKey)
  // The reset days have to be gone before leave is priced, or repricingsOf would see hours that
  // apply is about to delete.
  const after = { ...changed, planned: new Map([...person.planned].filter(([dayKey]) => !resets.includes(dayKey))) }

  const repricings = repricingsOf(ctx, after)
  const sickness = sicknessAsLeave(ctx, asker, person)
  // A day of time off that would lose its price refuses the whole change. Deleting the contract
  // that alone covers 2026-01-02 is refused when that day is approved leave.
  const lost = lostDay(person, after, repricings, sickness)
  if (lost) return TIME_REFUSALS.contractUnpricesLeave(lost)
  const repriced = repricings.filter(changesPrice)
  /** What this asker can't re-price. */
  const closed = mayWrite(asker, member, MANAGE_LEAVE) ? [] : repricedTimeOff(person, after, repriced, sickness)
  // The fingerprint covers every re-pricing and reset, beyond those that change a price. If either
  // differs by the time of saving, the preview no longer counts.
  return { old, added, resets, repricings, repriced, closed, fingerprint: fingerprintOf(repricings, resets) }
}

/**
 * Runs the same planOf as apply and stores nothing, so the preview and the later write are judged
 * alike.
 */
const sendImpact = writingMember<Asked<'member-schedule-impact-req'>>(
  MANAGE_SCHEDULE,
  TIME_REFUSALS.setScheduleRank,
  (ctx, asker, member, { change, nonce }) => {
    const plan = planOf(ctx, asker, member, change)
    const head = { type: 'member-schedule-impact', ...whoOf(member), nonce } as const
    // The refusal travels inside the preview frame, with the nonce that ties it to its question.
    // Returning undefined tells the wrapper that there is no refusal left to send.
    if (typeof plan === 'string') return void asker.reply({ ...head, requests: [], refusal: plan })
    const { repriced, closed, resets, fingerprint } = plan
    // Applying a change that re-prices leave takes both permissions over this member, so a
    // colleague with one of them isn't named.
    const mayApply = (other: Colleague) => [MANAGE_SCHEDULE, MANAGE_LEAVE].every((bit) => mayWrite(other, member, bit))
    if (closed.length > 0) {
      // Someone who doesn't manage this member's leave learns its days, which they see anyway, and not its figures.
      const applierIds = colleaguesIn(ctx, asker).flatMap((other) => (mayApply(other) ? other.userId : []))
      // No fingerprint goes along. This asker couldn't use it anyway, since apply refuses closed
      // time off before it looks at one.
      return void asker.reply({ ...head, requests: closed, flexResets: resets.length, needsLeave: true, applierIds })
    }
    // Both figures are whole requests in minutes. A day of leave under 9-17 goes from 480 to 240
    // when the contract becomes 9-13.
    const requests = repriced.map(({ before, after }) => {
      const { id, fromDay, toDay, minutes: oldMinutes, deducts } = before
      return { id, fromDay, toDay, oldMinutes, newMinutes: after.minutes, deducts }
    })
    // The client sends this fingerprint back as impactFingerprint to confirm what it was shown.
    asker.reply({ ...head, requests, flexResets: resets.length, years: yearImpactsOf(repriced), fingerprint })
  },
)

/** For the audit log, whose readers don't learn the hours of a day. */
const termsOf = ({ effectiveFrom, contractedWeeklyMinutes }: ScheduleBody) =>
  `from ${effectiveFrom} · ${formatMinutes(contractedWeeklyMinutes)} a week`

/**
 * Plans anew from the current records instead of relying on the preview. Returns the text of a
 * refusal, or undefined once everything is stored.
 */
function apply(ctx: Context, asker: Asker, member: Colleague, change: ScheduleChange, fingerprint?: string) {
  const plan = planOf(ctx, asker, member, change)
  if (typeof plan === 'string') return plan
  const { old, added, resets, repricings, repriced, closed } = plan
  if (closed.length > 0) return TIME_REFUSALS.contractRepriceNeedsLeave(closed.length)
  // A preview is demanded when a price changes and the feature is on. A fingerprint that was sent
  // is compared in any case, even if nothing is re-priced.
  if (repriced.length > 0 && !fingerprint && ctx.settings.features.scheduleImpact)
    return TIME_REFUSALS.contractImpactUnseen
  if (fingerprint && fingerprint !== plan.fingerprint) return TIME_REFUSALS.contractImpactStale

  const target = personAsTarget(ctx, member.userId)
  // The contract, the reset days and the new prices belong together, so they are written in one
  // changePerson call, after the last possible refusal.
  changePerson(ctx, member, () => {
    if (added) {
      // A replacement keeps its id and so overwrites the row of its predecessor.
      const id = old?.id ?? newId(ctx, 'ms')
      // The id has to come last, since the spread of added may carry the empty one from
      // contractFrom.
      contracts.set(ctx, id, { ...added, ...whoOf(member), id })
      audit(ctx, asker, 'schedule.set', target, termsOf(added))
    } else if (old) {
      contracts.delete(ctx, old.id)
      audit(ctx, asker, 'schedule.delete', target, termsOf(old))
    }
    // Without its row, the day follows the new contract.
    for (const dayKey of resets) plannedDays.delete(ctx, keyOf(member, dayKey))
    // Stores all re-pricings, including those that leave the price as it was.
    storeRepricings(ctx, asker, repricings, ctx.clock.now())
  })
  return undefined
}

/**
 * The kind is added here because the frame's type already says it. planOf needs it to tell a set
 * from a delete.
 */
const setContract = writingMember<Asked<'member-schedule-set'>>(
  MANAGE_SCHEDULE,
  TIME_REFUSALS.setScheduleRank,
  (ctx, asker, member, asked) => apply(ctx, asker, member, { ...asked, kind: 'set' }, asked.impactFingerprint),
)

const deleteContract = writingMember<Asked<'member-schedule-delete'>>(
  MANAGE_SCHEDULE,
  TIME_REFUSALS.setScheduleRank,
  (ctx, asker, member, { scheduleId, impactFingerprint }) =>
    apply(ctx, asker, member, { kind: 'delete', scheduleId }, impactFingerprint),
)

const sendContracts = readingMember<unknown>(MANAGE_SCHEDULE, (ctx, asker, member) => {
  asker.reply(contractsFrame(personOf(ctx, member)))
})

/**
 * Shared by the frame that sets a contract and the check of a previewed change, so both accept the
 * same bodies. Fields that are both optional and nullable keep the difference between left out and
 * cleared, which contractFrom relies on.
 */
const BODY = {
  effectiveFrom: day,
  mode: oneOf('fullDays', 'partialDays'),
  contractedWeeklyMinutes: whole,
  zone: id,
  blocks: list(dayBlocks),
  holidayCalendarId: optional(orNull(id)),
  workingRulesId: optional(orNull(id)),
  coreOverrides: optional(orNull(list(orNull(dayBlocks)))),
} satisfies Shape<ScheduleBody>

const isBody = shaped<ScheduleBody>(BODY)

/**
 * A delete needs nothing but its id and a set needs a full body. Any other kind fails, so planOf
 * can treat whatever isn't a set as a delete.
 */
const change = (value: unknown): value is ScheduleChange =>
  isRecord(value) && (value.kind === 'delete' ? id(value.scheduleId) : value.kind === 'set' && isBody(value))

/**
 * Optional, because a change that re-prices nothing can be stored without a preview.
 */
const CONFIRMED = { ...ON_MEMBER, impactFingerprint: optional(id) }

/**
 * Listing contracts is open to members at the gate, and readingMember decides whose they may read.
 * The other three frames need the schedule permission from the start.
 */
export const memberContracts: Domain = {
  features: { scheduleImpact: true },
  frames: [
    on('member-schedule-list-req', ON_MEMBER, inCompany('member', sendContracts)),
    on('member-schedule-impact-req', { ...ON_MEMBER, change, nonce: id }, inCompany(MANAGE_SCHEDULE, sendImpact)),
    on('member-schedule-set', { ...CONFIRMED, ...BODY }, inCompany(MANAGE_SCHEDULE, setContract)),
    on('member-schedule-delete', { ...CONFIRMED, scheduleId: id }, inCompany(MANAGE_SCHEDULE, deleteContract)),
  ],
}
