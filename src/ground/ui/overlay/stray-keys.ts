import type { KeyboardEvent } from 'react'
import { hasCommandModifier } from '../controls/index.ts'

/** From the keyboard, and longer than between two keys of a sentence. */
export const KEYS_UNREAD_MS = 1000

interface Writing {
  /** Whether they have begun a sentence. */
  writes?: boolean
  /** The last key may have come only now. */
  mayBeTyping?: boolean
  now?(): number
}

/**
 * For what takes the keys of someone who may write on without looking up: refuses the Enter or Space that belongs to their
 * sentence. Pressed again after a pause, it is meant for this.
 */
export function refusingStrayKeys({
  writes = false,
  mayBeTyping = false,
  now = () => performance.now(),
}: Writing = {}) {
  let typedAt = mayBeTyping ? now() : Number.NEGATIVE_INFINITY
  let refused = ''
  return (event: KeyboardEvent): void => {
    const { key } = event
    if (key === 'Enter' || key === ' ') {
      const isQuick = now() - typedAt < KEYS_UNREAD_MS
      if (!isQuick && (!writes || key === refused)) return
      event.preventDefault()
      if (writes) typedAt = now()
      refused = key
    } else if (key.length === 1 && !hasCommandModifier(event)) {
      typedAt = now()
      writes = true
      refused = ''
    } else if (key === 'Tab') writes = false
  }
}
