/** Runs asynchronous steps one after the other, in the order they were asked for. A failed step holds up nothing. */
interface Chain {
  run<T>(step: () => T | Promise<T>): Promise<T>
  /** Whether a step is running or waiting. */
  isBusy(): boolean
  /** Resolves when no step is left, those added while waiting included. */
  settled(): Promise<void>
}

export function createChain(): Chain {
  let tail: Promise<unknown> = Promise.resolve()
  let unfinished = 0

  return {
    run(step) {
      unfinished++
      const result = tail.then(step).finally(() => unfinished--)
      tail = Promise.allSettled([result])
      return result
    },
    isBusy: () => unfinished > 0,
    async settled() {
      for (let awaited: unknown; awaited !== tail; await awaited) awaited = tail
    },
  }
}
