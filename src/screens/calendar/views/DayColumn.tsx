/*
 * Draws one day of a time grid: a press area for adding something, bands of working hours, the
 * line for now and the timed events. Minutes of the day are the common unit; pixelsOf turns them
 * into offsets, and pressedSlot goes the other way, from a click to a half hour. layoutTimed
 * places the events and EventBlock makes a button of each placement. The column holds no state of
 * its own and reports presses through the callbacks in its props.
 */
import { type MouseEvent, memo, useMemo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { weekdayShort } from '../../../../shared/days.ts'
import { formatBlockRange } from '../../../../shared/time/minutes.ts'
import {
  fullDayLabel,
  GRID_MINUTES,
  type HoursBand,
  layoutTimed,
  localMidnight,
  type TimedEventItem,
  type TimedPlacement,
} from '../../../domains/calendar/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { paint, Spoken } from './bars.tsx'
import styles from './TimeGrid.module.css'
import type { EventDecor, GridProps, ScreenPoint } from './view-props.ts'
import { dayOfMonth, dotted, eventRange, eventTooltip } from './words.ts'

export const HOUR_PX = 44
/**
 * Compared with the height after the 2 pixel gap is taken off: a 45-minute event is 33 − 2 = 31
 * pixels and gets the short style, an hour is 42 and doesn't.
 */
const TWO_LINE_BLOCK_PX = 35
const SLOT_MINUTES = 30
const KEYBOARD_MINUTE = 540
const KEYBOARD_INSET_PX = 8

export const pixelsOf = (minutes: number): number => (minutes * HOUR_PX) / 60

export interface ColumnActions {
  /** Whose working hours are drawn; absent for one's own. */
  hoursWho?: string
  onOpenHours?(day: string, scheduleDay: string): void
  onPressSlot?(day: string, startsAt: number, point: ScreenPoint): void
}

interface DayColumnProps
  extends ColumnActions,
    Pick<GridProps, 'canCreate' | 'pressVerb' | 'decorate' | 'onOpenEvent'> {
  day: string
  events: readonly TimedEventItem[]
  bands: readonly HoursBand[]
  /** Only for today. */
  nowMinute?: number
}

/** The half hour under the pointer; from the keyboard, 09:00. */
function pressedSlot({ detail, clientX, clientY, currentTarget }: MouseEvent) {
  const { left, top } = currentTarget.getBoundingClientRect()
  // A click made with the keyboard has detail 0 and no useful pointer position, so the point is
  // worked out from the button's own corner.
  if (detail === 0)
    return { minute: KEYBOARD_MINUTE, point: { x: left + KEYBOARD_INSET_PX, y: top + pixelsOf(KEYBOARD_MINUTE) } }
  // A slot is 22 pixels high. A click 450 pixels down falls in slot 20, which is minute 600, or
  // 10:00.
  const minute = Math.floor((clientY - top) / pixelsOf(SLOT_MINUTES)) * SLOT_MINUTES
  // The clamp keeps a click on the very bottom edge in the last half hour instead of at the next
  // midnight.
  return { minute: Math.min(Math.max(minute, 0), GRID_MINUTES - SLOT_MINUTES), point: { x: clientX, y: clientY } }
}

export const DayColumn = memo(function DayColumn(props: DayColumnProps) {
  const { day, events, bands, nowMinute, pressVerb = 'Add on' } = props
  const blocks = useMemo(() => layoutTimed(events, [day]), [events, day])
  const press = (event: MouseEvent) => {
    const { minute, point } = pressedSlot(event)
    // setHours carries minutes above 59 over into hours, so 570 becomes 09:30 on the local clock.
    // Adding milliseconds to midnight would be an hour off on days when the clocks change.
    props.onPressSlot?.(day, new Date(localMidnight(day)).setHours(0, minute), point)
  }

  return (
    <div className={classNames(styles.day, nowMinute !== undefined && styles.today)} data-day={day}>
      {props.canCreate && (
        <button
          type="button"
          className={classNames('bare', styles.press)}
          aria-label={`${pressVerb} ${weekdayShort(localMidnight(day))} ${dayOfMonth(day)}`}
          onClick={press}
        />
      )}
      {bands.map((band, at) => (
        <div
          key={`${band.scheduleDay}:${band.startMinute}`}
          className={styles.band}
          style={{ top: pixelsOf(band.top), height: pixelsOf(band.height) }}
        >
          {at === 0 && <HoursTag band={band} {...props} />}
        </div>
      ))}
      {nowMinute !== undefined && <i className={styles.now} style={{ top: pixelsOf(nowMinute) }} />}
      {blocks.map((block) => (
        <EventBlock
          key={block.item.id}
          block={block}
          decor={props.decorate?.(block.item.event)}
          onOpen={props.onOpenEvent}
        />
      ))}
    </div>
  )
})

function HoursTag({ band, day, hoursWho, onOpenHours }: DayColumnProps & { band: HoursBand }) {
  // The range comes from the band as drawn in this column. The press also passes on scheduleDay,
  // since a band can stem from a shift that belongs to another date.
  const range = formatBlockRange({ startMinute: band.top, minutes: band.height })
  const whose = hoursWho ? `${isolate(hoursWho)}’s` : 'your'
  return (
    <button
      type="button"
      className={classNames('bare', styles.tag)}
      aria-label={`${range}, ${whose} working hours on ${fullDayLabel(day)}`}
      onClick={() => onOpenHours?.(day, band.scheduleDay)}
    >
      {range}
    </button>
  )
}

interface EventBlockProps {
  block: TimedPlacement
  decor?: EventDecor
  onOpen(eventId: string): void
}

function EventBlock({ block, decor, onOpen }: EventBlockProps) {
  const { item, col, cols } = block
  const height = pixelsOf(block.height) - 2
  // Events that overlap share the width: column 1 of 2 starts at 50% plus 2 pixels and is 50%
  // minus 6 pixels wide, which leaves a gap between neighbours.
  const place = {
    top: pixelsOf(block.top),
    height,
    left: `calc(${(100 * col) / cols}% + 2px)`,
    width: `calc(${100 / cols}% - 6px)`,
  }
  const className = classNames(
    styles.event,
    height < TWO_LINE_BLOCK_PX && styles.short,
    block.continuesBefore && styles.before,
    block.continuesAfter && styles.after,
  )
  const range = eventRange(item).replace(' –', '\u00a0–') // a narrow block breaks after the dash
  return (
    <button
      type="button"
      {...paint('event', className, decor, place)}
      title={eventTooltip(item, decor)}
      onClick={() => onOpen(item.id)}
    >
      <b dir="auto">{item.event.title}</b> <span>{dotted(range, decor?.label)}</span>
      <Spoken words={decor?.note} />
    </button>
  )
}
