import type { KeyboardEvent } from 'react'
import { hasCommandModifier } from '../../../ground/ui/controls/index.ts'

const LOOK_UP_MS = 1000 // from the keyboard

/**
 * Whoever types letters doesn't know that it records, so an Enter or Space after them belongs to their sentence. Pressed
 * again after a look at the screen, it is meant for the note.
 */
export function refusingStrayKeys() {
  let wroteAt: number | null = null
  let refused = ''
  return (event: KeyboardEvent): void => {
    const { key, timeStamp: now } = event
    if (key === 'Enter' || key === ' ') {
      if (wroteAt === null || (key === refused && now - wroteAt > LOOK_UP_MS)) return
      event.preventDefault()
      wroteAt = now
      refused = key
    } else if (key.length === 1 && !hasCommandModifier(event)) {
      wroteAt = now
      refused = ''
    } else if (key === 'Tab') wroteAt = null
  }
}
