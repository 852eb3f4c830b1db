import { useEffect, useState } from 'react'
import type { Clock } from '../../../../shared/clock.ts'

const AWAY_AFTER_S = 300
const LOCK_IDLE_S = 30 // a shorter wait while the screen is locked
const POLL_MS = 15_000
const ACTIVITY_EVENTS = ['mousemove', 'mousedown', 'keydown', 'wheel', 'touchstart', 'focus']

/** Tells `onChange` when the person leaves this computer and when they are back. */
function watchIdle(clock: Clock, onChange: (idle: boolean) => void): () => void {
  const bridge = window.palvorin
  if (!bridge) return () => {}
  const watching = new AbortController()
  let idle = false
  let lockChanges = 0

  const set = (next: boolean) => {
    if (next === idle) return
    idle = next
    onChange(next)
  }

  const poll = async () => {
    const askedAt = lockChanges
    const [seconds, locked] = await Promise.all([bridge.getIdleSeconds(), bridge.getScreenLocked().catch(() => false)])
    // An answer from before the screen was locked or unlocked is stale.
    if (watching.signal.aborted || askedAt !== lockChanges) return
    set(locked ? idle || seconds >= LOCK_IDLE_S : seconds >= AWAY_AFTER_S)
  }
  const tryPoll = () => poll().catch((error) => console.warn('[presence] idle time unknown', error))

  const stopPolling = clock.every(POLL_MS, tryPoll)
  const stopLockNews = bridge.onScreenLocked((locked) => {
    lockChanges++
    set(locked)
  })
  for (const event of ACTIVITY_EVENTS) {
    window.addEventListener(event, () => set(false), { passive: true, signal: watching.signal })
  }
  tryPoll()

  return () => {
    watching.abort()
    stopPolling()
    stopLockNews()
    set(false)
  }
}

export function useIdle(watched: boolean, clock: Clock): boolean {
  const [idle, setIdle] = useState(false)
  useEffect(() => (watched ? watchIdle(clock, setIdle) : undefined), [watched, clock])
  return watched && idle
}
