import { classNames } from '../../../ground/ui/controls/index.ts'
import { Dot, paint, Spoken } from './bars.tsx'
import styles from './ScheduleView.module.css'
import type { EventDecor } from './view-props.ts'

interface ItemRowProps {
  kind: Parameters<typeof paint>[0]
  /** Stands in the dot's place. */
  glyph?: string
  /** Stands before the label. */
  time?: string
  label: string
  note?: string
  pending?: boolean
  decor?: EventDecor
  onOpen(): void
}

/** A bar, a work mark or an event as a row of a list. */
export const ItemRow = ({ kind, glyph, time, label, note, pending, decor, onOpen }: ItemRowProps) => (
  <button type="button" {...paint(kind, classNames(styles.row, pending && styles.pending), decor)} onClick={onOpen}>
    <span className={styles.lead} aria-hidden>
      {glyph ?? <Dot />}
    </span>
    {time && <time>{time} </time>}
    <span className="cut" title={label}>
      {label}
    </span>
    {note && <small className="cut"> {note}</small>}
    <Spoken words={pending ? 'waiting' : decor?.note} />
  </button>
)
