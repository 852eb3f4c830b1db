import type { Clock } from '../../../shared/clock.ts'
import { TYPING_AUTOCLEAR_MS, TYPING_IDLE_MS } from '../../ground/chat/timing.ts'

/** The other side's mark clears itself, so someone who keeps typing has to say so again before it does. */
const REPEAT_AFTER_MS = TYPING_AUTOCLEAR_MS - TYPING_IDLE_MS - 1000

/** Turns edits into "is typing" and "has stopped". */
export function createTypingSignal(clock: Clock, report: (isTyping: boolean) => void) {
  let reportedAt: number | null = null
  let cancelIdle: (() => void) | undefined

  function stop() {
    cancelIdle?.()
    if (reportedAt !== null) report(false)
    reportedAt = null
  }

  function edited(text: string) {
    if (!text.trim()) return stop()
    cancelIdle?.()
    cancelIdle = clock.after(TYPING_IDLE_MS, stop)
    if (reportedAt !== null && clock.monotonic() - reportedAt < REPEAT_AFTER_MS) return
    reportedAt = clock.monotonic()
    report(true)
  }

  return { edited, stop }
}
