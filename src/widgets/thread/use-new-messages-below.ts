import { useEffect, useRef, useState } from 'react'
import type { Messages } from '../../ground/chat/history.ts'
import { useStable } from '../../ground/state/latest.ts'

interface NewBelowOptions {
  messages: Messages
  selfId: string
  /** The messages end short of the present, so what is added to them is history, not news. */
  parked: boolean
  isAtBottom(): boolean
}

/** Counts what others wrote while the reader was further up. */
export function useNewMessagesBelow({ messages, selfId, parked, isAtBottom }: NewBelowOptions) {
  const [count, setCount] = useState(0)
  const countedUpTo = useRef(Infinity)

  useEffect(() => {
    const since = countedUpTo.current
    countedUpTo.current = parked ? Infinity : (messages.at(-1)?.ts ?? Infinity)
    if (isAtBottom()) return
    const arrived = messages.filter(({ ts, fromUserId }) => ts > since && fromUserId !== selfId).length
    if (arrived > 0) setCount((before) => before + arrived)
  }, [messages, selfId, parked, isAtBottom])

  return { count: parked ? 0 : count, clear: useStable(() => count > 0 && setCount(0)) }
}

export const newMessagesLabel = (count: number): string => `${count} new message${count === 1 ? '' : 's'}`
