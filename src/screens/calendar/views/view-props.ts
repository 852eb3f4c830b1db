import type { CommunityEvent } from '../../../../shared/frames/index.ts'
import type { CalendarSpanItem, TimedEventItem, WorkBarItem } from '../../../domains/calendar/index.ts'

/** How a calendar of several communities tells their events apart. */
export interface EventDecor {
  label: string
  color: string
  faded: boolean
  note?: string
}

export type Decorate = (event: CommunityEvent) => EventDecor | undefined

export interface ScreenPoint {
  x: number
  y: number
}

/** Days and rows are memoised, so the functions should keep their identity. */
export interface ViewProps {
  days: readonly string[]
  todayKey: string
  allDay: readonly CalendarSpanItem[]
  events: readonly TimedEventItem[]
  decorate?: Decorate
  onOpenItem(item: CalendarSpanItem): void
  onOpenEvent(eventId: string): void
  onOpenDay(day: string): void
  onOpenWork?(item: WorkBarItem, day: string): void
}

/** Of the views that show one person's days, and in which an empty place can be pressed. */
export interface GridProps extends ViewProps {
  canCreate?: boolean
  pressVerb?: string
  work?: readonly WorkBarItem[]
  /** Absent for one's own. */
  workWho?: string
}
