// What the form's fields amount to: which controls apply, what is wrong, and the draft.
import { DAY_MS } from '../../../../shared/days.ts'
import type { EventDraft, EventRepeatRule } from '../../../../shared/frames/index.ts'
import { MAX_EVENT_DURATION_SEC, MAX_EVENT_SPAN_DAYS } from '../../../../shared/time/limits.ts'
import {
  allDaySpanError,
  occurrenceRangeLabel,
  weekdayBit,
  weeklyOccurrences,
  zonedOccurrenceRangeLabel,
} from '../../../../shared/time/occurrences.ts'
import { parseZonedDateTimeValue } from '../../../../shared/time/wall-clock.ts'
import { dayKeyInZone, deviceTimeZone, sameZone, zonedDateParts } from '../../../../shared/time/zones.ts'
import { allDayInstants } from '../../../domains/calendar/index.ts'
import { type EventAbilities, type Fields, GONE_CHANNEL, type Opening } from './fields.ts'

/** Which of the form's fields an update's are read from. `ringing` isn't here: it is always sent. */
const SOURCES: { sent: (keyof EventDraft)[]; from: (keyof Fields)[] }[] = [
  { sent: ['title'], from: ['title'] },
  { sent: ['description'], from: ['description'] },
  { sent: ['channelId'], from: ['channelId'] },
  { sent: ['visibility'], from: ['visibility'] },
  {
    sent: ['startsAt', 'endsAt', 'allDay', 'startDay', 'endDay', 'repeat'],
    from: ['start', 'end', 'allDay', 'firstDay', 'lastDay', 'days'],
  },
]

const PREVIEW_COUNT = 3
const PREVIEW_WINDOW_MS = 120 * DAY_MS

interface Span {
  startsAt: number
  endsAt: number
}

export type Reading = ReturnType<typeof readForm>

export type EventChange = Partial<EventDraft>

/** A field that still shows what it opened with keeps its instant: a clock's minute doesn't always lead back to it. */
function instantsOf({ start, end }: Fields, { fields: opened, zone, startsAt, endsAt }: Opening): Partial<Span> {
  return {
    startsAt: start === opened.start ? startsAt : parseZonedDateTimeValue(start, zone),
    endsAt: end === opened.end ? endsAt : parseZonedDateTimeValue(end, zone),
  }
}

/** A sitting on the night of a clock change differs from its rule, so untouched times keep the rule's. */
function ruleOf(
  fields: Fields,
  { rule, zone, fields: opened }: Opening,
  span: Span,
  daysOfWeek: number,
): EventRepeatRule {
  const { hour, minute } = zonedDateParts(span.startsAt, zone)
  const keptStart = fields.start === opened.start ? rule : undefined
  const keptLength = fields.end === opened.end ? keptStart : undefined
  return {
    freq: 'weekly',
    ...rule,
    daysOfWeek,
    startMinute: keptStart?.startMinute ?? hour * 60 + minute,
    durationSec: keptLength?.durationSec ?? Math.round((span.endsAt - span.startsAt) / 1000),
    zone,
  }
}

function timesProblem(span: Span | undefined, dayCapText: string | undefined): string | undefined {
  if (!span) return 'Pick a start and end time.'
  const lengthMs = span.endsAt - span.startsAt
  if (lengthMs <= 0) return 'It has to end after it starts.'
  if (dayCapText && lengthMs > MAX_EVENT_DURATION_SEC * 1000) return dayCapText
  return lengthMs > MAX_EVENT_SPAN_DAYS * DAY_MS
    ? `An event cannot run longer than ${MAX_EVENT_SPAN_DAYS} days.`
    : undefined
}

function problemOf(fields: Fields, span: Span | undefined, isSitting: boolean, allDayEnabled: boolean) {
  const { title, allDay, repeats, days } = fields
  if (!title.trim()) return 'Give it a title.'
  if (fields.channelId === GONE_CHANNEL) return 'The related channel was deleted. Pick another one or “None”.'
  if (allDay) return allDaySpanError(fields.firstDay, fields.lastDay)
  if (repeats && fields.visibility === 'invitees')
    return 'A repeating event can’t be invite-only yet. Let everyone see it, or don’t repeat it.'
  const dayCapped = !allDayEnabled || repeats || isSitting
  const dayCapText =
    repeats && allDayEnabled
      ? 'A repeating event cannot run longer than a day.'
      : 'An event cannot run longer than a day.'
  const daysProblem = repeats && days === 0 ? 'Pick at least one day to repeat on.' : undefined
  return timesProblem(span, dayCapped ? dayCapText : undefined) ?? daysProblem
}

