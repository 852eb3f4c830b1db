// The day and the week view.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { minutesToHhmm } from '../../../../shared/time/minutes.ts'
import { type HoursBand, packSpans, wallMinutes } from '../../../domains/calendar/index.ts'
import { styleVariables } from '../../../ground/ui/controls/index.ts'
import { DayHead, decorOf, MoreButton, SpanBar, WorkStrip } from './bars.tsx'
import { type ColumnActions, DayColumn, HOUR_PX, pixelsOf } from './DayColumn.tsx'
import { NONE, useEventsByDay, useKeptLists } from './kept-lists.ts'
import styles from './TimeGrid.module.css'
import type { GridProps } from './view-props.ts'

const ALL_DAY_LANES = 3
const DEFAULT_SCROLL_MIN = 420
const HOUR_LABEL_RISE = 7
const LABEL_ROOM = HOUR_LABEL_RISE + 5
const LABELLED_MINUTES = Array.from({ length: 23 }, (_, at) => (at + 1) * 60)

interface TimeGridProps extends GridProps, ColumnActions {
  now: number
  hoursFor?(day: string): readonly HoursBand[]
  /** The grid scrolls to the start of the working day once, when this is first true. */
  hoursReady: boolean
}

function useOpeningScroll(bands: Iterable<readonly HoursBand[]>, isReady: boolean) {
  const scroller = useRef<HTMLDivElement>(null)
  const isDone = useRef(false)
  useLayoutEffect(() => {
    if (!isReady || isDone.current || !scroller.current) return
    isDone.current = true
    const tops = [...bands].flat().map(({ top }) => top)
    const minute = tops.length > 0 ? Math.min(...tops) - 60 : DEFAULT_SCROLL_MIN
    scroller.current.scrollTop = Math.max(0, pixelsOf(minute) - LABEL_ROOM)
  })
  return scroller
}

/** Gives the grid the height of its rows on top, below which whatever sticks has to stay. */
function useTopHeight() {
  const top = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = top.current
    if (!element) return
    const tell = () => element.parentElement?.style.setProperty('--top-h', `${element.offsetHeight}px`)
    const observer = new ResizeObserver(tell)
    tell()
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return top
}

export function TimeGrid(props: TimeGridProps) {
  const { days, todayKey, work, hoursFor, onOpenDay } = props
  const { canCreate, pressVerb, hoursWho, decorate, onOpenEvent, onOpenHours, onPressSlot } = props
  const events = useEventsByDay(props.events)
  const bands = useKeptLists(useMemo(() => new Map(days.map((day) => [day, hoursFor?.(day) ?? []])), [days, hoursFor]))
  const scroller = useOpeningScroll(bands.values(), props.hoursReady)
  const top = useTopHeight()

  return (
    <div ref={scroller} className={styles.scroll}>
      <div className={styles.grid} style={styleVariables({ '--days': days.length, '--hour': `${HOUR_PX}px` })}>
        <div ref={top} className={styles.top}>
          <span />
          <div className={styles.row}>
            {days.map((day) => (
              <DayHead key={day} {...{ day, todayKey, onOpenDay }} />
            ))}
          </div>
          <span className={styles.corner}>all day</span>
          <AllDayRow {...props} />
          {work && <span className={styles.corner}>where</span>}
          {work && <WorkStrip days={days} items={work} who={props.workWho} onOpen={props.onOpenWork} />}
        </div>
        <div className={styles.body}>
          <div className={styles.hours} aria-hidden>
            {LABELLED_MINUTES.map((minute) => (
              <span key={minute} style={{ top: pixelsOf(minute) - HOUR_LABEL_RISE }}>
                {minutesToHhmm(minute)}
              </span>
            ))}
          </div>
          {days.map((day) => (
            <DayColumn
              key={day}
              {...{ day, canCreate, pressVerb, hoursWho, decorate, onOpenEvent, onOpenHours, onPressSlot }}
              events={events.get(day) ?? NONE}
              bands={bands.get(day) ?? NONE}
              nowMinute={day === todayKey ? wallMinutes(props.now) : undefined}
            />
          ))}
        </div>
      </div>
    </div>
  )
}

function AllDayRow({ allDay, days, decorate, onOpenItem, onOpenDay }: TimeGridProps) {
  const { placed, hidden } = useMemo(() => packSpans(allDay, days, ALL_DAY_LANES), [allDay, days])
  return (
    <div className={styles.row}>
      {placed
        .filter(({ lane }) => lane < ALL_DAY_LANES)
        .map((bar) => (
          <SpanBar key={bar.item.id} placed={bar} decor={decorOf(bar.item, decorate)} onOpen={onOpenItem} />
        ))}
      {days.map((day, at) => {
        const count = hidden[at] ?? 0
        const style = { gridColumn: at + 1, gridRow: ALL_DAY_LANES + 1 }
        return count > 0 && <MoreButton key={day} {...{ count, style }} onClick={() => onOpenDay(day)} />
      })}
    </div>
  )
}
