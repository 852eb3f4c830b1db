// Which days are on screen, and the keys that change it.
import { type KeyboardEvent, useId, useMemo, useState } from 'react'
import { dayKey, todayKey } from '../../../../shared/days.ts'
import { deviceTimeZone } from '../../../../shared/time/zones.ts'
import {
  type CalendarView,
  type CalendarViewEntry,
  stepAnchor,
  viewDays,
  viewTitle,
} from '../../../domains/calendar/index.ts'
import { useNowTick } from '../../../ground/state/now-tick.ts'
import { hasCommandModifier } from '../../../ground/ui/controls/index.ts'
import { isTextEntry, letterOf, OPEN_POPOVER_TRIGGER } from '../../../ground/ui/overlay/index.ts'

const TAKES_NO_TEXT = 'input:is([type="checkbox"], [type="radio"], [type="button"])'
const HAS_OWN_KEYS = '[role="menu"], [aria-modal]'

export type Paging = ReturnType<typeof usePaging>

export function usePaging(
  view: CalendarView,
  offered: readonly CalendarViewEntry[],
  pickView: (view: CalendarView) => void,
) {
  const now = useNowTick()
  const [anchor, setAnchor] = useState(todayKey)
  const [todayCalls, setTodayCalls] = useState(0)
  const days = useMemo(() => viewDays(view, anchor), [view, anchor])
  return {
    ...{ view, offered, pickView, now, anchor, setAnchor, days },
    todayKey: dayKey(now),
    /** Key the view by it: what it keeps is placed on this clock, and the device can travel. */
    zone: deviceTimeZone(),
    title: viewTitle(view, anchor, days),
    titleId: useId(),
    /** How often today was asked for: it may be among the days already, and out of sight. */
    todayCalls,
    goToday() {
      setAnchor(todayKey())
      setTodayCalls((count) => count + 1)
    },
    step: (direction: 1 | -1) => setAnchor((held) => stepAnchor(view, held, direction)),
  }
}

function isPageKey(event: KeyboardEvent): boolean {
  const { target } = event
  if (event.defaultPrevented || hasCommandModifier(event) || !(target instanceof Element)) return false
  return !target.closest(HAS_OWN_KEYS) && (!isTextEntry(target) || target.matches(TAKES_NO_TEXT))
}

/** `closePanel` is given while a side panel is open. */
export const pageKeys = (paging: Paging, closePanel?: () => void) => (event: KeyboardEvent) => {
  if (!isPageKey(event)) return
  const actions: Record<string, (() => void) | undefined> = {
    ...Object.fromEntries(paging.offered.map(({ view, key }) => [key, () => paging.pickView(view)])),
    t: paging.goToday,
    j: () => paging.step(1),
    k: () => paging.step(-1),
    escape: event.currentTarget.querySelector(OPEN_POPOVER_TRIGGER) ? undefined : closePanel,
  }
  const action = actions[letterOf(event) || event.key.toLowerCase()]
  if (!action) return
  event.preventDefault()
  action()
}
