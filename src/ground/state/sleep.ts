// When this computer slept, as the system reports it. A jump of the time of day alone is a clock that was put right.
import type { Sleep } from '../../../bridge/records.ts'
import type { Clock } from '../../../shared/clock.ts'
import type { Source } from './source.ts'
import { createStore } from './store.ts'

const reported = createStore<readonly Sleep[]>([])

/** All of this page's life, oldest first. The last one has no end while the computer falls asleep. */
export const sleeps: Source<readonly Sleep[]> = reported

/** Listens until the returned function is called. */
export function followSleep(): () => void {
  const stop = window.palvorin?.onSleep((sleep) =>
    reported.update((held) => [...held.filter(({ to }) => to !== undefined), sleep]),
  )
  return () => {
    stop?.()
    reported.set([])
  }
}

/** How much of that time the computer slept. */
export const sleptMs = (from: number, to: number): number =>
  sleeps.get().reduce((sum, sleep) => sum + Math.max(0, Math.min(to, sleep.to ?? to) - Math.max(from, sleep.from)), 0)

/** The time of day, not counting by how much the clock is put forward from now on. */
export function steadyTime(clock: Clock): () => number {
  const [startedAt, age] = [clock.now(), startAge(clock)]
  return () => Math.min(clock.now(), startedAt + age())
}

/** Starts to measure an age, in which sleep counts and a clock that is put right doesn't. */
export function startAge(clock: Clock): () => number {
  const [startedAt, started] = [clock.now(), clock.monotonic()]
  return () => {
    const now = clock.now()
    const ran = clock.monotonic() - started // Windows counts the sleep in, others don't
    return Math.max(ran, Math.min(now - startedAt, ran + sleptMs(startedAt, now)))
  }
}
