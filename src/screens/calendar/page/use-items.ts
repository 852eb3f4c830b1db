// What the views draw: the viewer's calendar, or with a member's hours, holidays and places while theirs is edited.
import { useCallback, useMemo } from 'react'
import type { CommunityEvent, CommunityRecord, WorkLocationSpan } from '../../../../shared/frames/index.ts'
import { workWeekOf } from '../../../../shared/time/places/policy.ts'
import {
  allDayItems,
  type CalendarData,
  type CalendarLayers,
  eventItems,
  eventMarkerItems,
  hoursBands,
  type WorkBarItem,
  workItemsOf,
} from '../../../domains/calendar/index.ts'
import type { Roster } from '../../../domains/communities/index.ts'
import { type MemberCalendar, useWorkLocationRead } from '../../../domains/time/index.ts'
import type { Paging } from '../frame/paging.ts'
import type { CalendarPanelTarget } from '../panel/target.ts'
import { NONE } from '../views/kept-lists.ts'

type Events = readonly CommunityEvent[] | undefined

/**
 * Joins the all-day entries and the event markers in one list, rebuilt only when one of its
 * sources or the layers change.
 */
export function useBars(
  data: CalendarData,
  edited: MemberCalendar | undefined,
  events: Events,
  layers: CalendarLayers,
) {
  const { out, pending, nameOf } = data
  const { typeName } = data.t
  // Only the holidays come from the edited member; who is out and what is pending stay those of
  // the viewer's data.
  const { holidays } = edited ?? data
  // One's own time off is left out beside someone else's calendar, where it would look like
  // theirs.
  const mine = edited ? undefined : data.t.mine
  return useMemo(
    () => [
      ...allDayItems({ holidays, mine, typeName, out, pending, nameOf }, layers),
      ...eventMarkerItems(events, layers),
    ],
    [holidays, mine, typeName, out, pending, nameOf, events, layers],
  )
}

export function useItems(
  data: CalendarData,
  edited: MemberCalendar | undefined,
  events: Events,
  shown: CalendarLayers,
) {
  // Both functions come from the same source, so hours are never computed from one person's blocks
  // in another's zone.
  const { blocksFor, zoneFor } = edited ?? data
  const { scheduleFrom, pricingReady } = data.t
  const hoursFor = useCallback((day: string) => hoursBands(day, blocksFor, zoneFor), [blocksFor, zoneFor])
  // The hours are undefined when their layer is off. They count as ready for an edited member once
  // loading is over, also if it failed; for oneself, when the community is no company, when no
  // schedule start is set, or when the pricing is ready.
  return {
    allDay: useBars(data, edited, events, shown),
    events: useMemo(() => eventItems(events, shown), [events, shown]),
    hoursFor: shown.hours ? hoursFor : undefined,
    hoursReady: edited ? edited.state !== 'loading' : !data.isCompany || scheduleFrom === null || pricingReady,
  }
}

/** The shown days, and the week of a page about where someone works. The year view draws no places. */
function wantedWorkDays({ view, days, todayKey }: Paging, page: CalendarPanelTarget | null) {
  // A page about places names its own day, and the one about the usual week uses today. Any other
  // page gives a value that is false and adds no week.
  const pageDay = page?.kind === 'work' ? page.day : page?.kind === 'workPattern' && todayKey
  // Sorting the day keys puts the earliest first and the latest last. The result is one range, so
  // days between the shown ones and the page's week are read as well. In the year view without
  // such a page the list is empty, and both ends are undefined.
  const wanted = [...(view === 'year' ? [] : days), ...(pageDay ? workWeekOf(pageDay) : [])].sort()
  return { from: wanted[0], to: wanted.at(-1) }
}

/**
 * Reads where people work over the wanted days and turns each person's spans into bars when a row
 * asks for them.
 */
export function useWork(
  community: CommunityRecord,
  roster: Roster | undefined,
  paging: Paging,
  page: CalendarPanelTarget | null,
) {
  const read = useWorkLocationRead(community, wantedWorkDays(paging, page), roster)
  const { offices } = read
  // Kept by each person's list, so that one changed mark redraws one row.
  const kept = useMemo(() => ({ offices, items: new WeakMap<readonly WorkLocationSpan[], WorkBarItem[]>() }), [offices])

  // Gives back the same array for as long as a person's spans are the same object, so a row can
  // tell that nothing changed. The shared empty list does the same for those with no spans. New
  // offices start a new cache, as the bars are built from them.
  function itemsOf(userId: string): readonly WorkBarItem[] {
    const spans = read.drawn[userId]
    if (!spans?.length) return NONE
    // The cache is keyed weakly by the list of spans: when a list is replaced, its bars can be
    // freed along with it, and nothing has to be removed by hand.
    const items = kept.items.get(spans) ?? workItemsOf(userId, spans, kept.offices)
    kept.items.set(spans, items)
    return items
  }
  return { read, itemsOf }
}
