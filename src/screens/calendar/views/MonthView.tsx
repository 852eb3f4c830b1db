/*
 * Draws a month as weeks of seven days, with bars laid over the cells of each week. placeWeek
 * packs the bars for a week; the fullest week and the busiest day then set one minimum height for
 * all weeks, and the measured fits tell a cell how much room its events have. Data runs from
 * MonthView through Week to a memoized DayCell. useOpeningWeek sets the scroll position once the
 * rows are laid out, and looks again whenever the days or the heights change.
 */
import { type MouseEvent, memo, type RefObject, useLayoutEffect, useMemo, useRef } from 'react'
import { weekdayLabels } from '../../../../shared/days.ts'
import { clipToDays, fullDayLabel, packSpans, type TimedEventItem } from '../../../domains/calendar/index.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { Dot, decorOf, MoreButton, paint, SpanBar, Spoken, WorkStrip } from './bars.tsx'
import {
  CELL_TOP_PX,
  type CellRoom,
  cellChips,
  EVENT_CHIPS,
  LANE_PX,
  SPAN_LANES,
  useChipFits,
  weekHeight,
} from './chip-fits.ts'
import { NONE, useEventsByDay } from './kept-lists.ts'
import styles from './MonthView.module.css'
import type { GridProps, ScreenPoint } from './view-props.ts'
import { dayOfMonth, eventTooltip, timeOnDay } from './words.ts'

const KEYBOARD_POINT = { x: 8, y: 28 }
const MEASURES = styleVariables({ '--days': 7, '--cell-top': `${CELL_TOP_PX}px`, '--lane': `${LANE_PX}px` })

interface MonthViewProps extends GridProps {
  /** "YYYY-MM" */
  month: string
  onPressDay?(day: string, point: ScreenPoint): void
}

function placeWeek(days: readonly string[], { allDay, work = NONE }: Pick<MonthViewProps, 'allDay' | 'work'>) {
  const packed = packSpans(allDay, days, SPAN_LANES)
  const hasStrip = work.some((mark) => clipToDays(mark, days))
  // The strip of work marks takes one lane more, so two lanes of bars plus a strip make 3. This
  // sum sets the week's height and picks the entry in fits.
  return { ...packed, days, hasStrip, usedLanes: packed.lanes + Number(hasStrip) }
}

/** Lower rows can leave less to scroll, and nobody has scrolled then. */
const isScrolledTo = (element: HTMLElement, top: number) =>
  Math.abs(element.scrollTop - Math.min(top, element.scrollHeight - element.clientHeight)) <= 1

/** Each month opens at this week, or else at its first, and stays there while its rows grow, until someone scrolls. */
function useOpeningWeek(grid: RefObject<HTMLElement | null>, days: readonly string[], heights: string) {
  // Kept in a ref so that storing the position doesn't cause another render.
  const opened = useRef<{ days: readonly string[]; top: number; first?: HTMLElement }>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other heights move the weeks
  useLayoutEffect(() => {
    const month = grid.current?.parentElement
    if (!month) return
    const weeks = [...month.querySelectorAll<HTMLElement>(`.${styles.week}`)]
    // Offsets are measured from the first week, so that one is at 0 whatever stands above the
    // list. A missing week also counts as 0.
    const topOf = (week?: HTMLElement) => (week?.offsetTop ?? 0) - (weeks[0]?.offsetTop ?? 0)
    // The array of days is compared by identity: a new array counts as a new month and is
    // positioned afresh. For the same days, the scroll must match the stored top or the present
    // place of the stored first week. If it matches neither, someone has scrolled and the effect
    // leaves it alone.
    const held = opened.current
    // While rows grow, the browser may keep the first week where it was.
    if (held?.days === days && ![held.top, topOf(held.first)].some((top) => isScrolledTo(month, top))) return
    const shown = weeks.find((week) => week.querySelector('[aria-current]')) ?? weeks[0]
    // The last weeks can't reach the top: then a whole week stands there, not a cut one.
    const furthest = Math.min(topOf(shown), month.scrollHeight - month.clientHeight)
    // Say five weeks of 100 pixels stand in a window of 250, with today in the last. Its top is
    // 400 but the scroll ends at 250, so the third week, at 200, is the one to start from.
    const first = weeks.findLast((week) => topOf(week) <= furthest)
    month.scrollTop = topOf(first)
    // Starting from a whole week can leave the wanted one cut at the bottom. In that example this
    // scrolls on from 200 to 250, and does nothing when the week is in full view already.
    shown?.scrollIntoView({ block: 'nearest' })
    // The top is read back after both scrolls, because the browser may have limited or rounded
    // what was asked for.
    opened.current = { days, top: month.scrollTop, first }
  }, [grid, days, heights])
}

