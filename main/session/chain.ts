/** Runs asynchronous steps one after the other, in the order they were asked for. A failed step holds up nothing. */
export interface Chain {
  run<T>(step: () => T | Promise<T>): Promise<T>
  /** Resolves when no step is left, those added while waiting included. */
  settled(): Promise<void>
}

export function createChain(): Chain {
  let tail: Promise<unknown> = Promise.resolve()

  return {
    run(step) {
      const result = tail.then(step)
      tail = Promise.allSettled([result])
      return result
    },
    async settled() {
      for (let awaited: unknown; awaited !== tail; await awaited) awaited = tail
    },
  }
}
