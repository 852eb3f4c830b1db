// What the clock does by itself. A company is brought up to date when a member connects, every hour while one stays
// connected, and before its frames are handled. Nothing depends on the service running at a certain moment.
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../shared/days.ts'
import { dayCount } from '../../shared/time/calendar-days.ts'
import { leaveYearOfDay } from '../../shared/time/leave/window.ts'
import { LEAVE_DECISION_DAYS } from '../../shared/time/limits.ts'
import { requestAgeDays } from '../../shared/time/requests.ts'
import { isSickReportOpen } from '../../shared/time/sick.ts'
import { calendarDayInZone } from '../../shared/time/zones.ts'
import { accessesOf, holdsAny } from '../communities/access.ts'
import { type Community, membersOf } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { storedTable, transientTable } from '../store/table.ts'
import { changePeople } from './changes.ts'
import { itemOf, type Notice, notify, waitsFor } from './deciders.ts'
import { addDueYears } from './holidays/years.ts'
import { balanceOf } from './leave/balance.ts'
import { deductsNow, refundSickDays } from './leave/ledger.ts'
import { forgottenUntil, personOf, sickRange } from './person.ts'
import { hoursRequests, leaveRequests, sickReports } from './records.ts'
import { type Colleague, colleagueFrom } from './rights.ts'
import { forgetOldReports } from './sick/retention.ts'
import { HANDLES_LEAVE, openSickFrame } from './sick/views.ts'
import { keyOf, personRows, type Who, whoOf } from './tables.ts'

/** Midnight falls on a quarter of an hour in every zone. */
const QUARTER_MS = 15 * MINUTE_MS
const EXPIRY_WARNING_DAYS = 30
const NOTICE_KEPT_MS = 3 * 365 * DAY_MS

const caughtUpAt = transientTable<number>()
const timers = new WeakMap<Caller, () => void>()

/** The notices that are sent only once, by receiver and subject. */
const sentNotices = personRows(storedTable<Who & { key: string; sentAt: number }>('time-notices-sent'))

function startNewDay(ctx: Context, who: Who) {
  const person = personOf(ctx, who)
  for (const report of sickReports.of(ctx, who).filter(isSickReportOpen)) {
    // Forgotten days were open only so that their own first day back could be entered.
    const recoveredDay = forgottenUntil(report)
    if (recoveredDay && calendarDayInZone(report.createdAt, person.zone) < person.today)
      sickReports.set(ctx, report.id, { ...report, recoveredDay })
    else refundSickDays(ctx, person, sickRange(report, person.today))
  }
}

export function catchUp(ctx: Context, community: Community): void {
  const company = { communityId: community.id }
  const [now, last] = [ctx.clock.now(), caughtUpAt(ctx).get(community.id)]
  if (last !== undefined && Math.floor(now / QUARTER_MS) === Math.floor(last / QUARTER_MS)) return
  caughtUpAt(ctx).set(community.id, now)

  const members = membersOf(ctx, community.id)
  if (last === undefined) {
    for (const member of members) startNewDay(ctx, member)
  } else {
    const woken = members
      .map((member) => personOf(ctx, member))
      .filter((p) => p.today !== calendarDayInZone(last, p.zone))
    const work = () => {
      for (const person of woken) startNewDay(ctx, person)
    }
    const earlier = { ...ctx, clock: { ...ctx.clock, now: () => last } }
    const userIds = woken.map(({ userId }) => userId)
    if (woken.length > 0) changePeople(ctx, company, userIds, work, { earlier })
  }
  forgetOldReports(ctx, community)
  addDueYears(ctx, community)
}

type Due = [subject: string, notice: Notice]

function nudges(ctx: Context, reader: Colleague): Due[] {
  const leave = leaveRequests.inCompany(ctx, reader).filter((each) => each.state === 'pending' && deductsNow(ctx, each))
  return [...leave, ...hoursRequests.inCompany(ctx, reader)].flatMap((request): Due[] => {
    const ageDays = requestAgeDays(request.createdAt, ctx.clock.now())
    if (ageDays < LEAVE_DECISION_DAYS || !waitsFor(ctx, reader, request)) return []
    return [[request.id, { kind: 'nudge', item: itemOf(request), ageDays }]]
  })
}

function dueSteps(ctx: Context, reader: Colleague, today: string): Due[] {
  if (!holdsAny(reader, HANDLES_LEAVE)) return []
  return openSickFrame(ctx, reader).reports.flatMap(({ id, steps = [] }): Due[] => {
    const step = steps.findLast(({ done, dueDay }) => !done && dueDay <= today)
    return step ? [[`${id} ${step.week}`, { kind: 'step', item: { id, fromDay: step.dueDay } }]] : []
  })
}

function expiries(ctx: Context, reader: Colleague): Due[] {
  const person = personOf(ctx, reader)
  const carried = balanceOf(ctx, person, leaveYearOfDay(person.today)).pots.carried
  if (!carried?.expiresOn || !carried.atRiskMinutes) return []
  if (dayCount(person.today, carried.expiresOn) - 1 > EXPIRY_WARNING_DAYS) return []
  const item = { kind: 'leave', id: carried.expiresOn, userId: reader.userId, fromDay: carried.expiresOn }
  return [[carried.expiresOn, { kind: 'expiry', item, minutes: carried.atRiskMinutes }]]
}

function sendDueNotices(ctx: Context, reader: Colleague) {
  const now = ctx.clock.now()
  const { today } = personOf(ctx, reader)
  for (const [subject, notice] of [...nudges(ctx, reader), ...dueSteps(ctx, reader, today), ...expiries(ctx, reader)]) {
    const key = keyOf(reader, subject)
    if (!sentNotices.find(ctx, reader, key) && notify(ctx, reader, notice))
      sentNotices.set(ctx, key, { ...whoOf(reader), key, sentAt: now })
  }
  for (const { key, sentAt } of sentNotices.of(ctx, reader))
    if (now - sentAt > NOTICE_KEPT_MS) sentNotices.delete(ctx, key)
}

export function passTimeFor(ctx: Context, userId: string): void {
  for (const access of accessesOf(ctx, userId).filter(
    ({ community, isBot }) => community.kind === 'company' && !isBot,
  )) {
    catchUp(ctx, access.community)
    sendDueNotices(ctx, colleagueFrom(ctx, access))
  }
}

export const passingTime: Domain = {
  greet(ctx, caller) {
    const pass = () => passTimeFor(ctx, caller.userId)
    pass()
    timers.set(caller, ctx.clock.every(HOUR_MS, pass))
  },
  farewell: (_, caller) => timers.get(caller)?.(),
}
