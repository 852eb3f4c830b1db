// The view and the layers, which are stored, and the two detours that lead back to an earlier view.
import { useState } from 'react'
import { CALENDAR_VIEWS, type CalendarLayers, type CalendarView } from '../../../domains/calendar/index.ts'
import { loadCalendarPrefs, saveCalendarPrefs } from '../../../ground/prefs/index.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { usePaging } from '../frame/paging.ts'
import { ALL_LAYERS } from './layers.ts'

/**
 * The list offered outside a company. It lacks the team view, which useViews replaces with the
 * week there.
 */
const SOCIAL_VIEWS = CALENDAR_VIEWS.filter(({ view }) => view !== 'team')
/** These have no day of a member to press. */
const OVERVIEWS: readonly CalendarView[] = ['year', 'schedule', 'team']

export type Views = ReturnType<typeof useViews>

export function useViews(isCompany: boolean) {
  const stored = useOnce(loadCalendarPrefs)
  const [chosen, setChosen] = useState<CalendarView>(stored.view)
  // The stored layers are spread last, so they win, and a layer that the stored value lacks keeps
  // its entry from ALL_LAYERS.
  const [layers, setLayers] = useState<CalendarLayers>({ ...ALL_LAYERS, ...stored.layers })
  const [drillFrom, setDrillFrom] = useState<{ view: CalendarView; anchor: string } | null>(null)
  const [beforeEditing, setBeforeEditing] = useState<CalendarView | null>(null)
  // Only the shown view falls back to the week. The chosen one stays team, and toggleLayer stores
  // it as such.
  const view = chosen === 'team' && !isCompany ? 'week' : chosen

  function showAndStore(next: CalendarView) {
    setChosen(next)
    saveCalendarPrefs({ view: next, layers })
  }

  // A view picked through the paging ends both detours, since neither should later lead away from
  // a deliberate choice.
  const paging = usePaging(view, isCompany ? CALENDAR_VIEWS : SOCIAL_VIEWS, (next) => {
    setDrillFrom(null)
    setBeforeEditing(null)
    showAndStore(next)
  })

  return {
    ...{ paging, layers, drillFrom },
    toggleLayer(name: keyof CalendarLayers) {
      const next = { ...layers, [name]: !layers[name] }
      setLayers(next)
      // During an editing detour chosen is the week, which is not the member's choice. Coming from
      // the year, a layer toggled meanwhile is stored together with year.
      saveCalendarPrefs({ view: beforeEditing ?? chosen, layers: next })
    },
    drillInto(day: string) {
      // Drilling from one day to another keeps the first origin: month, 2 March, then 5 March
      // still leads back to the month.
      if (view !== 'day') setDrillFrom({ view, anchor: paging.anchor })
      paging.setAnchor(day)
      showAndStore('day')
    },
    leaveDrill() {
      if (!drillFrom) return
      setDrillFrom(null)
      // drillInto moved the anchor to the pressed day, so the view alone would return to the wrong
      // period.
      paging.setAnchor(drillFrom.anchor)
      showAndStore(drillFrom.view)
    },
    showForEditing(isFirstMember: boolean) {
      if (!OVERVIEWS.includes(view)) return
      // Only the first member records the way back. For a later one an overview still gives way to
      // the week, but no return is set.
      if (isFirstMember) setBeforeEditing(view)
      // Set without storing, so the detour leaves the stored view alone.
      setChosen('week')
    },
    returnFromEditing() {
      if (!beforeEditing) return
      setBeforeEditing(null)
      // A drill begun while editing would otherwise still offer its way back on top of the
      // overview.
      setDrillFrom(null)
      setChosen(beforeEditing)
    },
    stayAfterEditing: () => setBeforeEditing(null),
  }
}
