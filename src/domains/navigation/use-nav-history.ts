// The places behind Back. Open dialogs and popovers take a Back first; the overlay layer sees to that.
import { useEffect, useLayoutEffect } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { useEndWithAccount } from '../../ground/state/private-memory.ts'
import type { Source } from '../../ground/state/source.ts'
import { useOnce } from '../../ground/state/store.ts'
import { installBackInputs, notifyBackChanged, setHistoryNavigator } from '../../ground/ui/overlay/index.ts'
import { clearAllCalendarFocus } from '../calendar/index.ts'
import { clearFriendsPending } from '../friends/index.ts'
import { createNavHistory, type NavEntry } from './history.ts'
import { FRIENDS_PLACE, type NavPlace, placeAlive, placeLabel, placeRef, samePlace, type World } from './places.ts'
import {
  onThreadPositionLeft,
  peekThreadScroll,
  resetThreadScrollMemory,
  resumeThreadScroll,
  threadRestorerOf,
} from './thread-places.ts'

interface NavHistoryOptions {
  place: NavPlace
  /** Back rests while another screen, such as the sign-in, fills the window. */
  atHome: boolean
  world: Source<World>
  inCall: boolean
  go(place: NavPlace): void
}

const history = createNavHistory()

/** Forgets where the last account has been, and what it was about to open. */
export function resetPlaceMemory(): void {
  history.clear()
  resetThreadScrollMemory()
  clearAllCalendarFocus()
  clearFriendsPending()
  notifyBackChanged()
}

function createNavigator(options: { readonly current: NavHistoryOptions }) {
  let current = options.current.place
  /** Where Back is going: that move adds nothing to the history. */
  let arriving: NavPlace | null = null

  const world = () => options.current.world.get()
  const exists = (place: NavPlace) => (place.kind === 'call' ? options.current.inCall : placeAlive(place, world()))
  const isHere = (entry: NavEntry) => samePlace(entry.place, current)
  const restorer = () => threadRestorerOf(placeRef(current) ?? '')
  const usable = (entry: NavEntry) =>
    exists(entry.place) && (!isHere(entry) || (entry.kind === 'position' && restorer() !== undefined))

  return {
    arriveAt(place: NavPlace) {
      if (samePlace(place, current)) return
      if (!(arriving && samePlace(arriving, place))) {
        resumeThreadScroll(null)
        // The thread that was left went in this same draw, and has saved its position.
        const scroll = peekThreadScroll('home', placeRef(current) ?? '')
        if (exists(current)) history.push({ kind: 'visit', place: current, scroll })
      }
      current = place
      arriving = null
      notifyBackChanged()
    },
    recordPosition(ref: string, anchor: string, offset: number) {
      if (ref !== placeRef(current)) return
      history.push({ kind: 'position', place: current, anchor, offset })
      notifyBackChanged()
    },
    back(): boolean {
      const entry = history.pop(usable)
      notifyBackChanged()
      if (!entry) return false
      if (entry.kind === 'position' && isHere(entry)) restorer()?.(entry.anchor, entry.offset)
      else {
        arriving = entry.place
        resumeThreadScroll(entry.kind === 'visit' ? entry.scroll : null)
        options.current.go(arriving)
      }
      return true
    },
    startOver() {
      current = FRIENDS_PLACE
      arriving = null
      resetPlaceMemory()
    },
    peekLabel(): string | null {
      const entry = history.peek(usable)
      if (!entry) return null
      const label = placeLabel(entry.place, world())
      return isHere(entry) ? `where you were ${current.kind === 'dm' ? 'with' : 'in'} ${label}` : label
    },
  }
}

/** Records every change of `place`, and connects the history to the Back button and keys. Mounted once. */
export function useNavHistory(options: NavHistoryOptions): void {
  const { place, world, inCall, atHome } = options
  const latest = useLatest(options)
  const navigator = useOnce(() => createNavigator(latest))

  useLayoutEffect(() => navigator.arriveAt(place), [navigator, place])
  useLayoutEffect(() => {
    if (inCall) return
    history.prune((entry) => entry.place.kind === 'call')
    notifyBackChanged()
  }, [inCall])

  useEndWithAccount(navigator.startOver)
  useEffect(() => (atHome ? setHistoryNavigator(navigator) : undefined), [navigator, atHome])
  useEffect(() => onThreadPositionLeft(navigator.recordPosition), [navigator])
  useEffect(() => installBackInputs(window), [])
  // Names change and places disappear.
  useEffect(() => world.subscribe(notifyBackChanged), [world])
}
