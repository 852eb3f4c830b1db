import type { Clock } from '../../../../shared/clock.ts'
import { WAITER_TIMEOUT_MS } from '../../../ground/chat/timing.ts'

interface Waiters<Answer> {
  /** Joins those who already wait for the key. Each waiter has its own timeout. */
  wait(key: string): Promise<Answer>
  /** Those who already wait for the key get no answer. */
  waitAlone(key: string): Promise<Answer>
  has(key: string): boolean
  keys(): string[]
  settle(key: string, answer: Answer): void
  giveUpAll(): void
}

/** Requests that wait for the server's answer. One that gets none in time ends with `noAnswer`. */
export function createWaiters<Answer>(clock: Clock, noAnswer: Answer): Waiters<Answer> {
  const byKey = new Map<string, Set<(answer: Answer) => void>>()

  const wait = (key: string) =>
    new Promise<Answer>((resolve) => {
      const waiting = byKey.get(key) ?? new Set()
      const stopTimer = clock.after(WAITER_TIMEOUT_MS, () => finish(noAnswer))
      function finish(answer: Answer) {
        stopTimer()
        waiting.delete(finish)
        if (waiting.size === 0) byKey.delete(key)
        resolve(answer)
      }
      byKey.set(key, waiting.add(finish))
    })

  function settle(key: string, answer: Answer) {
    for (const finish of [...(byKey.get(key) ?? [])]) finish(answer)
  }

  return {
    wait,
    waitAlone(key) {
      settle(key, noAnswer)
      return wait(key)
    },
    has: (key) => byKey.has(key),
    keys: () => [...byKey.keys()],
    settle,
    giveUpAll() {
      for (const key of [...byKey.keys()]) settle(key, noAnswer)
    },
  }
}
