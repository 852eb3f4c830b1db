// The pieces that several views draw.
import { type CSSProperties, useMemo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { weekdayShort } from '../../../../shared/days.ts'
import {
  type CalendarSpanItem,
  type Clipped,
  isPendingBar,
  localMidnight,
  type PlacedSpan,
  placeWork,
  type WorkBarItem,
  workItemText,
} from '../../../domains/calendar/index.ts'
import { classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { CutLine } from '../../../ground/ui/identity/index.ts'
import styles from './bars.module.css'
import type { Decorate, EventDecor, ViewProps } from './view-props.ts'
import { dayOfMonth, dotted } from './words.ts'

type PaintKind = CalendarSpanItem['kind'] | WorkBarItem['location']['kind'] | 'hours'

/** The attributes that give an element the colours of its kind, as `--fill` and `--edge`. */
export const paint = (kind: PaintKind, className?: string, decor?: EventDecor, style?: CSSProperties) => ({
  className: classNames(styles.paint, decor && styles.toned, decor?.faded && styles.faded, className),
  style: decor ? { ...style, ...styleVariables({ '--edge': decor.color }) } : style,
  'data-kind': kind,
})

export const decorOf = (item: CalendarSpanItem, decorate?: Decorate) =>
  item.kind === 'event' ? decorate?.(item.event) : undefined

/** For screen readers alone. */
export const Spoken = ({ words }: { words?: string }) => words && <span className="sr">, {words}</span>

const edges = ({ clippedStart, clippedEnd }: Clipped) =>
  classNames(styles.bar, clippedStart && styles.clippedStart, clippedEnd && styles.clippedEnd)

interface SpanBarProps {
  placed: PlacedSpan<CalendarSpanItem>
  label?: string
  decor?: EventDecor
  /** The "waiting" tag is only spoken. */
  compact?: boolean
  onOpen(item: CalendarSpanItem): void
}

/** Goes into a grid with a column for each day. */
export function SpanBar({ placed, label, decor, compact, onOpen }: SpanBarProps) {
  const { item, col, span, lane } = placed
  const pending = isPendingBar(item)
  const place = { gridColumn: `${col + 1} / span ${span}`, gridRow: lane + 1 }
  return (
    <button
      type="button"
      {...paint(item.kind, classNames(edges(placed), pending && styles.pending), decor, place)}
      title={decor?.note ? dotted(item.label, decor.note) : item.label}
      onClick={() => onOpen(item)}
    >
      <CutLine text={label ?? item.label} />
      {pending && <small className={classNames(compact && 'sr')}> waiting</small>}
      <Spoken words={decor?.note} />
    </button>
  )
}

interface WorkStripProps {
  days: readonly string[]
  items: readonly WorkBarItem[]
  who?: string
  onOpen: ViewProps['onOpenWork']
}

export function WorkStrip({ days, items, who, onOpen }: WorkStripProps) {
  const pieces = useMemo(() => placeWork(items, days), [items, days])
  return (
    <div className={styles.strip}>
      {pieces.map((piece) => {
        const { item, day, col, span } = piece
        const text = workItemText(item)
        const className = classNames(edges(piece), styles.work, span === 1 && styles.half)
        return (
          <button
            key={col}
            type="button"
            {...paint(item.location.kind, className, undefined, { gridColumn: `${col} / span ${span}` })}
            title={dotted(who, text)}
            aria-label={who ? `${isolate(who)}: ${text}` : text}
            onClick={() => onOpen?.(item, day)}
          >
            <span aria-hidden>{item.glyph}</span>
            <span className="cut">{item.label}</span>
          </button>
        )
      })}
    </div>
  )
}

interface DayHeadProps extends Pick<ViewProps, 'todayKey' | 'onOpenDay'> {
  day: string
  /** Smaller, and quieter for a day that is past. */
  compact?: boolean
}

export const DayHead = ({ day, todayKey, compact, onOpenDay }: DayHeadProps) => (
  <button
    type="button"
    className={classNames(styles.head, compact && styles.compact, compact && day < todayKey && styles.past)}
    aria-current={day === todayKey ? 'date' : undefined}
    onClick={() => onOpenDay(day)}
  >
    {weekdayShort(localMidnight(day))} <b>{dayOfMonth(day)}</b>
  </button>
)

interface MoreProps {
  count: number
  style?: CSSProperties
  onClick(): void
}

export const MoreButton = ({ count, style, onClick }: MoreProps) => (
  <button type="button" className={classNames('bare', styles.more)} style={style} onClick={onClick}>
    <span className="cut">+{count} more</span>
  </button>
)

export const Dot = () => <i className={styles.dot} />
