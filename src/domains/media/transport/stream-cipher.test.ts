/*
 * Runs `streamCipher` against a scripted server and a manual clock, and checks the bytes
 * delivered, the requests made and the way each download ends. `download` does the set-up for most
 * tests: it logs every request and turns both success and failure into a string. The test of a
 * long outage brings its own `fetch`.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { MAX_FILE_RESUMES, type StreamOptions, streamCipher } from './stream-cipher.ts'

interface Answer {
  status?: number
  pieces?: string[]
  length?: string
  /**
   * "cut" makes the read fail once the pieces are used up, and "stall" makes it hang until the
   * signal aborts. Without either, the body ends normally.
   */
  after?: 'cut' | 'stall'
}

/** Downloads "abcdef" from a server that gives these answers in turn, and then repeats the last. */
function download(answers: Answer[], options?: Partial<StreamOptions>, onPiece?: () => void) {
  const clock = manualClock()
  const asked: string[] = []
  let got = ''
  async function fetch(url: string, { headers, signal }: RequestInit) {
    // `asked` still holds just the earlier requests here, so its length is the index of this
    // answer.
    const { status = 200, pieces = [], length, after } = answers[asked.length] ?? answers.at(-1) ?? {}
    asked.push(`${url} ${new Headers(headers).get('Range') ?? 'all'}`)
    const left = [...pieces]
    async function read() {
      const piece = left.shift()
      if (piece) return { done: false, value: new TextEncoder().encode(piece) }
      if (after === 'stall') {
        // A real timer moves the manual clock, so the 20 seconds pass only once the read is
        // already waiting.
        setTimeout(() => clock.advance(20_000))
        await new Promise((aborted) => signal?.addEventListener('abort', aborted))
      }
      // A stalled read gets here too after the abort, which is why the deadline test expects
      // "network".
      if (after) throw new Error('network')
      return { done: true }
    }
    const response = new Response(null, { status })
    if (length) response.headers.set('Content-Length', length)
    // Replaces the body with a bare reader, so the script decides where each piece ends and when a
    // read fails.
    return Object.defineProperty(response, 'body', { value: { getReader: () => ({ read }) } })
  }
  function sink(piece: Uint8Array) {
    got += new TextDecoder().decode(piece)
    onPiece?.()
  }
  const result = streamCipher('u', 6, sink, { overallMs: 60_000, ...options }, { fetch, clock }).then(
    () => got,
    (error: Error) => error.message,
  )
  return { result, asked, clock }
}

/**
 * Delivers 2 + 1 = 3 bytes, so the next request has to ask for "bytes=3-".
 */
const CUT: Answer = { pieces: ['ab', 'c'], after: 'cut' }
const REST: Answer = { status: 206, pieces: ['def'] }

// Each row holds a name, the answers, the expected text and the expected requests. Where the range
// is ignored, all six bytes come again with status 200, and the three already delivered must not
// reach the sink twice.
test.each<[string, Answer[], string, string[]]>([
  ['is cut', [CUT, REST], 'abcdef', ['u all', 'u bytes=3-']],
  ['stalls', [{ ...CUT, after: 'stall' }, REST], 'abcdef', ['u all', 'u bytes=3-']],
  ['ignores the range', [CUT, { pieces: ['ab', 'cd', 'ef'] }], 'abcdef', ['u all', 'u bytes=3-']],
  ['expires', [CUT, { status: 403 }, REST], 'abcdef', ['u all', 'u bytes=3-', 'fresh bytes=3-']],
  ['always ends early', [{}], 'download incomplete: 0/6', Array(4).fill('u all')],
  ['announces another size', [{ length: '7' }], 'object is 7 bytes, descriptor says 6', ['u all']],
  ['sends too much', [{ pieces: ['abcdefg'] }], 'object larger than its descriptor', ['u all']],
  ['has too little', [CUT, { status: 416 }], 'object shorter than its descriptor', ['u all', 'u bytes=3-']],
])('an address that %s', async (_, answers, outcome, requests) => {
  const { result, asked, clock } = download(answers, { refreshUrl: async () => 'fresh' })
  // The last value shows that no timer is left on the clock, whatever the outcome.
  expect([await result, asked, clock.pendingTimers()]).toEqual([outcome, requests, 0])
})

test('a resumed download skips what its caller holds, also when the range is ignored', async () => {
  // All six bytes arrive, the first four are dropped, and "ef" remains.
  expect(await download([{ pieces: ['abcdef'] }], { startAt: 4 }).result).toBe('ef')
})

test('a file outlasts a minute without a connection', async () => {
  const clock = manualClock()
  const backAt = clock.now() + 60_000
  // Each real tick counts as one second, so the minute's outage passes quickly and stays well
  // inside the 300 seconds allowed.
  const ticking = setInterval(() => clock.advance(1000))
  onTestFinished(() => clearInterval(ticking))
  async function fetch() {
    if (clock.now() < backAt) throw new TypeError('Failed to fetch')
    return new Response('abcdef')
  }
  const sink = vi.fn()
  await streamCipher('u', 6, sink, { overallMs: 300_000, maxResumes: MAX_FILE_RESUMES }, { fetch, clock })
  expect(sink).toHaveBeenCalledOnce()
})

test("the consumer's error, a cancel and the deadline each end it at once", async () => {
  const failing = download(
    [CUT, REST],
    {},
    vi.fn(() => JSON.parse('{')),
  )
  const stop = new AbortController()
  // The abort comes from inside the sink, on the first piece.
  const cancelled = download([{ pieces: ['abcdef'] }], { signal: stop.signal }, () => stop.abort())
  const late = download([{ after: 'stall' }], { overallMs: 10_000 })
  expect(await failing.result).toMatch(/JSON/)
  expect([await cancelled.result, await late.result]).toEqual(['The operation was aborted.', 'network'])
  // One request each: none of these endings may be taken for a lost connection and resumed.
  expect([failing, cancelled, late].map(({ asked }) => asked.length)).toEqual([1, 1, 1])
})
