// The frames about working time, as each reader is sent them.
import { DAY_MS } from '../../../shared/days.ts'
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import { type DayRange, rangeHolds } from '../../../shared/time/calendar-days.ts'
import { byDay } from '../../../shared/time/hours/deviation-ranges.ts'
import { MAX_RECENT_CORRECTIONS_LISTED, RECENT_CORRECTIONS_DAYS } from '../../../shared/time/limits.ts'
import type { Context } from '../../core/context.ts'
import { deciderFields, ownList, waitsFor } from '../deciders.ts'
import { deviationsFor, type Person } from '../person.ts'
import { corrections, type HoursRequest, hoursRequests, ruleSets, settingsOf } from '../records.ts'
import type { Colleague } from '../rights.ts'
import { type OfCompany, type Who, whoOf } from '../tables.ts'

/**
 * Builds the frames about contracts, deviations, corrections, requests and rules from what is
 * stored. The functions read and shape, change no record, and leave the sending to their caller.
 * Rows lose their `communityId`, and corrections their `userId` too, since the frame around them
 * carries both. Where the reader matters, `deviationsFor` and `waitsFor` are given the reader and
 * decide what is shown.
 */
const correctionsOf = (ctx: Context, who: Who) =>
  corrections.of(ctx, who).map(({ communityId: _, userId: __, ...correction }) => correction)

/**
 * `userId` stays, because the queue mixes requests of several people and its frame names none of
 * them.
 */
const recordOf = ({ communityId: _, ...record }: HoursRequest) => record

export const contractsFrame = (person: Person): ServerFrameOf<'member-schedules'> => ({
  type: 'member-schedules',
  ...whoOf(person),
  schedules: [...person.schedules],
})

export function deviationsFrame(
  ctx: Context,
  readerId: string,
  person: Person,
  range: DayRange,
): ServerFrameOf<'schedule-deviations'> {
  // One test for both lists, so that deviations and corrections cover the same days.
  const inRange = ({ dayKey }: { dayKey: string }) => rangeHolds(range, dayKey)
  return {
    type: 'schedule-deviations',
    ...whoOf(person),
    fromDay: range.fromDay,
    toDay: range.toDay,
    deviations: [...deviationsFor(ctx, readerId, person).values()].filter(inRange).sort(byDay),
    corrections: correctionsOf(ctx, person).filter(inRange).sort(byDay),
  }
}

/**
 * The order of the steps matters: reversing before the cut keeps the corrections stored last,
 * while cutting first would keep the oldest of them. One made exactly `RECENT_CORRECTIONS_DAYS`
 * ago is still listed.
 */
export const correctionsFrame = (ctx: Context, who: Who): ServerFrameOf<'schedule-corrections'> => ({
  type: 'schedule-corrections',
  ...whoOf(who),
  corrections: correctionsOf(ctx, who)
    .filter(({ correctedAt }) => ctx.clock.now() - correctedAt <= RECENT_CORRECTIONS_DAYS * DAY_MS)
    .reverse()
    .slice(0, MAX_RECENT_CORRECTIONS_LISTED),
})

export const ownHoursRequestsFrame = (ctx: Context, who: Who): ServerFrameOf<'schedule-requests'> => ({
  type: 'schedule-requests',
  communityId: who.communityId,
  scope: 'mine',
  requests: ownList(hoursRequests.of(ctx, who)).map((request) => ({
    ...recordOf(request),
    ...deciderFields(ctx, request),
  })),
})

/**
 * `reverse` works in place, but on the new array that `map` made, so the stored order isn't
 * touched.
 */
export const hoursQueueFrame = (ctx: Context, reader: Colleague): ServerFrameOf<'schedule-requests'> => ({
  type: 'schedule-requests',
  communityId: reader.communityId,
  scope: 'pending',
  requests: hoursRequests
    .inCompany(ctx, reader)
    .filter((request) => waitsFor(ctx, reader, request))
    .map(recordOf)
    .reverse(),
})

export const rulesFrame = (ctx: Context, company: OfCompany): ServerFrameOf<'working-rules'> => ({
  type: 'working-rules',
  communityId: company.communityId,
  sets: ruleSets.inCompany(ctx, company).map(({ communityId: _, ...set }) => set),
  defaultId: settingsOf(ctx, company).defaultRulesId,
})
