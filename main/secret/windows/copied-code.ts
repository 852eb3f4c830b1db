import { clipboard } from 'electron'
import type { Clock } from '../../../shared/clock.ts'

const COPY_CLEAR_MS = 60_000

/** Puts a recovery code on the clipboard for a minute. Whatever the person copies after it is left alone. */
export function createCopiedCode(clock: Clock) {
  let copied: { code: string; stopTimer(): void } | undefined

  async function clear(): Promise<void> {
    if (!copied) return
    const { code, stopTimer } = copied
    copied = undefined
    stopTimer()
    try {
      if ((await clipboard.readText()) === code) clipboard.clear()
    } catch {
      // Another program holds the clipboard; there is nothing more to try.
    }
  }

  /** Returns whether the code is on the clipboard. */
  async function copy(code: string): Promise<boolean> {
    try {
      await clipboard.writeText(code)
    } catch {
      return false
    }
    copied?.stopTimer()
    copied = { code, stopTimer: clock.after(COPY_CLEAR_MS, clear) }
    // Windows drops a write without an error while another program holds the clipboard.
    return clipboard.readText().then(
      (text) => text === code,
      () => false,
    )
  }

  return { copy, clear }
}
