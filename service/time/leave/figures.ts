// Balances, entitlements, payouts, and the figures for payroll.
import type { LeaveEntry, LeavePayout, LeaveTypeRecord, PayrollRow } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { plural } from '../../../shared/text.ts'
import { writeOnSubject } from '../../../shared/time/abilities.ts'
import { isLeaveYear, leaveYearOfDay } from '../../../shared/time/leave/window.ts'
import { MAX_LEAVE_ENTITLEMENT_MINUTES } from '../../../shared/time/limits.ts'
import { formatMinutes } from '../../../shared/time/minutes.ts'
import { isWholeBetween, sumOf } from '../../../shared/time/numbers.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import type { Asked } from '../../communities/actors.ts'
import { audit, detailOf, personAsTarget } from '../../communities/audit.ts'
import { IN_COMMUNITY, ON_MEMBER } from '../../communities/checks.ts'
import { keyIn, membersOf } from '../../communities/records.ts'
import { REFUSALS } from '../../communities/refusals.ts'
import { id, optional, orNull } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePerson } from '../changes.ts'
import { number } from '../checks.ts'
import { inCompany } from '../guard.ts'
import { type Person, personOf } from '../person.ts'
import { entitlements, payouts } from '../records.ts'
import { type Asker, colleagueOf, readingMember, refusalOf, type TimeAction, writingMember } from '../rights.ts'
import { keyOf, type OfCompany, type Who, whoOf } from '../tables.ts'
import { balanceOf } from './balance.ts'
import { approvedLeaveFrame, balanceFrame, setupListFrame, typesOf } from './views.ts'

const { MANAGE_LEAVE } = PERM

type InYear = { leaveYear: string }

/**
 * Registered under 'member', where the other frames here ask for MANAGE_LEAVE, so whose balance
 * may be read rests on readingMember and the permission handed to it.
 */
const sendBalance = readingMember<InYear>(MANAGE_LEAVE, (ctx, asker, member, { leaveYear }) => {
  asker.reply(balanceFrame(ctx, personOf(ctx, member), leaveYear))
})

const sendApproved = readingMember<unknown>(MANAGE_LEAVE, (ctx, asker, member) => {
  asker.reply(approvedLeaveFrame(ctx, personOf(ctx, member)))
})

const sendSetupList: TimeAction<InYear> = (ctx, asker, { leaveYear }) => {
  asker.reply(setupListFrame(ctx, asker, leaveYear))
}

/**
 * A returned string is the refusal. Both figures are checked first, then an unchanged entitlement
 * is answered, and only a real change is written and audited.
 */
const setEntitlement = writingMember<Asked<'leave-entitlement-set'>>(
  MANAGE_LEAVE,
  TIME_REFUSALS.setLeaveRank,
  (ctx, asker, member, { leaveYear, minutes, statutoryMinutes: part }) => {
    if (!isWholeBetween(minutes, 0, MAX_LEAVE_ENTITLEMENT_MINUTES)) return REFUSALS.badValue
    // Needs the check of minutes above, because minutes is the upper bound here. A part that is
    // absent or null counts as 0 and passes.
    if (!isWholeBetween(part ?? 0, 0, minutes)) return 'The statutory part cannot be more than the entitlement.'
    const key = keyOf(member, leaveYear)
    const held = entitlements.find(ctx, member, key)
    // Absent and null differ: an absent part keeps the stored one, null clears it, and a number
    // replaces it.
    const split = part === undefined ? held?.statutoryMinutes : (part ?? undefined)
    // Only a kept part can be cut here, since a sent one was checked already. With 9600 stored and
    // an entitlement lowered to 4800, the part becomes 4800. An undefined part stays undefined and
    // 0 stays 0.
    const statutoryMinutes = split && Math.min(split, minutes)
    // The stored figure changes nothing, but its writer waits for an answer.
    if (held?.minutes === minutes && held.statutoryMinutes === statutoryMinutes)
      return void asker.reply(balanceFrame(ctx, personOf(ctx, member), leaveYear))
    changePerson(ctx, member, () =>
      entitlements.set(ctx, key, { ...whoOf(member), leaveYear, minutes, statutoryMinutes }),
    )
    // Comes after the write, so a refused or unchanged entitlement leaves no entry.
    audit(
      ctx,
      asker,
      'leave.entitlement',
      personAsTarget(ctx, member.userId),
      `${leaveYear} · ${formatMinutes(minutes)}`,
    )
  },
)

