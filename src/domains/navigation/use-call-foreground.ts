import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { unreachable } from '../../../shared/unreachable.ts'
import { useLatest, useSameRecord, useStable } from '../../ground/state/latest.ts'
import { CALL_PLACE, type NavPlace, type Place } from './places.ts'
import { rememberThreadScroll } from './thread-places.ts'
import type { SelectionNav } from './use-conversation-selection.ts'
import { useNavHistory } from './use-nav-history.ts'

export type CallForeground = ReturnType<typeof useCallForeground>

/** The functions that navigate. Each first minimises a call that is in front, and stays the same function. */
export type Navigations = Pick<CallForeground, Extract<keyof CallForeground, `nav${string}`>>

/** Whether an open call stands in front of the home screen or behind it. Unless `atHome`, neither is on screen. */
export function useCallForeground(view: 'home' | 'call', nav: SelectionNav, atHome: boolean) {
  const inCall = view === 'call'
  const [callMinimized, setCallMinimized] = useState(false)
  /** Set just before a call opens, to keep that call behind the home screen. */
  const startCallMinimizedRef = useRef(false)

  // Before anything is drawn: one draw in front of the home screen would empty its open forms and lists.
  const [wasInCall, setWasInCall] = useState(inCall)
  if (wasInCall !== inCall) {
    setWasInCall(inCall)
    setCallMinimized(inCall && startCallMinimizedRef.current)
  }
  useLayoutEffect(() => {
    if (inCall) startCallMinimizedRef.current = false
  }, [inCall])
  useEffect(() => {
    if (!inCall) rememberThreadScroll('call', null)
  }, [inCall])

  const stepOutOfCall = useStable(() => {
    if (inCall) setCallMinimized(true)
  })
  const foregroundCall = useStable(() => setCallMinimized(false))
  const showingCall = inCall && !callMinimized
  const { forgetOpenUnread } = nav
  useLayoutEffect(() => {
    if (showingCall) forgetOpenUnread()
  }, [showingCall, forgetOpenUnread])

  function go(place: NavPlace) {
    if (place.kind === 'call') return foregroundCall()
    stepOutOfCall()
    select(place, nav)
  }
  useNavHistory({ place: showingCall ? CALL_PLACE : nav.place, atHome, world: nav.world, inCall, go })

  return useSameRecord({
    callMinimized,
    setCallMinimized,
    inCall,
    showingCall,
    viewingChat: atHome && !showingCall,
    startCallMinimizedRef,
    inCallRef: useLatest(inCall),
    stepOutOfCall,
    foregroundCall,
    navFriends: useAfter(stepOutOfCall, nav.showFriends),
    navFriend: useAfter(stepOutOfCall, nav.selectFriend),
    navSecret: useAfter(stepOutOfCall, nav.selectSecret),
    navGroup: useAfter(stepOutOfCall, nav.selectGroup),
    navCommunity: useAfter(stepOutOfCall, nav.selectCommunity),
    navChannel: useAfter(stepOutOfCall, nav.selectChannel),
    navCalendar: useAfter(stepOutOfCall, nav.selectCalendar),
    navMyCalendar: useAfter(stepOutOfCall, nav.selectMyCalendar),
  })
}

function select(place: Place, nav: SelectionNav) {
  switch (place.kind) {
    case 'friends':
      return nav.showFriends()
    case 'dm':
      return nav.selectFriend(place.id)
    case 'sdm':
      return nav.selectSecret(place.id)
    case 'group':
      return nav.selectGroup(place.id)
    case 'channel':
      return nav.selectChannel(place.communityId, place.channelId)
    case 'calendar':
      return nav.selectCalendar(place.communityId)
    case 'community':
      return nav.selectCommunity(place.communityId)
    case 'my-calendar':
      return nav.selectMyCalendar()
    default:
      return unreachable(place)
  }
}

function useAfter<Ids extends string[]>(first: () => void, select: (...ids: Ids) => void) {
  return useStable((...ids: Ids) => {
    first()
    select(...ids)
  })
}
