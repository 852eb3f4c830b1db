// One calendar over every community. It creates nothing: its events can be answered and joined.
import CalendarDays from 'lucide-react/icons/calendar-days'
import { useRef, useState } from 'react'
import type { UserRecord } from '../../../../shared/frames/index.ts'
import {
  type ActiveEventCall,
  CALENDAR_VIEWS,
  type CalendarSpanItem,
  type CalendarView,
} from '../../../domains/calendar/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { RadioButtons } from '../../../ground/ui/controls/index.ts'
import { EmptyState, usePaneSize } from '../../../ground/ui/panes/index.ts'
import { useMiniViewAnchor } from '../../../widgets/calls/index.ts'
import frameStyles from '../frame/Frame.module.css'
import { useCalendarFocus, useFocusKeeping } from '../frame/focus.ts'
import { Header } from '../frame/Header.tsx'
import { type Paging, pageKeys, usePaging } from '../frame/paging.ts'
import { MonthView } from '../views/MonthView.tsx'
import { ScheduleView } from '../views/ScheduleView.tsx'
import { TimeGrid } from '../views/TimeGrid.tsx'
import styles from './MyCalendar.module.css'
import { MyCalendarStatus } from './MyCalendarStatus.tsx'
import { MyEventPanel, ToneDot } from './MyEventPanel.tsx'
import { type MyEvents, useMyEvents, useMyItems } from './use-my-events.ts'

/**
 * The header and the page's keys both work from this list, so neither can reach the two views left
 * out. `MyView` has no case for them: a view let in here without one would be drawn as a
 * `TimeGrid`.
 */
const MY_VIEWS = CALENDAR_VIEWS.filter(({ view }) => view !== 'year' && view !== 'team')

const FILTERS = [
  { value: 'all', label: 'All events' },
  { value: 'mine', label: 'Mine only' },
] as const

interface MyCalendarPageProps {
  self: UserRecord
  activeEventCall?: ActiveEventCall | null
}

export function MyCalendarPage({ self, activeEventCall }: MyCalendarPageProps) {
  const [view, setView] = useState<CalendarView>('week')
  const [filter, setFilter] = useState('all')
  // Only the id is kept. The event is looked up again in each render, so the panel shows the
  // record as it is now, not as it was when it was opened.
  const [openId, setOpenId] = useState<string | null>(null)
  const paging = usePaging(view, MY_VIEWS, setView)
  const mine = useMyEvents(self.id, filter === 'mine')
  // This looks in the full lists and not in the filtered ones, so a switch to "Mine only" leaves
  // the panel open on an event that the views now hide.
  const open = openId === null ? undefined : mine.find(openId)
  // Closes the panel when its event is gone from the lists, but not while they load, when the
  // event may just not be here yet. Setting state while rendering makes React render again at
  // once; that render finds `openId` null, so this can't loop.
  if (openId !== null && !open && !mine.isLoading) setOpenId(null)

  const focus = useCalendarFocus()
  // The panel counts as open only while its event is found. An event that vanishes therefore gives
  // the focus back just as the close button does.
  useFocusKeeping(focus, open !== undefined, paging)
  useMiniViewAnchor(focus.body)
  const close = useStable(() => setOpenId(null))
  const frame = useRef<HTMLDivElement>(null)
  const { width, seam } = usePaneSize('calPanel', frame, { onCollapse: close, enabled: open !== undefined })

  // Without an open event `pageKeys` gets undefined in place of `close`, and Escape is left to
  // others.
  return (
    <section className={frameStyles.page} aria-label="My calendar" onKeyDown={pageKeys(paging, open && close)}>
      <Header paging={paging} subtitle="My calendar">
        <RadioButtons label="Show" options={FILTERS} value={filter} onPick={setFilter} />
      </Header>
      {mine.tones.length > 0 && (
        <div className={styles.bar}>
          <ul className={styles.legend} aria-label="Communities">
            {mine.tones.map((tone) => (
              <li key={tone.id} title={tone.name}>
                <ToneDot tone={tone} />
                <span className="cut">{tone.name}</span>
              </li>
            ))}
          </ul>
          <MyCalendarStatus {...mine.status} onSettled={focus.toBody} />
        </div>
      )}
      <div ref={frame} className={frameStyles.frame}>
        {/* biome-ignore lint/a11y/useSemanticElements: it only takes the focus, and holds no form's fields */}
        <div ref={focus.body} role="group" aria-labelledby={paging.titleId} className={frameStyles.body} tabIndex={-1}>
          <MyView key={paging.zone} paging={paging} mine={mine} onOpenEvent={setOpenId} />
        </div>
        {open && (
          <MyEventPanel
            key={open.community.id}
            {...{ ...open, self, activeEventCall }}
            width={width ?? undefined}
            seam={seam ?? undefined}
            onClose={close}
          />
        )}
      </div>
    </section>
  )
}

interface MyViewProps {
  paging: Paging
  mine: MyEvents
  onOpenEvent(eventId: string): void
}

function MyView({ paging, mine, onOpenEvent }: MyViewProps) {
  const { view, days, todayKey } = paging
  const { decorate } = mine
  const { allDay, events } = useMyItems(mine)
  // Items of other kinds have no panel here, so a press on them does nothing.
  const onOpenItem = (item: CalendarSpanItem) => void (item.kind === 'event' && onOpenEvent(item.event.id))
  // Moves the anchor as well as the view: with the view alone, the day view would open on the old
  // anchor and not on the pressed day.
  const onOpenDay = useStable((day: string) => {
    paging.setAnchor(day)
    paging.pickView('day')
  })
  const shared = { days, todayKey, allDay, events, decorate, onOpenItem, onOpenEvent, onOpenDay }

  // Stands below the hooks, not above them: React needs the same hooks in each render, whether
  // there are communities or not.
  if (mine.tones.length === 0) {
    return (
      <EmptyState icon={<CalendarDays />} title="No communities yet">
        Events from every community you join show up here.
      </EmptyState>
    )
  }
  // The month is the start of the day's key: an anchor of '2025-03-14' gives '2025-03'.
  if (view === 'month') return <MonthView {...shared} month={paging.anchor.slice(0, 7)} />
  if (view !== 'schedule') return <TimeGrid {...shared} now={paging.now} hoursReady />
  // The schedule is told of loading only while it has nothing to list. With two events and one
  // all-day bar the sum is 3, so they stay on show while the lists are asked for again.
  return <ScheduleView {...shared} eventsLoading={mine.isLoading && events.length + allDay.length === 0} />
}