/**
 * Adding and removing share this, so both entries read alike, as in "2026 · recorded 20h".
 */
const auditPayout = (
  ctx: Context,
  asker: Asker,
  { userId, leaveYear, minutes }: Who & InYear & Pick<LeavePayout, 'minutes'>,
  what: string,
) =>
  audit(
    ctx,
    asker,
    'leave.payout',
    personAsTarget(ctx, userId),
    detailOf(leaveYear, `${what} ${formatMinutes(minutes)}`),
  )

/**
 * The payout's id comes with the frame, which makes a repeat recognisable: the same id for the
 * same member is answered with the balance and not recorded again.
 */
const addPayout = writingMember<Asked<'leave-payout-add'>>(
  MANAGE_LEAVE,
  TIME_REFUSALS.payoutRank,
  (ctx, asker, member, { leaveYear, minutes, payoutId }) => {
    const [person, key] = [personOf(ctx, member), keyIn(asker.communityId, payoutId)]
    const recorded = payouts.find(ctx, asker, key)
    // Tested before the amount, because the first recording already lowered what is left and a
    // repeat could otherwise be refused. The answer is for the year on record, whatever year the
    // frame names.
    if (recorded?.userId === member.userId) return void asker.reply(balanceFrame(ctx, person, recorded.leaveYear))
    // A record found at this point belongs to another member, so its id is refused, not
    // overwritten. Zero minutes are refused too, unlike for an entitlement.
    if (recorded || payoutId === '' || !isWholeBetween(minutes, 1, MAX_LEAVE_ENTITLEMENT_MINUTES))
      return REFUSALS.badValue
    if (leaveYear !== leaveYearOfDay(person.today)) return 'Only the carried hours of this year can be paid out.'
    // No carried pot, or one below zero, counts as nothing left. With 1440 minutes carried and
    // 1200 paid out, 240 are left, so another payout of 1200 is refused.
    const left = Math.max(0, balanceOf(ctx, person, leaveYear).pots.carried?.remainingMinutes ?? 0)
    if (minutes > left) return `Only ${formatMinutes(left)} of carried hours is left.`

    // Kept in a variable so that the stored record and the audit entry show the same figures.
    const payout = { ...whoOf(member), id: payoutId, leaveYear, minutes, dayKey: person.today }
    changePerson(ctx, member, () => payouts.set(ctx, key, payout))
    auditPayout(ctx, asker, payout, 'recorded')
  },
)

/**
 * The frame names a payout and no member, so the member is found through the record and the rank
 * check that writingMember makes for addPayout is made by hand.
 */
const deletePayout: TimeAction<{ payoutId: string }> = (ctx, asker, { payoutId }) => {
  const key = keyIn(asker.communityId, payoutId)
  const payout = payouts.find(ctx, asker, key)
  const member = payout && colleagueOf(ctx, asker, payout.userId)
  // An unknown id and a payout whose member colleagueOf does not find get the same answer.
  if (!payout || !member) return 'That payout no longer exists.'
  const refusal = refusalOf(writeOnSubject(asker, member, MANAGE_LEAVE, TIME_REFUSALS.payoutRank))
  if (refusal) return refusal
  changePerson(ctx, member, () => payouts.delete(ctx, key))
  // Uses the record read before the deletion, as the table no longer holds its year and minutes.
  auditPayout(ctx, asker, payout, 'removed')
}

/**
 * typeId is the id that leave entries carry, while column.id is the one payroll reports. They
 * differ for the "-switched" column.
 */
interface PayrollType {
  typeId: string
  column: LeaveTypeRecord
}

/** Leave stays charged as it was when its type is switched, so each type may need a second column with the other flag. */
const payrollTypes = (ctx: Context, company: OfCompany): PayrollType[] =>
  typesOf(ctx, company).flatMap((type) => [
    { typeId: type.id, column: type },
    {
      typeId: type.id,
      column: { ...type, id: `${type.id}-switched`, deductsFromBalance: !type.deductsFromBalance },
    },
  ])

