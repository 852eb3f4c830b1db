import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLatest, useSameRecord, useStable } from '../../ground/state/latest.ts'
import { installBackInputs } from '../../ground/ui/overlay/index.ts'
import type { SelectionNav } from './use-conversation-selection.ts'

export type CallForeground = ReturnType<typeof useCallForeground>

/** The functions that navigate. Each first minimises a call that is in front, and stays the same function. */
export type Navigations = Pick<CallForeground, Extract<keyof CallForeground, `nav${string}`>>

/** Whether an open call stands in front of the home screen or behind it. */
export function useCallForeground(view: 'home' | 'call', nav: SelectionNav) {
  const inCall = view === 'call'
  const [callMinimized, setCallMinimized] = useState(false)
  /** Set just before a call opens, to keep that call behind the home screen. */
  const startCallMinimizedRef = useRef(false)

  useLayoutEffect(() => {
    setCallMinimized(inCall && startCallMinimizedRef.current)
    startCallMinimizedRef.current = false
  }, [inCall])
  useEffect(() => installBackInputs(window), [])

  const stepOutOfCall = useStable(() => {
    if (inCall) setCallMinimized(true)
  })
  const showingCall = inCall && !callMinimized

  return useSameRecord({
    callMinimized,
    setCallMinimized,
    inCall,
    showingCall,
    viewingChat: !showingCall,
    startCallMinimizedRef,
    inCallRef: useLatest(inCall),
    stepOutOfCall,
    foregroundCall: useStable(() => setCallMinimized(false)),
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

function useAfter<Ids extends string[]>(first: () => void, select: (...ids: Ids) => void) {
  return useStable((...ids: Ids) => {
    first()
    select(...ids)
  })
}
