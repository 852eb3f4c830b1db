// A change of someone's time moves many of the frames about them. Each is built before and after the change, and goes
// to those who may read it when it differs. So no push is forgotten, and nobody hears of a change that they can't see.

import type { AbsenceSpan, ScheduleDeviation, ServerFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { type DayRange, rangeCovering, rangesOverlap } from '../../shared/time/calendar-days.ts'
import { holdsAny, presentIn } from '../communities/access.ts'
import { memberOf } from '../communities/records.ts'
import { announceMember } from '../communities/views.ts'
import type { Context } from '../core/context.ts'
import { sendTo } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { absencesOf, isRecent, timeFactsOf } from './absences.ts'
import { contractsFrame, deviationsFrame, hoursQueueFrame, ownHoursRequestsFrame } from './hours/views.ts'
import { balanceYearsOf } from './leave/balance.ts'
import { approvedLeaveFrame, balanceFrame, leaveQueueFrame, ownLeaveFrame } from './leave/views.ts'
import { deviationsFor, type Person, personOf } from './person.ts'
import { type Colleague, colleagueFrom, colleagueOf, mayRead, mayWrite } from './rights.ts'
import { HANDLES_LEAVE, openSickFrame, ownSickFrame, sickHistoryFrame } from './sick/views.ts'
import type { OfCompany, Who } from './tables.ts'

/**
 * The number of members whose news goes out in one go: a change for 60 people is sent as 25, 25
 * and 10.
 */
const PEOPLE_PER_SLICE = 25

/**
 * All readers of a view get the very same frame, so a frame that depends on who reads it needs a
 * view for each reader, as in `queueViews`.
 */
interface View {
  readers: readonly Colleague[]
  frame: Frozen<ServerFrame>
}

/**
 * The key must come out the same before and after the change, since `sendChanged` pairs the two
 * views by it.
 */
type Views = Map<string, View>

/**
 * Compares the JSON text, so the order of properties counts, and a field that is undefined equals
 * one that is left out. Both sides come from the same builders, which keeps the order equal.
 */
const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

const presentColleagues = (ctx: Context, { communityId }: OfCompany) =>
  presentIn(ctx, communityId).map((access) => colleagueFrom(ctx, access))

/**
 * The bits also go into the view's key, so two queues with the same bits would overwrite each
 * other for a reader.
 */
const QUEUES = [
  [PERM.APPROVE_LEAVE, leaveQueueFrame],
  [PERM.APPROVE_SCHEDULE, hoursQueueFrame],
  [HANDLES_LEAVE, openSickFrame],
] as const

function queueViews(ctx: Context, present: Colleague[]): Views {
  const views: Views = new Map()
  for (const [bits, build] of QUEUES) {
    for (const reader of present.filter((each) => holdsAny(each, bits)))
      views.set(`${bits} ${reader.userId}`, { readers: [reader], frame: build(ctx, reader) })
  }
  return views
}

function personViews(ctx: Context, member: Colleague, person: Person, present: Colleague[], years: string[]): Views {
  const views: Views = new Map()
  function add(key: string, admits: (reader: Colleague) => boolean, build: () => View['frame']) {
    // The frame is built only if someone present may read it, which spares the work for the
    // others.
    const readers = present.filter(admits)
    if (readers.length > 0) views.set(key, { readers, frame: build() })
  }
  const self = ({ userId }: Colleague) => userId === member.userId
  const selfOr = (bit: number) => (reader: Colleague) => mayRead(reader, member.userId, bit)
  // This looks at the reader's permissions alone, while `managersAbove` also weighs the reader
  // against the member. So approved leave reaches more people than the sick history may.
  const managers = (reader: Colleague) => holdsAny(reader, PERM.MANAGE_LEAVE)
  const managersAbove = (reader: Colleague) => mayWrite(reader, member, PERM.MANAGE_LEAVE)

  add('contracts', selfOr(PERM.MANAGE_SCHEDULE), () => contractsFrame(person))
  add('leave', self, () => ownLeaveFrame(ctx, person))
  add('hours', self, () => ownHoursRequestsFrame(ctx, person))
  add('sick', self, () => ownSickFrame(ctx, person))
  add('approved', managers, () => approvedLeaveFrame(ctx, person))
  add('history', managersAbove, () => sickHistoryFrame(ctx, person))
  for (const year of years) add(year, selfOr(PERM.MANAGE_LEAVE), () => balanceFrame(ctx, person, year))
  return views
}

function send(ctx: Context, { readers, frame }: View) {
  for (const { userId } of readers) sendTo(ctx, userId, frame)
}

function sendChanged(ctx: Context, before: Views, after: Views) {
  // Walks the later views only. A view without an earlier one is sent, but one that is gone sends
  // nothing, so whatever can become empty must still be built afterwards.
  for (const [key, view] of after) if (!same(view.frame, before.get(key)?.frame)) send(ctx, view)
}

/** The items that stand in only one of the two lists. */
function differing<Item>(before: readonly Item[], after: readonly Item[]): Item[] {
  // An item that was altered comes out twice, in its old and its new form. From [A, B] to [B, C]
  // the result is [A, C], and both the days left and the days gained are covered later.
  const onlyIn = (these: readonly Item[], others: readonly Item[]) => {
    const known = new Set(others.map((item) => JSON.stringify(item)))
    return these.filter((item) => !known.has(JSON.stringify(item)))
  }
  return [...onlyIn(before, after), ...onlyIn(after, before)]
}

/**
 * The smallest range around all of them, or undefined for an empty list. It starts from
 * `rangeCovering(first, first)`, because a lone item would otherwise be returned itself, with
 * fields such as `startTs` that `sendAbsences` would spread into its frame.
 */
const covering = ([first, ...rest]: DayRange[]) => first && rest.reduce(rangeCovering, rangeCovering(first, first))

/** The member, and those who plan their hours: the two are shown different days. */
function dayReaders(member: Colleague, present: Colleague[]) {
  // A member who may plan hours too counts as the member only, and so isn't sent their own days
  // twice.
  const isSelf = ({ userId }: Colleague) => userId === member.userId
  return {
    self: present.filter(isSelf),
    planners: present.filter((reader) => !isSelf(reader) && holdsAny(reader, PERM.MANAGE_SCHEDULE)),
  }
}

/** Nothing when nobody reads them. */
const daysSeenBy = (ctx: Context, [reader]: Colleague[], person: Person): ScheduleDeviation[] =>
  reader ? [...deviationsFor(ctx, reader.userId, person).values()] : []

/** A year that has lost its last row is among the `earlierYears` only. */
function snapshotOf(ctx: Context, member: Colleague, present: Colleague[], earlierYears: string[] = []) {
  const person = personOf(ctx, member)
  // The earlier years are added so that a year whose last row was deleted is built again and its
  // changed balance is sent. With 2023 and 2024 before and only 2024 now, both are built.
  const years = [...new Set([...earlierYears, ...balanceYearsOf(ctx, person)])].sort()
  const { self, planners } = dayReaders(member, present)
  return {
    person,
    years,
    views: personViews(ctx, member, person, present, years),
    ownDays: daysSeenBy(ctx, self, person),
    plannersDays: daysSeenBy(ctx, planners, person),
    absences: absencesOf(ctx, person),
    facts: timeFactsOf(ctx, person),
  }
}

function sendDays(ctx: Context, person: Person, readers: Colleague[], changed: ScheduleDeviation[]) {
  // One range runs from the first changed day to the last, and includes days that were removed.
  // Changes on the 3rd and the 7th send the 3rd to the 7th. The frame is built for the first
  // reader and goes to all, so the readers must be one group of `dayReaders`, never a mix.
  const [range, first] = [covering(changed.map(({ dayKey }) => ({ fromDay: dayKey, toDay: dayKey }))), readers[0]]
  if (range && first) send(ctx, { readers, frame: deviationsFrame(ctx, first.userId, person, range) })
}

function sendAbsences(ctx: Context, person: Person, readers: Colleague[], before: AbsenceSpan[], after: AbsenceSpan[]) {
  // Both the old and the new spans count, so the range also covers days on which someone is no
  // longer away.
  const changed = covering(differing(before, after).filter((span) => isRecent(person, span)))
  if (!changed) return
  const { communityId, userId } = person
  // Unchanged spans within the range are sent along, so the frame tells the whole state of those
  // days. If leave from the 3rd to the 5th moves to the 8th and 9th, the range is the 3rd to the
  // 9th. An absence that was just withdrawn may leave `spans` empty, and that is news too.
  const spans = after.filter((span) => rangesOverlap(span, changed))
  send(ctx, { readers, frame: { type: 'team-absence-update', communityId, userId, ...changed, spans } })
}

/** To colleagues who know of none. */
export function announceAbsences(ctx: Context, who: Who): void {
  const person = personOf(ctx, who)
  const absences = absencesOf(ctx, person)
  // With an empty list as the earlier state, each recent absence counts as new.
  if (absences.length > 0) sendAbsences(ctx, person, presentColleagues(ctx, who), [], absences)
}

function sendNews(
  ctx: Context,
  member: Colleague,
  present: Colleague[],
  before: ReturnType<typeof snapshotOf>,
  isCleaning: boolean,
) {
  const after = snapshotOf(ctx, member, present, before.years)
  sendChanged(ctx, before.views, after.views)

  const { self, planners } = dayReaders(member, present)
  sendDays(ctx, after.person, self, differing(before.ownDays, after.ownDays))
  if (!isCleaning) sendDays(ctx, after.person, planners, differing(before.plannersDays, after.plannersDays))

  sendAbsences(ctx, after.person, present, before.absences, after.absences)
  // The row is read after the change, and nothing is announced for someone who is no longer a
  // member.
  const row = memberOf(ctx, member.communityId, member.userId)
  if (row && !same(before.facts, after.facts)) announceMember(ctx, row)
}

interface Circumstances {
  /** Stands for the service before, where time has passed. */
  earlier?: Context
  /** What was deleted for its age. Leave never is, so planners who were sent the days would know that it was sickness. */
  isCleaning?: boolean
}

/**
 * Holds the id and not the member, since a later slice looks the member up again and skips those
 * who have left by then.
 */
interface Changed {
  userId: string
  before: ReturnType<typeof snapshotOf>
}

/** A change for everyone is told in slices, so that it is confirmed at once and the service stays reachable. */
function sendAllNews(ctx: Context, company: OfCompany, changed: readonly Changed[], isCleaning: boolean) {
  const present = presentColleagues(ctx, company)
  for (const { userId, before } of changed.slice(0, PEOPLE_PER_SLICE)) {
    const member = colleagueOf(ctx, company, userId)
    if (member) sendNews(ctx, member, present, before, isCleaning)
  }
  const rest = changed.slice(PEOPLE_PER_SLICE)
  // The rest waits for a new turn of the clock, and `present` is read afresh there, so people who
  // come or go between slices are taken into account.
  if (rest.length > 0) ctx.clock.after(0, () => sendAllNews(ctx, company, rest, isCleaning))
}

/** Runs `work`, which changes the time of these members. */
export function changePeople(
  ctx: Context,
  company: OfCompany,
  userIds: readonly string[],
  work: () => void,
  { earlier = ctx, isCleaning = false }: Circumstances = {},
): void {
  const present = presentColleagues(ctx, company)
  // With nobody present there is no one to tell, so no snapshots are built, but `work` still runs.
  // Ids that belong to no colleague are dropped.
  const members = present.length > 0 ? userIds.flatMap((userId) => colleagueOf(ctx, company, userId) ?? []) : []
  // Everything about the time before must be built above the call of `work`, as the frames are
  // read from the same tables that it changes. Only this side uses `earlier`; what comes after is
  // read from `ctx`.
  const queues = queueViews(earlier, present)
  const changed = members.map((member) => ({
    userId: member.userId,
    before: snapshotOf(earlier, member, present),
  }))
  work()
  // The queues are compared once for the whole change and not for each member, so a reader gets a
  // changed queue a single time.
  sendChanged(ctx, queues, queueViews(ctx, present))
  sendAllNews(ctx, company, changed, isCleaning)
}

export const changePerson = (ctx: Context, who: Who, work: () => void, circumstances?: Circumstances): void =>
  changePeople(ctx, who, [who.userId], work, circumstances)
