export const abortError = () => new DOMException('The operation was aborted.', 'AbortError')

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw abortError()
}

/** Stops waiting when the signal aborts. The work itself goes on. */
export const unlessAborted = <Result>(work: Promise<Result>, signal: AbortSignal | undefined) =>
  new Promise<Result>((resolve, reject) => {
    throwIfAborted(signal)
    const abort = () => reject(abortError())
    signal?.addEventListener('abort', abort)
    work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', abort))
  })
