// What a calendar shows: all-day bars and timed events.
import { isolate } from '../../../../shared/bidi.ts'
import { dayKey, timeLabel } from '../../../../shared/days.ts'
import type { AbsenceSpan, CommunityEvent, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { type DayRange, rangeHolds } from '../../../../shared/time/calendar-days.ts'
import { isEventMarker } from '../../../../shared/time/events.ts'
import { formatLeaveSpan } from '../../../../shared/time/leave/pricing.ts'
import { dateTimeLabel, daySpanKeys } from '../../../../shared/time/local-days.ts'
import { parseRequestState } from '../../../../shared/time/requests.ts'
import { eventDayRange } from '../event-days.ts'

export type CalendarLayers = Readonly<Record<'hours' | 'timeOff' | 'events' | 'out' | 'holidays' | 'work', boolean>>

interface Bar extends DayRange {
  id: string
  label: string
}

interface Absence extends AbsenceSpan {
  id: string
  userId: string
}

export type CalendarSpanItem = Bar &
  (
    | { kind: 'holiday' }
    | { kind: 'leave'; request: LeaveRequestRecord; pending: boolean }
    | ({ kind: 'out' } & Absence)
    | { kind: 'ask'; request: LeaveRequestRecord }
    | { kind: 'event'; event: CommunityEvent }
  )

export type SpanItemOf<Kind extends CalendarSpanItem['kind']> = Extract<CalendarSpanItem, { kind: Kind }>

export interface TimedEventItem {
  id: string
  startsAt: number
  endsAt: number
  event: CommunityEvent
}

interface AllDaySource {
  holidays: readonly Bar[]
  mine?: readonly LeaveRequestRecord[]
  typeName(typeId: string): string
  out: readonly Absence[]
  /** The requests that wait for the viewer's decision. */
  pending: readonly LeaveRequestRecord[]
  nameOf(userId: string): string
}

const HOLIDAY_PREFIX = 'holiday:'

export const holidayItemId = (day: string): string => HOLIDAY_PREFIX + day

export function holidayItemOf(
  id: string,
  holidayOf: (day: string) => string | null | undefined,
): SpanItemOf<'holiday'> | undefined {
  const day = id.slice(HOLIDAY_PREFIX.length)
  const label = id.startsWith(HOLIDAY_PREFIX) && holidayOf(day)
  return label ? { id, kind: 'holiday', fromDay: day, toDay: day, label } : undefined
}

const clockOn = (day: string, ts: number) => (dayKey(ts) === day ? timeLabel(ts) : dateTimeLabel(ts))

/** Never the reason. The days are the colleague's, so a time that falls on another day here comes with its date. */
export function outPhrase({ fromDay, startTs, endTs }: AbsenceSpan): string {
  if (startTs === undefined) return 'away'
  const start = clockOn(fromDay, startTs)
  return endTs === undefined ? `away from ${start}` : `away ${start}–${clockOn(dayKey(startTs), endTs)}`
}

/** Whether the bar stands for a part of its day alone. */
export function isPartOfDay(item: CalendarSpanItem): boolean {
  if (item.kind === 'leave' || item.kind === 'ask') return item.request.span !== undefined
  return item.kind === 'out' && item.startTs !== undefined
}

/** What the panel says first about a colleague's day. */
export const colleagueWorkFirstLines = (out: readonly Absence[], userId: string, day: string): string[] =>
  out
    .filter((span) => span.userId === userId && rangeHolds(span, day))
    .map((span) => (span.startTs === undefined ? 'Away this day.' : `Partly ${outPhrase(span)}.`))

const barOf = (kind: string, request: LeaveRequestRecord) => ({
  id: `${kind}:${request.id}`,
  fromDay: request.fromDay,
  toDay: request.toDay,
  request,
})

const leaveLabel = ({ typeId, span }: LeaveRequestRecord, { typeName }: AllDaySource, beforeSpan: string) =>
  isolate(typeName(typeId)) + (span ? beforeSpan + formatLeaveSpan(span) : '')

const leaveBars = (source: AllDaySource) =>
  (source.mine ?? []).flatMap((request): CalendarSpanItem[] => {
    const state = parseRequestState(request.state)
    if (state !== 'approved' && state !== 'pending') return []
    const label = leaveLabel(request, source, ' · ')
    return [{ ...barOf('leave', request), kind: 'leave', pending: state === 'pending', label }]
  })

function colleagueBars(source: AllDaySource): CalendarSpanItem[] {
  const about = (userId: string, words: string) => `${isolate(source.nameOf(userId))} · ${words}`
  return [
    ...source.out.map((span) => ({ ...span, kind: 'out' as const, label: about(span.userId, outPhrase(span)) })),
    ...source.pending.map((request) => ({
      ...barOf('ask', request),
      kind: 'ask' as const,
      label: about(request.userId, `${leaveLabel(request, source, ' ')}?`),
    })),
  ]
}

export const allDayItems = (source: AllDaySource, layers: CalendarLayers): CalendarSpanItem[] => [
  ...(layers.holidays ? source.holidays.map((bar) => ({ ...bar, kind: 'holiday' as const })) : []),
  ...(layers.timeOff ? leaveBars(source) : []),
  ...(layers.out ? colleagueBars(source) : []),
]

export const isPendingBar = (item: CalendarSpanItem): boolean =>
  item.kind === 'ask' || (item.kind === 'leave' && item.pending)

type Events = readonly CommunityEvent[] | undefined

export const eventMarkerItems = (events: Events, layers: CalendarLayers): SpanItemOf<'event'>[] =>
  (layers.events && events ? events : [])
    .filter(isEventMarker)
    .map((event) => ({ id: `event:${event.id}`, kind: 'event', ...eventDayRange(event), label: event.title, event }))

export const eventItems = (events: Events, layers: CalendarLayers, withMarkers = false): TimedEventItem[] =>
  (layers.events && events ? events : [])
    .filter((event) => withMarkers || !isEventMarker(event))
    .map((event) => ({ id: event.id, startsAt: event.startsAt, endsAt: event.endsAt, event }))

/** Under every day that an event touches, by start. */
export function eventsByDay(items: readonly TimedEventItem[]): Map<string, TimedEventItem[]> {
  const byDay = new Map<string, TimedEventItem[]>()
  for (const item of items.toSorted((a, b) => a.startsAt - b.startsAt)) {
    for (const day of daySpanKeys(item.startsAt, item.endsAt)) {
      if (!byDay.get(day)?.push(item)) byDay.set(day, [item])
    }
  }
  return byDay
}
