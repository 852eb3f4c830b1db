/**
 * Ends a request that takes too long, also while its answer is being read: `fetch` may lose sight of its signal by then, and
 * would wait for a silent server for ever.
 */
export async function withTimeLimit<Result>(
  ms: number,
  request: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const hangUp = new AbortController()
  let timer: NodeJS.Timeout | undefined
  const tooLate = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      fail(new Error(`no answer within ${ms} ms`))
      hangUp.abort()
    }, ms)
  })
  try {
    return await Promise.race([request(hangUp.signal), tooLate])
  } finally {
    clearTimeout(timer)
  }
}
