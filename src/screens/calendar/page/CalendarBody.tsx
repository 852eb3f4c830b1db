// Draws the chosen view, and says what a press in it opens.
import { isolate } from '../../../../shared/bidi.ts'
import type { CalendarSpanItem, WorkBarItem } from '../../../domains/calendar/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { pointAnchor } from '../../../ground/ui/overlay/index.ts'
import { EventCard } from '../../../widgets/events/index.ts'
import type { CalendarPanelTarget } from '../panel/target.ts'
import { MonthView } from '../views/MonthView.tsx'
import { ScheduleView } from '../views/ScheduleView.tsx'
import { TeamView } from '../views/TeamView.tsx'
import { TimeGrid } from '../views/TimeGrid.tsx'
import type { ScreenPoint } from '../views/view-props.ts'
import { YearView } from '../views/YearView.tsx'
import type { Calendar } from './use-calendar.ts'
import { useItems } from './use-items.ts'

/**
 * A holiday opens the edited member's day only while someone's hours are being edited: one from
 * '2025-12-25' then opens that member's 25th. Otherwise it opens by its id, like every item that
 * isn't an event.
 */
export function pageOfBar(item: CalendarSpanItem, { editing, subjectId }: Calendar): CalendarPanelTarget {
  if (item.kind === 'event') return { kind: 'event', id: item.event.id }
  if (item.kind === 'holiday' && editing.current) return { kind: 'memberDay', userId: subjectId, day: item.fromDay }
  return { kind: 'item', id: item.id }
}

/**
 * Turns presses in the views into requests to the side panel, the quick box or a change of view.
 * While `editing.current` is set, presses on slots, days and hours go to the edited member's day
 * instead.
 */
function usePresses(calendar: Calendar) {
  const { panel, paging, editing, subjectId, quick, focus } = calendar
  const openMemberDay = (day: string) => panel.request({ kind: 'memberDay', userId: subjectId, day })
  const openOwnHours = useStable((day: string) => panel.request({ kind: 'hours', day }))
  // While editing, the time of the press is dropped, as the panel opens the whole day. Otherwise
  // the quick box opens at the pointer; a `startsAt` of undefined means that a day was pressed and
  // not a time in it.
  const onPressSlot = useStable((day: string, startsAt: number | undefined, { x, y }: ScreenPoint) =>
    editing.current ? openMemberDay(day) : quick.open({ day, startsAt, anchor: pointAnchor(x, y, focus.body.current) }),
  )
  // In the week, month, year and schedule, opening a day changes the view to it. The day and team
  // views open it in the side panel.
  const drills = paging.view !== 'day' && paging.view !== 'team'
  return {
    ...{ openOwnHours, onPressSlot },
    onPressDay: useStable((day: string, point: ScreenPoint) => onPressSlot(day, undefined, point)),
    onOpenItem: useStable((item: CalendarSpanItem) => panel.request(pageOfBar(item, calendar))),
    onOpenEvent: useStable((id: string) => panel.request({ kind: 'event', id })),
    onOpenWork: useStable(({ userId }: WorkBarItem, day: string) => panel.request({ kind: 'work', userId, day })),
    onOpenDay: useStable((day: string) =>
      drills ? calendar.views.drillInto(day) : panel.request({ kind: 'day', day }),
    ),
    onOpenHours: useStable((day: string, scheduleDay: string) =>
      editing.current ? openMemberDay(scheduleDay) : openOwnHours(day),
    ),
  }
}

/**
 * Collects in `shared` what the views have in common, then picks one. The team view has no test of
 * its own: it takes whatever the cases above it let through, so a new view needs its case before
 * the last return.
 */
export function CalendarBody({ calendar }: { calendar: Calendar }) {
  const { paging, data, actions, editing, shown, work } = calendar
  const { view, days, todayKey, anchor } = paging
  const items = useItems(data, editing.current?.cal, actions.events, shown)
  // Taken out of the spread because only the team view gets it, in place of the shared
  // `onOpenHours`: there a press on one's hours opens them even while a member is being edited.
  const { openOwnHours, ...presses } = usePresses(calendar)
  // Undefined while nobody is being edited, and then `pressVerb` is too. In that phrase the name
  // is isolated, so that one written from right to left doesn't reorder the words around it.
  const who = editing.current?.member.displayName
  const shared = {
    ...{ ...items, ...presses, days, todayKey },
    canCreate: calendar.isCompany || actions.canManageEvents,
    pressVerb: who && `Change ${isolate(who)}’s hours on`,
    work: shown.work ? work.itemsOf(calendar.subjectId) : undefined,
    workWho: who,
  }

  if (view === 'day' || view === 'week') return <TimeGrid {...shared} now={paging.now} hoursWho={who} />
  if (view === 'month') return <MonthView {...shared} month={anchor.slice(0, 7)} />
  // An anchor of '2025-03-14' gives the number 2025.
  if (view === 'year') return <YearView {...shared} year={Number(anchor.slice(0, 4))} />
  // Keyed by the anchor, the schedule is built anew when that moves, and nothing it kept for the
  // old days carries over. Its events count as loading only while their layer is on and they
  // haven't come.
  if (view === 'schedule') {
    return (
      <ScheduleView
        key={anchor}
        {...shared}
        eventsLoading={shown.events && !actions.events}
        renderEvent={(event) => <EventCard event={event} {...actions.cardActions(event)} />}
        someLayerOff={calendar.offers.some(({ name }) => !calendar.views.layers[name])}
      />
    )
  }
  return (
    <TeamView
      {...shared}
      selfId={calendar.self.id}
      members={calendar.roster}
      myHours={shown.hours ? data.blocksFor : undefined}
      outState={data.outState}
      onOpenHours={openOwnHours}
      canEdit={editing.canEdit}
      editingId={editing.current?.member.userId}
      onEdit={editing.start}
      workFor={shown.work ? work.itemsOf : undefined}
    />
  )
}
