// Where members work: their marks on days, and their usual weeks. Everyone writes only their own.
import type { WorkLocationWrite, WorkPatternEntry } from '../../../shared/frames/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { type DayRange, rangeHolds, weekdayOfDayKey } from '../../../shared/time/calendar-days.ts'
import { MAX_WORK_LOCATION_RANGE_DAYS } from '../../../shared/time/limits.ts'
import {
  applyWorkLocationToDay,
  EMPTY_WORK_DAY,
  overlayWorkDay,
  sameWorkDay,
} from '../../../shared/time/places/days.ts'
import {
  normalizeWorkPattern,
  patternLocation,
  type RawPattern,
  withoutDeadPatternOffices,
  workPatternDay,
  workPatternRefusal,
} from '../../../shared/time/places/patterns.ts'
import {
  workLimitIssues,
  workPatternChangeIssues,
  workWeekOf,
  workWeeksWithMarks,
} from '../../../shared/time/places/policy.ts'
import {
  marksOfWorkDay,
  withoutDeadOffices,
  workLocationRefusal,
  workLocationSpans,
  workLocationWindow,
} from '../../../shared/time/places/spans.ts'
import type { WorkLocation } from '../../../shared/time/work-location.ts'
import type { Asked } from '../../communities/actors.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { communities, membersOf } from '../../communities/records.ts'
import { id, oneOf, optional, orNull, shaped, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { DAYS, list, number, rangeRefusal, WITH_NONCE } from '../checks.ts'
import { confirmToEveryone, horizonOf, tellEveryone } from '../company.ts'
import { inCompany } from '../guard.ts'
import { daysIn, personOf } from '../person.ts'
import type { Asker, TimeAction } from '../rights.ts'
import { keyOf, type Who, whoOf } from '../tables.ts'
import { liveOfficeIds, markedDays, NO_OFFICE, officesOf, usualWeeks } from './records.ts'

const SWITCHED_OFF = 'Your company has switched off where people work.'

function spansOf(ctx: Context, who: Who, range: DayRange) {
  const days = markedDays.of(ctx, who).filter(({ dayKey }) => rangeHolds(range, dayKey))
  const marks = days.flatMap(({ dayKey, marks }) => marksOfWorkDay(dayKey, marks))
  return workLocationSpans(withoutDeadOffices(marks, liveOfficeIds(ctx, who)))
}

function patternOf(ctx: Context, who: Who): WorkPatternEntry[] {
  const stored = usualWeeks.find(ctx, who, keyOf(who))
  return stored ? withoutDeadPatternOffices(stored.days, liveOfficeIds(ctx, who)) : []
}

const ownDay = (ctx: Context, who: Who, dayKey: string) =>
  markedDays.find(ctx, who, keyOf(who, dayKey))?.marks ?? EMPTY_WORK_DAY

/** A day wider on both sides, since the page goes by its device's today. */
const windowOf = (ctx: Context, asker: Asker) =>
  workLocationWindow(personOf(ctx, asker).today, horizonOf(asker.community), 1)

/** A limit that only warns is the page's matter. */
const blockingLimit = (ctx: Context, { community }: Asker) =>
  ctx.settings.features.workLimits && community.workLimit?.block && !community.workLocationsOff
    ? community.workLimit
    : null

/** While the feature is off, marks can only be cleared. */
function placesRefusal(ctx: Context, asker: Asker, places: readonly WorkLocation[]) {
  if (places.length > 0 && asker.community.workLocationsOff) return SWITCHED_OFF
  const live = liveOfficeIds(ctx, asker)
  return places.some((place) => place.kind === 'office' && place.officeId && !live.has(place.officeId))
    ? NO_OFFICE
    : null
}

/** While the feature is off, nobody else hears of a change. */
const confirm: typeof confirmToEveryone = (ctx, writer, frame, appliedNonce) =>
  writer.community.workLocationsOff
    ? writer.reply(Object.assign({ appliedNonce }, frame))
    : confirmToEveryone(ctx, writer, frame, appliedNonce)

const copyPlace = (place: WorkLocation): WorkLocation =>
  place.kind === 'away' ? { kind: 'away', place: place.place.trim(), zone: place.zone } : patternLocation(place)

const mark: TimeAction<WorkLocationWrite & { nonce: string }> = (ctx, asker, write) => {
  const { fromDay, toDay, part } = write
  const place = write.location && copyPlace(write.location)
  const refusal = workLocationRefusal(write, windowOf(ctx, asker)) ?? placesRefusal(ctx, asker, place ? [place] : [])
  if (refusal) return refusal

  const written = new Map(
    daysIn(write).map((day) => [day, applyWorkLocationToDay(ownDay(ctx, asker, day), part, place)]),
  )
  const pattern = patternOf(ctx, asker)
  const usual = (day: string) => workPatternDay(pattern, weekdayOfDayKey(day))
  const before = (day: string) => overlayWorkDay(usual(day), ownDay(ctx, asker, day))
  const after = (day: string) => overlayWorkDay(usual(day), written.get(day) ?? ownDay(ctx, asker, day))
  const [issue] = workLimitIssues(
    blockingLimit(ctx, asker),
    [...written.keys()],
    before,
    after,
    place ? undefined : usual,
  )
  if (issue) return issue

  for (const [dayKey, marks] of written) {
    if (sameWorkDay(marks, EMPTY_WORK_DAY)) markedDays.delete(ctx, keyOf(asker, dayKey))
    else markedDays.set(ctx, keyOf(asker, dayKey), { ...whoOf(asker), dayKey, marks })
  }
  const spans = spansOf(ctx, asker, write)
  confirm(ctx, asker, { type: 'work-location-update', ...whoOf(asker), fromDay, toDay, spans }, write.nonce)
}

const setPattern: TimeAction<{ days: RawPattern; nonce: string }> = (ctx, asker, { days: entries, nonce }) => {
  const places = entries.map(({ location }) => location)
  const refusal = workPatternRefusal(entries) ?? placesRefusal(ctx, asker, places)
  if (refusal) return refusal

  const days = normalizeWorkPattern(entries)
  const [monday = ''] = workWeekOf(personOf(ctx, asker).today)
  const marked = markedDays.of(ctx, asker).map(({ dayKey }) => dayKey)
  const weeks = workWeeksWithMarks(marked, { ...windowOf(ctx, asker), fromDay: monday })
  const own = (day: string) => ownDay(ctx, asker, day)
  const [issue] = workPatternChangeIssues(blockingLimit(ctx, asker), patternOf(ctx, asker), days, weeks, own)
  if (issue) return issue

  if (days.length > 0) usualWeeks.set(ctx, keyOf(asker), { ...whoOf(asker), days })
  else usualWeeks.delete(ctx, keyOf(asker))
  confirm(ctx, asker, { type: 'work-pattern-update', ...whoOf(asker), days }, nonce)
}

/** To colleagues who know of none. */
export function announcePlaces(ctx: Context, who: Who): void {
  const { communityId } = who
  if (communities(ctx).get(communityId)?.workLocationsOff) return
  const marked = markedDays
    .of(ctx, who)
    .map(({ dayKey }) => dayKey)
    .sort()
  const [fromDay, toDay] = [marked[0], marked.at(-1)]
  if (fromDay && toDay) {
    const spans = spansOf(ctx, who, { fromDay, toDay })
    tellEveryone(ctx, communityId, { type: 'work-location-update', ...whoOf(who), fromDay, toDay, spans })
  }
  const days = patternOf(ctx, who)
  if (days.length > 0) tellEveryone(ctx, communityId, { type: 'work-pattern-update', ...whoOf(who), days })
}

// While the feature is off these two reads go unanswered: a client would keep an empty answer when it comes back on.

const sendMarks: TimeAction<Asked<'work-locations-req'>> = (ctx, asker, { fromDay, toDay }) => {
  const refusal = rangeRefusal({ fromDay, toDay }, MAX_WORK_LOCATION_RANGE_DAYS)
  if (refusal || asker.community.workLocationsOff) return refusal
  const { communityId } = asker
  const members = membersOf(ctx, communityId)
    .map((member) => ({ userId: member.userId, spans: spansOf(ctx, member, { fromDay, toDay }) }))
    .filter(({ spans }) => spans.length > 0)
  asker.reply({ type: 'work-locations', communityId, fromDay, toDay, members, offices: officesOf(ctx, asker) })
}

const sendPatterns: TimeAction<unknown> = (ctx, { community, communityId, reply }) => {
  if (community.workLocationsOff) return
  const members = membersOf(ctx, communityId)
    .map((member) => ({ userId: member.userId, days: patternOf(ctx, member) }))
    .filter(({ days }) => days.length > 0)
  reply({ type: 'work-patterns', communityId, members })
}

const isAway = shaped({ place: text, zone: optional(id) })
const isHomeOrOffice = shaped({ kind: oneOf('home', 'office'), officeId: optional(id) })

/** Also for a usual week, whose rules then refuse a place away in their own words. */
const location = <Place extends WorkLocation>(value: unknown): value is Place =>
  isRecord(value) && (value.kind === 'away' ? isAway(value) : isHomeOrOffice(value))

const part = oneOf('day', 'am', 'pm')
const days = list(shaped<WorkPatternEntry>({ weekday: number, part, location }))

export const workMarks: Domain = {
  features: { workLocations: true, workPatterns: true },
  frames: [
    on('work-locations-req', DAYS, inCompany('member', sendMarks)),
    on('work-patterns-req', IN_COMMUNITY, inCompany('member', sendPatterns)),
    on(
      'work-location-set',
      { ...WITH_NONCE, fromDay: id, toDay: id, part, location: orNull<WorkLocation>(location) },
      inCompany('member', mark),
    ),
    on('work-pattern-set', { ...WITH_NONCE, days }, inCompany('member', setPattern)),
  ],
}