function payrollRow(ctx: Context, person: Person, leaveYear: string, types: readonly PayrollType[]): PayrollRow {
  // The local payouts are those of this balance and hide the imported table of the same name
  // inside this function.
  const { entitlementMinutes, usedMinutes, remainingMinutes, entries, pots, payouts } = balanceOf(
    ctx,
    person,
    leaveYear,
  )
  const byType = types
    .map(({ typeId, column: { id, deductsFromBalance } }) => {
      // Both parts must match, so an entry lands in just one of its type's two columns. If a type
      // deducts now, 960 minutes taken while it was free go to "-switched" and 480 charged since
      // go to its own column.
      const isIn = (entry: LeaveEntry) => entry.typeId === typeId && entry.deducts === deductsFromBalance
      return { typeId: id, minutes: sumOf(entries, (entry) => (isIn(entry) ? entry.minutes : 0)) }
    })
    .filter(({ minutes }) => minutes !== 0)
  // What was carried in is counted after the cap: 12000 minutes with 11400 capped gives 600.
  // Without a carried pot, the carried and expired figures are 0.
  return {
    userId: person.userId,
    entitlementMinutes,
    carriedInMinutes: pots.carried ? pots.carried.inMinutes - pots.carried.cappedMinutes : 0,
    takenMinutes: usedMinutes,
    byType,
    paidOutMinutes: sumOf(payouts, ({ minutes }) => minutes),
    expiredMinutes: pots.carried?.expiredMinutes ?? 0,
    remainingMinutes,
  }
}

const sendPayroll: TimeAction<InYear> = (ctx, asker, { leaveYear }) => {
  const { communityId } = asker
  const listed = payrollTypes(ctx, asker)
  const rows = membersOf(ctx, communityId).map((member) => payrollRow(ctx, personOf(ctx, member), leaveYear, listed))
  // Rows have dropped their zero amounts, so a column counts as used only if some member has
  // minutes in it. Filtering the full list keeps its order, with a type's own column before its
  // switched one.
  const used = new Set(rows.flatMap(({ byType }) => byType.map(({ typeId }) => typeId)))
  const types = listed.map(({ column }) => column).filter(({ id }) => used.has(id))
  // The export only reads, yet it is logged, with the year and the number of rows and no target.
  audit(ctx, asker, 'leave.export', {}, detailOf(leaveYear, plural(rows.length, 'member')))
  asker.reply({ type: 'leave-payroll', communityId, leaveYear, rows, types })
}

const IN_YEAR = { ...IN_COMMUNITY, leaveYear: isLeaveYear }
const MEMBER_YEAR = { ...ON_MEMBER, leaveYear: isLeaveYear }

/**
 * The field checks sit beside each frame, and limits such as the highest entitlement are left to
 * the handlers.
 */
export const leaveFigures: Domain = {
  features: {
    leaveSetupList: true,
    leaveApprovedList: true,
    leavePayouts: true,
    leaveBuckets: true,
    leavePayroll: true,
  },
  frames: [
    on('leave-balance-req', MEMBER_YEAR, inCompany('member', sendBalance)),
    on('leave-member-approved-req', ON_MEMBER, inCompany(MANAGE_LEAVE, sendApproved)),
    on('leave-setup-list-req', IN_YEAR, inCompany(MANAGE_LEAVE, sendSetupList)),
    on('leave-payroll-req', IN_YEAR, inCompany(MANAGE_LEAVE, sendPayroll)),
    on(
      'leave-entitlement-set',
      { ...MEMBER_YEAR, minutes: number, statutoryMinutes: optional(orNull(number)) },
      inCompany(MANAGE_LEAVE, setEntitlement),
    ),
    on('leave-payout-add', { ...MEMBER_YEAR, minutes: number, payoutId: id }, inCompany(MANAGE_LEAVE, addPayout)),
    on('leave-payout-delete', { ...IN_COMMUNITY, payoutId: id }, inCompany(MANAGE_LEAVE, deletePayout)),
  ],
}
