/*
 * Renders the one page that the side panel's target names. On each render resolvePage looks the
 * target up in the current calendar data and gives a title and body, or undefined when the thing
 * is gone. In that case nothing is drawn and an effect calls onGone, which moves the panel to the
 * page before or closes it. Pages open one another through open, which passes the current target
 * along as the Back.
 */
import { useEffect } from 'react'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { LazyIsland, type Seam } from '../../../ground/ui/panes/index.ts'
import { CalendarPanelFrame } from '../../../widgets/events/index.ts'
import { ALL_LAYERS } from '../page/layers.ts'
import type { Calendar } from '../page/use-calendar.ts'
import { useBars } from '../page/use-items.ts'
import { resolvePage } from './pages.tsx'
import { type CalendarPanelTarget, panelPageLabel } from './target.ts'

interface CalendarPanelProps {
  calendar: Calendar
  target: CalendarPanelTarget
  width?: number
  seam?: Seam
}

export function CalendarPanel({ calendar, target, width, seam }: CalendarPanelProps) {
  const { panel, paging } = calendar
  const { from, onGone } = panel
  // All layers are passed, so the page of a bar does not count as gone when its layer is switched
  // off.
  const bars = useBars(calendar.data, calendar.editing.current?.cal, calendar.actions.events, ALL_LAYERS)

  function open(next: CalendarPanelTarget) {
    // A member's hours are read for the days on screen.
    if (next.kind === 'memberDay' && !paging.days.includes(next.day)) paging.setAnchor(next.day)
    panel.request(next, target)
  }
  const labelFor = (day: string) => calendarDayLabel(day, paging.todayKey)
  const page = resolvePage(target, { ...calendar, bars, open, labelFor })
  const pageKey = JSON.stringify(target)
  // False while the page resolves, otherwise the page's key. If the page before is missing too,
  // the key changes, the effect runs again and onGone is called for that one as well.
  const goneKey = !page && pageKey
  useEffect(() => void (goneKey && onGone()), [goneKey, onGone])
  if (!page) return null

  // The request carries no Back of its own, so Back goes a single step.
  const back = from ? { label: panelPageLabel(from, paging.todayKey), onBack: () => panel.request(from) } : undefined
  return (
    <CalendarPanelFrame
      {...{ back, width, seam }}
      title={page.title}
      focusKey={target.kind === 'form' ? calendar.actions.formKey : pageKey}
      onClose={panel.close}
    >
      {/* Keyed, so that no draft carries over to another day or member. */}
      <LazyIsland key={pageKey} onFail={onGone}>
        {page.body}
      </LazyIsland>
    </CalendarPanelFrame>
  )
}
