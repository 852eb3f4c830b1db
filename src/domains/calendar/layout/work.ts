// The marks of where someone works, placed in two columns for each day.
import type { WorkLocationSpan } from '../../../../shared/frames/index.ts'
import { rangeHolds } from '../../../../shared/time/calendar-days.ts'
import {
  WORK_LOCATION_GLYPH,
  WORK_LOCATION_PART_LABEL,
  type WorkOffice,
  workLocationLabel,
} from '../../../../shared/time/work-location.ts'
import { type Clipped, clipToDays } from './lanes.ts'

export interface WorkBarItem extends WorkLocationSpan {
  id: string
  userId: string
  label: string
  glyph: string
}

/** `col` counts half days from 1, and `span` half days. */
interface WorkPlacement extends Clipped {
  item: WorkBarItem
  day: string
}

const PART_ORDER = { day: 0, am: 1, pm: 2 }

export const workItemsOf = (
  userId: string,
  spans: readonly WorkLocationSpan[] | undefined,
  offices: readonly WorkOffice[],
): WorkBarItem[] =>
  (spans ?? []).map((span) => ({
    ...span,
    id: `work:${userId}:${span.part}:${span.fromDay}`,
    userId,
    label: workLocationLabel(span.location, offices),
    glyph: WORK_LOCATION_GLYPH[span.location.kind],
  }))

export const workItemsOn = (items: readonly WorkBarItem[], day: string): WorkBarItem[] =>
  items.filter((item) => rangeHolds(item, day)).sort((a, b) => PART_ORDER[a.part] - PART_ORDER[b.part])

export const workItemText = ({ label, part }: WorkBarItem): string =>
  part === 'day' ? label : `${label} · ${WORK_LOCATION_PART_LABEL[part].toLowerCase()}`

export const placeWork = (items: readonly WorkBarItem[], days: readonly string[]): WorkPlacement[] =>
  items.flatMap((item) => {
    const shown = clipToDays(item, days)
    if (!shown) return []
    const piece = (day: string, at: number) => ({ item, day, col: 2 * (shown.col + at) + (item.part === 'pm' ? 2 : 1) })
    const pieces = days.slice(shown.col, shown.col + shown.span).map(piece)
    return item.part === 'day'
      ? pieces.slice(0, 1).map((first) => ({ ...shown, ...first, span: 2 * shown.span }))
      : pieces.map((half) => ({ ...half, span: 1, clippedStart: false, clippedEnd: false }))
  })
