// Single days that differ from the contract: reading them, and writing them without a request.
import type { DayWrite } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { addCalendarDays, type DayRange } from '../../../shared/time/calendar-days.ts'
import { MAX_DEVIATION_RANGE_DAYS, SCHEDULE_HORIZON_MAX_DAYS } from '../../../shared/time/limits.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import type { Asked } from '../../communities/actors.ts'
import { ON_MEMBER } from '../../communities/checks.ts'
import type { Context } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePerson } from '../changes.ts'
import { DAYS, rangeRefusal } from '../checks.ts'
import { inCompany } from '../guard.ts'
import { personOf } from '../person.ts'
import { type Asker, readingMember, type TimeAction, writingMember } from '../rights.ts'
import { changesOf, dayWrites, planOwnChange, rulesOn, storeDay, timeOffRefusal } from './day-writes.ts'
import { correctionsFrame, deviationsFrame } from './views.ts'

const { MANAGE_SCHEDULE } = PERM

type Write = Asked<'schedule-deviation-set'>

/**
 * Returns the text of a refusal, or undefined once the days are stored.
 */
function writeOwn(ctx: Context, asker: Asker, writes: readonly DayWrite[]) {
  const person = personOf(ctx, asker)
  const plan = planOwnChange(ctx, asker, person, writes)
  if (typeof plan === 'string') return plan
  // planOwnChange has dropped the days that stay the same, so nothing may be left to write.
  if (plan.changes.length === 0) return 'Those days already have these hours.'
  // Nothing is stored or requested here. Asking for approval is a frame of its own,
  // schedule-change-request.
  if (!plan.direct) return 'This change has to be asked for: it needs someone’s approval.'
  changePerson(ctx, asker, () => {
    // The source matters later: a new contract resets days marked 'flex' if their standard hours
    // change, and leaves 'direct' ones as they are. It is chosen day by day, since the rules can
    // differ between them.
    for (const change of plan.changes)
      storeDay(ctx, person, change, rulesOn(ctx, person, change.dayKey)?.flex ? 'flex' : 'direct', asker.userId)
  })
  return undefined
}

/**
 * A manager isn't held to the member's own window, to balanced hours or to the need for approval.
 * The shape of the days, the horizon and time off still count.
 */
const writeForMember = writingMember<Write>(
  MANAGE_SCHEDULE,
  TIME_REFUSALS.setScheduleRank,
  (ctx, asker, member, asked) => {
    const person = personOf(ctx, member)
    const changes = changesOf(person, asked.changes)
    if (typeof changes === 'string') return changes
    // A day more, since the writer's today may be ahead of the member's.
    const latestDay = addCalendarDays(person.today, SCHEDULE_HORIZON_MAX_DAYS + 1)
    // Day keys are year, month and day with leading zeros, so comparing them as text compares
    // dates. There is no lower limit: storeDay logs a past day as a correction.
    if (changes.some(({ dayKey }) => dayKey > latestDay)) return 'That day is further ahead than hours can be planned.'
    // The asker is passed as the reader, so sick reports and absences count too.
    const refusal = timeOffRefusal(ctx, asker.userId, person, changes)
    if (refusal) return refusal

    changePerson(ctx, member, () => {
      // Days that equal the current hours are stored too, unlike in writeOwn, so a manager can pin
      // a day to the hours it already has.
      for (const change of changes) storeDay(ctx, person, change, 'direct', asker.userId)
    })
    // Putting back a day that has no row changes nothing, but its writer waits for an answer.
    for (const { dayKey } of changes.filter((change) => change.revert && !person.planned.has(change.dayKey)))
      asker.reply(deviationsFrame(ctx, asker.userId, person, { fromDay: dayKey, toDay: dayKey }))
  },
)

/**
 * Members who write their own days go through the own rules even if they hold the schedule
 * permission.
 */
const write: TimeAction<Write> = (ctx, asker, asked) =>
  asked.userId === asker.userId ? writeOwn(ctx, asker, asked.changes) : writeForMember(ctx, asker, asked)

/**
 * The length of the range is checked before the person is read, and the text of a refusal is
 * returned to the wrapper.
 */
const sendDays = readingMember<DayRange>(MANAGE_SCHEDULE, (ctx, asker, member, range) => {
  const refusal = rangeRefusal(range, MAX_DEVIATION_RANGE_DAYS)
  if (refusal) return refusal
  asker.reply(deviationsFrame(ctx, asker.userId, personOf(ctx, member), range))
})

const sendCorrections = readingMember<unknown>(MANAGE_SCHEDULE, (ctx, asker, member) => {
  asker.reply(correctionsFrame(ctx, member))
})

/**
 * Writing asks for no more than membership at the gate, because members write their own days
 * through the same frame. Writes for someone else meet the permission check in writingMember.
 */
export const memberDays: Domain = {
  features: { recentCorrections: true },
  frames: [
    on('schedule-deviation-list-req', { ...ON_MEMBER, ...DAYS }, inCompany('member', sendDays)),
    on('schedule-corrections-req', ON_MEMBER, inCompany('member', sendCorrections)),
    on('schedule-deviation-set', { ...ON_MEMBER, changes: dayWrites }, inCompany('member', write)),
  ],
}
