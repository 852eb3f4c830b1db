// Thirty days as a list. Only the days that hold something are in it.
import CalendarDays from 'lucide-react/icons/calendar-days'
import { Fragment, type ReactNode, useMemo } from 'react'
import type { CommunityEvent } from '../../../../shared/frames/index.ts'
import { calendarDayLabel, rangeHolds } from '../../../../shared/time/calendar-days.ts'
import {
  isPartOfDay,
  isPendingBar,
  SCHEDULE_DAYS,
  type TimedEventItem,
  type WorkBarItem,
  workItemsOn,
  workItemText,
} from '../../../domains/calendar/index.ts'
import { EmptyState } from '../../../ground/ui/panes/index.ts'
import { decorOf } from './bars.tsx'
import { ItemRow } from './ItemRow.tsx'
import { NONE, useEventsByDay, useRowLimit } from './kept-lists.ts'
import styles from './ScheduleView.module.css'
import type { ViewProps } from './view-props.ts'
import { daysLabel, dotted, eventRange } from './words.ts'

/**
 * Starting value for the limit on events. It is checked by whole days, so more than this many can
 * be drawn.
 */
const FIRST_EVENTS = 24

interface ScheduleViewProps extends Omit<ViewProps, 'onOpenDay'> {
  eventsLoading: boolean
  /** Draws an event's full card. Without it every event is a row. */
  renderEvent?(event: CommunityEvent): ReactNode
  work?: readonly WorkBarItem[]
  someLayerOff?: boolean
}

/** For each event that gets a full card, the day of that card: a series gets one, at its first sitting. */
function fullCardDays(days: readonly string[], byDay: ReadonlyMap<string, readonly TimedEventItem[]>) {
  // seen holds the series or single events that have their card already, while cards maps an
  // event's own id to the day of that card. An event that runs over two days keeps the first,
  // because its key is known by the second.
  const seen = new Set<string>()
  const cards = new Map<string, string>()
  for (const day of days) {
    for (const { event } of byDay.get(day) ?? NONE) {
      // Sittings of a series share its id as key, while a detached one falls back to its own id
      // and gets a card of its own. With sittings on Monday and Tuesday, only Monday's event
      // enters the map and Tuesday's is drawn as a row.
      const key = (!event.detached && event.seriesId) || event.id
      if (!seen.has(key)) cards.set(event.id, day)
      seen.add(key)
    }
  }
  return cards
}

export function ScheduleView(props: ScheduleViewProps) {
  const { days, todayKey, allDay, work = NONE, decorate, renderEvent } = props
  const byDay = useEventsByDay(props.events)
  const cardDays = useMemo(() => fullCardDays(days, byDay), [days, byDay])
  const limit = useRowLimit(FIRST_EVENTS)
  // A day is listed when it has at least one bar, work mark or event. Days keep the order in which
  // they were passed in.
  const listed = days
    .map((day) => ({
      day,
      bars: allDay.filter((item) => rangeHolds(item, day)),
      marks: workItemsOn(work, day),
      events: byDay.get(day) ?? NONE,
    }))
    .filter(({ bars, marks, events }) => bars.length + marks.length + events.length > 0)
  // This return has to come after the hooks above, since React needs the same hooks to run in each
  // render.
  if (listed.length === 0) return <Nothing {...props} />
  let eventCount = 0
  const drawn = listed.filter(({ events }) => {
    eventCount += events.length
    // Compares the events before this day with the limit, so a day is never split. At a limit of
    // 24, days with 10, 10, 10 and 5 events have 0, 10, 20 and 30 before them: the first three are
    // drawn, 30 events in all. Later days with only bars or marks are left out too, which keeps
    // the list free of gaps.
    return eventCount - events.length < limit
  })

  return (
    <ol className={styles.list}>
      {drawn.map(({ day, bars, marks, events }) => (
        <li key={day} className={styles.day} data-day={day}>
          <h2 aria-current={day === todayKey ? 'date' : undefined}>{calendarDayLabel(day, todayKey)}</h2>
          <div className={styles.items}>
            {bars.map((item) => (
              <ItemRow
                key={item.id}
                kind={item.kind}
                label={item.label}
                note={daysLabel(item, todayKey, isPartOfDay(item) ? 'part of a day' : 'all day')}
                pending={isPendingBar(item)}
                decor={decorOf(item, decorate)}
                onOpen={() => props.onOpenItem(item)}
              />
            ))}
            {marks.map((mark) => (
              <ItemRow
                key={mark.id}
                kind={mark.location.kind}
                glyph={mark.glyph}
                label={workItemText(mark)}
                note={daysLabel(mark, todayKey, mark.part === 'day' ? 'all day' : 'half day')}
                onOpen={() => props.onOpenWork?.(mark, day)}
              />
            ))}
            {events.map((item) => (
              <Fragment key={item.id}>
                {renderEvent && cardDays.get(item.id) === day ? (
                  renderEvent(item.event)
                ) : (
                  <ScheduleEventRow item={item} decorate={decorate} onOpenEvent={props.onOpenEvent} />
                )}
              </Fragment>
            ))}
          </div>
        </li>
      ))}
    </ol>
  )
}

/**
 * The row for an event without a card here: there is no renderEvent, or the card stands on another
 * day or at another sitting of the series.
 */
function ScheduleEventRow(props: Pick<ViewProps, 'decorate' | 'onOpenEvent'> & { item: TimedEventItem }) {
  const { item } = props
  const decor = props.decorate?.(item.event)
  const note = dotted(eventRange(item), decor?.label)
  return (
    <ItemRow kind="event" label={item.event.title} {...{ note, decor }} onOpen={() => props.onOpenEvent(item.id)} />
  )
}

function Nothing({ eventsLoading, someLayerOff }: ScheduleViewProps) {
  // Reached only when no day has anything to list. Bars or marks that are already there are shown
  // while events still load, without this line.
  if (eventsLoading) return <p className="empty field-note">Loading…</p>
  return (
    <EmptyState icon={<CalendarDays />} title={`Nothing in these ${SCHEDULE_DAYS} days`}>
      {someLayerOff
        ? 'Nothing on the layers you have on. Step forward, or turn more on under Layers.'
        : 'Nothing here yet. Step forward to see further ahead.'}
    </EmptyState>
  )
}
