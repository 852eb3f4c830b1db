import type { ReactNode } from 'react'
import type { CalendarSpanItem } from '../../../domains/calendar/index.ts'
import type { Calendar } from '../page/use-calendar.ts'
import type { CalendarPanelTarget } from './target.ts'

export interface PanelContext extends Calendar {
  /** Every bar, whichever layers are on. */
  bars: readonly CalendarSpanItem[]
  /** Opens another page, from which Back returns to this one. */
  open(target: CalendarPanelTarget): void
  labelFor(day: string): string
}

export interface PanelPage {
  title: string
  body: ReactNode
}