export function MonthView(props: MonthViewProps) {
  const { days, allDay, work } = props
  const grid = useRef<HTMLDivElement>(null)
  const fits = useChipFits(grid)
  const weekdays = useOnce(weekdayLabels)
  const weeks = useMemo(
    () =>
      Array.from({ length: days.length / 7 }, (_, at) => placeWeek(days.slice(7 * at, 7 * at + 7), { allDay, work })),
    [days, allDay, work],
  )
  const byDay = useEventsByDay(props.events)
  // One height for all, so that the busiest week has words too: a low window scrolls.
  const busiest = Math.max(...days.map((day) => byDay.get(day)?.length ?? 0))
  // Events count towards the height only up to EVENT_CHIPS, so a single crowded day can't stretch
  // every week without end.
  const weekMin = weekHeight(Math.max(...weeks.map(({ usedLanes }) => usedLanes)), Math.min(busiest, EVENT_CHIPS))
  // Both values are joined into a string, which the effect compares by content. A new fits array
  // with the same numbers therefore doesn't run it again.
  useOpeningWeek(grid, days, `${weekMin} ${fits}`)

  return (
    <div className={styles.month} style={MEASURES}>
      <div className={styles.weekdays} aria-hidden>
        {weekdays.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div ref={grid} className={styles.weeks} style={styleVariables({ '--week-min': `${weekMin}px` })}>
        {weeks.map((week) => (
          <Week key={week.days[0]} {...props} {...{ week, fits, byDay }} />
        ))}
      </div>
    </div>
  )
}

interface WeekProps extends MonthViewProps {
  week: ReturnType<typeof placeWeek>
  fits?: readonly number[]
  byDay: ReadonlyMap<string, readonly TimedEventItem[]>
}

function Week(props: WeekProps) {
  const { work = NONE, canCreate, pressVerb, decorate, onOpenEvent, onOpenDay, onPressDay } = props
  const { days, placed, hidden, hasStrip, usedLanes } = props.week
  // Until the fits are measured, or when they have no entry for this many lanes, the room counts
  // as unlimited.
  const room = props.fits?.[usedLanes] ?? Number.POSITIVE_INFINITY

  return (
    <div className={styles.week} style={styleVariables({ '--lanes': usedLanes })}>
      {days.map((day, at) => (
        <DayCell
          key={day}
          {...{ day, room, hasStrip, canCreate, pressVerb, decorate, onOpenEvent, onOpenDay, onPressDay }}
          events={props.byDay.get(day) ?? NONE}
          hiddenBars={hidden[at] ?? 0}
          isToday={day === props.todayKey}
          isOutside={!day.startsWith(props.month)}
        />
      ))}
      <div className={styles.over}>
        <div className={styles.bars}>
          {placed
            .filter(({ lane }) => lane < SPAN_LANES)
            .map((bar) => (
              <SpanBar key={bar.item.id} placed={bar} decor={decorOf(bar.item, decorate)} onOpen={props.onOpenItem} />
            ))}
        </div>
        {hasStrip && <WorkStrip days={days} items={work} who={props.workWho} onOpen={props.onOpenWork} />}
      </div>
    </div>
  )
}

type CellActions = 'canCreate' | 'pressVerb' | 'decorate' | 'onOpenEvent' | 'onOpenDay' | 'onPressDay'

interface DayCellProps extends CellRoom, Pick<MonthViewProps, CellActions> {
  day: string
  events: readonly TimedEventItem[]
  isToday: boolean
  isOutside: boolean
}

function pressedPoint({ detail, clientX, clientY, currentTarget }: MouseEvent): ScreenPoint {
  const { left, top } = currentTarget.getBoundingClientRect()
  return detail === 0 ? { x: left + KEYBOARD_POINT.x, y: top + KEYBOARD_POINT.y } : { x: clientX, y: clientY }
}

/**
 * memo pays off because Week passes plain numbers and flags, and the shared NONE for a day without
 * events. A fresh empty array would redraw each empty cell every time.
 */
const DayCell = memo(function DayCell(props: DayCellProps) {
  const { day, events, pressVerb = 'Add on' } = props
  const { chips, more } = cellChips(events.length, props)
  // With less than one line of room there is no place for the "more" button. The date button then
  // carries the count in its label, and a press on it opens the same day.
  const isUnseen = more > 0 && props.room < 1
  const date = fullDayLabel(day)
  const openDay = () => props.onOpenDay(day)

  return (
    <div className={classNames(styles.cell, props.isOutside && styles.outside)} data-day={day}>
      {props.canCreate && (
        <button
          type="button"
          className={classNames('bare', styles.press)}
          aria-label={`${pressVerb} ${date}`}
          onClick={(event) => props.onPressDay?.(day, pressedPoint(event))}
        />
      )}
      <button
        type="button"
        className={classNames(styles.number, isUnseen && styles.unseen)}
        aria-label={isUnseen ? `${date}, ${more} more` : date}
        aria-current={props.isToday ? 'date' : undefined}
        onClick={openDay}
      >
        {dayOfMonth(day)}
      </button>
      {events.slice(0, chips).map((item) => {
        const decor = props.decorate?.(item.event)
        return (
          <button
            key={item.id}
            type="button"
            {...paint('event', styles.chip, decor)}
            title={eventTooltip(item, decor)}
            onClick={() => props.onOpenEvent(item.id)}
          >
            <Dot />
            <time>{timeOnDay(day, item)}</time> <span className="cut">{item.event.title}</span>
            <Spoken words={decor?.label} />
            <Spoken words={decor?.note} />
          </button>
        )
      })}
      {more > 0 && !isUnseen && <MoreButton count={more} onClick={openDay} />}
    </div>
  )
})
