/*
 * Lists all that falls on one day as rows that open their own pages: first the bars, then the
 * places of work, then the events with their times. barsOn picks the bars from the context and
 * adds a public holiday that has no bar. With no rows at all, a note says so, but only once the
 * data for the day has been read.
 */
import { rangeHolds } from '../../../../shared/time/calendar-days.ts'
import {
  allDayInstants,
  holidayItemId,
  holidayItemOf,
  isEventMarker,
  isPendingBar,
  overlaps,
  workItemsOn,
  workItemText,
} from '../../../domains/calendar/index.ts'
import { pageOfBar } from '../page/CalendarBody.tsx'
import { ItemRow } from '../views/ItemRow.tsx'
import { timeOnDay } from '../views/words.ts'
import type { PanelContext } from './page-context.ts'
import styles from './panel.module.css'

function barsOn(day: string, { bars, editing, data }: PanelContext) {
  const covering = bars.filter((bar) => rangeHolds(bar, day))
  // While a member's calendar is edited, their holidays count instead of one's own.
  const holiday = holidayItemOf(holidayItemId(day), (editing.current?.cal ?? data.t).holidayOf)
  // The holiday may already be among the bars under the same id. Adding it again would show it
  // twice and repeat a React key.
  return holiday && !covering.some(({ id }) => id === holiday.id) ? [holiday, ...covering] : covering
}

/** Everything on one day. */
export function DayList({ ctx, day }: { ctx: PanelContext; day: string }) {
  const { shown, work, actions, open } = ctx
  const bars = barsOn(day, ctx)
  const marks = shown.work ? workItemsOn(work.itemsOf(ctx.subjectId), day) : []
  // Events are compared by instants, so the day key is first turned into a range that covers the
  // whole day.
  const wholeDay = allDayInstants(day, day)
  const events = actions.events?.filter((event) => overlaps(event, wholeDay) && !isEventMarker(event)) ?? []
  if (bars.length + marks.length + events.length === 0) {
    // The note needs a list of events and, with the work layer on, reads that cover the day. Until
    // then the page stays blank, because an empty list would not yet prove an empty day.
    const isKnown = actions.events && (!shown.work || work.read.covers(day, day))
    return isKnown && <p className="field-note">Nothing on this day.</p>
  }

  return (
    <div className={styles.list}>
      {bars.map((bar) => (
        <ItemRow
          key={bar.id}
          kind={bar.kind}
          label={bar.label}
          pending={isPendingBar(bar)}
          onOpen={() => open(pageOfBar(bar, ctx))}
        />
      ))}
      {marks.map((mark) => (
        <ItemRow
          key={mark.id}
          kind={mark.location.kind}
          glyph={mark.glyph}
          label={workItemText(mark)}
          onOpen={() => open({ kind: 'work', userId: mark.userId, day })}
        />
      ))}
      {events.map(({ id, title, ...times }) => (
        <ItemRow
          key={id}
          kind="event"
          time={timeOnDay(day, times)}
          label={title}
          onOpen={() => open({ kind: 'event', id })}
        />
      ))}
    </div>
  )
}
