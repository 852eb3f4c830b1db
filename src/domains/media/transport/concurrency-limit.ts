import { abortError, throwIfAborted } from './abort.ts'

interface ConcurrencyLimit {
  /** A job whose signal aborts before its start never runs. */
  run<Result>(job: () => Promise<Result>, signal?: AbortSignal): Promise<Result>
  readonly active: number
  readonly waiting: number
}

/** Waiting jobs start in the order in which they came, or in its reverse. */
export function createConcurrencyLimit(slots: number, { newestFirst = false } = {}): ConcurrencyLimit {
  if (!(slots >= 1)) throw new Error('a concurrency limit needs at least one slot')
  const queue = new Set<() => void>()
  let active = 0

  const waitForSlot = (signal?: AbortSignal) =>
    new Promise<void>((resolve, reject) => {
      const start = () => {
        signal?.removeEventListener('abort', leave)
        resolve()
      }
      const leave = () => {
        queue.delete(start)
        reject(abortError())
      }
      queue.add(start)
      signal?.addEventListener('abort', leave, { once: true })
    })

  async function acquire(signal?: AbortSignal) {
    throwIfAborted(signal)
    if (active < slots) active++
    else await waitForSlot(signal)
  }

  function release() {
    const next = [...queue].at(newestFirst ? -1 : 0)
    if (!next) return void active--
    queue.delete(next)
    next()
  }

  return {
    async run(job, signal) {
      await acquire(signal)
      try {
        throwIfAborted(signal)
        return await job()
      } finally {
        release()
      }
    },
    get active() {
      return active
    },
    get waiting() {
      return queue.size
    },
  }
}
