import { useEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import type { NewBelowSnapshot } from '../../../domains/navigation/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import { useLatest } from '../../../ground/state/latest.ts'
import { indexOfId } from './window.ts'

interface NewBelowOptions {
  messages: Messages
  ready: boolean
  /** The messages end short of the present, so what is added to them is history, not news. */
  parked: boolean
  isAtBottom(): boolean
  isOwnMessage(message: ChatMessage): boolean
  resumeFrom(): NewBelowSnapshot | undefined
}

/** Nothing when that message isn't among them, as after a jump that replaced them. */
function appendedSince(messages: Messages, sinceId: string | null): Messages {
  const index = indexOfId(messages, sinceId ?? undefined)
  return index < 0 ? [] : messages.slice(index + 1)
}

/** Counts what others wrote while the reader was further up. */
export function useNewMessagesBelow(options: NewBelowOptions) {
  const { messages, ready, parked } = options
  const latest = useLatest(options)
  const [count, setCount] = useState(0)
  const counted = useRef<NewBelowSnapshot>(null)

  useEffect(() => {
    if (!ready) return
    const { isAtBottom, isOwnMessage, resumeFrom } = latest.current
    const before = counted.current ?? resumeFrom() ?? { tailId: null, count: 0 }
    const arrived = appendedSince(messages, before.tailId).filter((message) => !isOwnMessage(message))
    counted.current = {
      tailId: parked ? null : (messages.at(-1)?.id ?? null),
      count: parked || isAtBottom() ? 0 : before.count + arrived.length,
    }
    setCount(counted.current.count)
  }, [messages, ready, parked, latest])

  return {
    count,
    snapshot: (): NewBelowSnapshot => counted.current ?? { tailId: null, count: 0 },
    clear() {
      if (!counted.current?.count) return
      counted.current = { ...counted.current, count: 0 }
      setCount(0)
    },
  }
}

export const newMessagesLabel = (count: number): string => `${count} new message${count === 1 ? '' : 's'}`
