// Everything that the parts of a community's calendar page share.
import { useState } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { CommunityRecord, UserRecord } from '../../../../shared/frames/index.ts'
import { type ActiveEventCall, useCalendarData } from '../../../domains/calendar/index.ts'
import { useRoster } from '../../../domains/communities/index.ts'
import { useAskSheet, useSickAcks, useSickReports } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useSameRecord } from '../../../ground/state/latest.ts'
import type { PointAnchor } from '../../../ground/ui/overlay/index.ts'
import { useCalendarFocus } from '../frame/focus.ts'
import { layerOffers, shownLayers } from './layers.ts'
import { useEditing } from './use-editing.ts'
import { useWork } from './use-items.ts'
import { useOutcomes } from './use-outcomes.ts'
import { usePanel } from './use-panel.ts'
import { useViews } from './use-views.ts'

export interface CalendarPageProps {
  community: CommunityRecord
  self: UserRecord
  /**
   * The call of an event that is going on, if any; it is passed on to the event actions.
   */
  activeEventCall?: ActiveEventCall | null
}

/** Where an empty slot or day was pressed. */
export interface QuickSpot {
  day: string
  /**
   * Left out when a whole day was pressed and not a time in it.
   */
  startsAt?: number
  anchor: PointAnchor
}

export type Calendar = ReturnType<typeof useCalendar>

/** The spot lasts for as long as the same days are shown. */
function useQuickSpot(days: readonly string[]) {
  // The list of days is kept beside the spot and compared by identity, not by content. When paging
  // brings another list, the spot counts as closed at once, with no effect to clear it; this needs
  // the list to stay the same object while the same days are shown.
  const [held, setHeld] = useState<{ spot: QuickSpot; days: readonly string[] } | null>(null)
  return {
    spot: held?.days === days ? held.spot : undefined,
    open: (spot: QuickSpot) => setHeld({ spot, days }),
    close: () => setHeld(null),
  }
}

/**
 * Builds the one object that the page's parts share. The order of the hooks follows what they
 * need: the views give the days, the days lead to the data and the quick spot, the panel needs
 * both of these, editing needs the panel and the views, and the places need the panel's target.
 */
export function useCalendar({ community, self, activeEventCall }: CalendarPageProps) {
  const selfId = self.id
  const isCompany = isCompanyCommunity(community.kind)
  const features = useConnectionApi((api) => api.features)
  const roster = useRoster(community.id)
  const views = useViews(isCompany)
  const { paging } = views
  // The last argument is false in the year view and true in the others.
  const data = useCalendarData(community, selfId, paging.days, paging.view !== 'year')
  const focus = useCalendarFocus()
  const quick = useQuickSpot(paging.days)
  // Gets the closing of the quick menu, for when the panel switches.
  const { panel, actions } = usePanel({
    events: { community, selfId, schedulingZone: self.schedulingZone, activeEventCall },
    nameOf: data.nameOf,
    onSwitch: quick.close,
  })
  const editing = useEditing({ community, selfId, roster, views, panel, focus })
  const work = useWork(community, roster, paging, panel.target)

  const sick = useSickReports(community)

  // A feature counts as offered only when it is exactly true, so features that haven't arrived or
  // are not named are off. The same facts decide which layers can be switched and which are drawn.
  const facts = {
    isCompany,
    outOffered: features.teamAbsences === true,
    holidaysOffered: features.holidays === true,
    workEnabled: work.read.enabled,
  }
  // What is drawn for a subject falls back to the person's own id when nobody is edited. The hours
  // count as not set up only when the list of schedules is there and empty: while it is undefined,
  // the comparison with 0 fails and the menu makes no such claim.
  return {
    ...{
      community,
      self,
      isCompany,
      features,
      roster,
      views,
      paging,
      data,
      focus,
      quick,
      panel,
      actions,
      editing,
      work,
    },
    sick,
    sickAcks: useSickAcks(community.id, sick.listed),
    ask: useAskSheet(),
    outcomes: useOutcomes(selfId, data, actions.events),
    patternsOffered: work.read.enabled && features.workPatterns === true,
    /** Whose hours, holidays and places are drawn. */
    subjectId: editing.current?.member.userId ?? selfId,
    shown: useSameRecord(shownLayers(views.layers, facts)),
    offers: layerOffers(facts, editing.current?.member.displayName, data.t.schedules?.length === 0),
  }
}