export function readForm(fields: Fields, opening: Opening, { allDayEnabled, repeatEnabled }: EventAbilities) {
  const { startsAt, endsAt } = instantsOf(fields, opening)
  const span = startsAt === undefined || endsAt === undefined ? undefined : { startsAt, endsAt }
  const isSitting = opening.event?.seriesId !== undefined
  const repeats = fields.repeats && !fields.allDay
  const days = fields.days ?? (startsAt === undefined ? 0 : weekdayBit(zonedDateParts(startsAt, opening.zone).weekday))
  // Whoever has chosen that nobody else sees it decides themselves that a series is seen.
  const offersVisibility = !isSitting && (!fields.repeats || fields.visibility === 'invitees')
  return {
    span,
    days,
    /** The device may have travelled since the form opened. */
    isForeign: !sameZone(opening.zone, deviceTimeZone()),
    offersVisibility,
    inviteOnly: offersVisibility && fields.visibility === 'invitees',
    marker: fields.allDay || (span !== undefined && span.endsAt - span.startsAt > MAX_EVENT_DURATION_SEC * 1000),
    canAllDay: allDayEnabled && !isSitting && !repeats,
    hasNoDays: repeats && fields.days === 0,
    rule: repeats && repeatEnabled && span && days ? ruleOf(fields, opening, span, days) : undefined,
    problem: problemOf(fields, span, isSitting, allDayEnabled),
  }
}

function daysOf({ firstDay, lastDay }: Fields, { fields: opened, startsAt, endsAt }: Opening) {
  const untouched = opened.allDay && firstDay === opened.firstDay && lastDay === opened.lastDay
  return {
    ...(untouched ? { startsAt, endsAt } : allDayInstants(firstDay, lastDay)),
    startDay: firstDay,
    endDay: lastDay,
  }
}

/** Undefined while something is wrong. */
export function draftOf(fields: Fields, opening: Opening, abilities: EventAbilities): EventDraft | undefined {
  const { problem, span, offersVisibility, inviteOnly, marker, rule } = readForm(fields, opening, abilities)
  const times = !problem && (fields.allDay ? daysOf(fields, opening) : span)
  if (!times) return undefined
  return {
    title: fields.title.trim(),
    description: fields.description,
    ...times,
    channelId: fields.channelId || null,
    visibility: (offersVisibility ? fields : opening.fields).visibility,
    ringing: fields.ringing && !marker,
    ...(abilities.allDayEnabled && { allDay: fields.allDay }),
    ...(inviteOnly && { inviteeIds: fields.invitees, inviteeBaseline: opening.fields.invitees }),
    ...(rule && { repeat: rule }),
  }
}

/**
 * The draft without what wasn't touched. A colleague may have moved the event or hidden it from others while the form
 * was open, or while the update waits for the connection, and the update must not undo that.
 */
export function changeOf(draft: EventDraft, fields: Fields, { fields: opened }: Opening): EventChange {
  const change: EventChange = { ...draft }
  for (const { sent, from } of SOURCES) {
    if (from.every((name) => fields[name] === opened[name])) for (const name of sent) delete change[name]
  }
  return change
}

/** The first sittings, in words. */
export function previewOf({ rule, span, isForeign }: Reading, { zone }: Opening): string[] {
  if (!rule || !span) return []
  const { daysOfWeek: daysMask, startMinute, intervalWeeks = 1, durationSec } = rule
  const weekly = { daysMask, startMinute, intervalWeeks, zone, firstDayKey: dayKeyInZone(span.startsAt, zone) }
  const until = span.startsAt + PREVIEW_WINDOW_MS * intervalWeeks
  const label = isForeign ? zonedOccurrenceRangeLabel : occurrenceRangeLabel
  return weeklyOccurrences(weekly, span.startsAt, until, PREVIEW_COUNT).map((start) =>
    label(start, start + durationSec * 1000, zone),
  )
}
