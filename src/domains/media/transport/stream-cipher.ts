// A download that survives stalls, dropped connections and an expired address by asking for the rest.
import { type Clock, MAX_TIMER_MS, pause, systemClock } from '../../../../shared/clock.ts'
import { throwIfAborted, unlessAborted } from './abort.ts'

const STALL_MS = 20_000
const MAX_RESUMES = 3
export const MAX_FILE_RESUMES = 12
const OVERALL_MS = 300_000
const MIN_FILE_BYTES_PER_SEC = 32 * 2 ** 10
const FIRST_PAUSE_MS = 1000
const MAX_PAUSE_MS = 15_000

export const fileOverallMs = (total: number): number =>
  Math.min(MAX_TIMER_MS, Math.max(OVERALL_MS, Math.ceil((total / MIN_FILE_BYTES_PER_SEC) * 1000)))

/** What lies at the address is not what was described. Asking again can't help. */
export class WrongObjectError extends Error {
  override readonly name = 'WrongObjectError'
}

/** Carries the consumer's error, as its cause, out of the loop that retries. */
class SinkError extends Error {}

export interface DownloadDeps {
  fetch(url: string, init: RequestInit): Promise<Response>
  clock: Clock
}

const defaultDeps: DownloadDeps = { fetch: (url, init) => fetch(url, init), clock: systemClock }

export interface StreamOptions {
  overallMs: number
  maxResumes?: number
  /** Where in the object to begin, when the caller holds what comes before. */
  startAt?: number
  signal?: AbortSignal
  /** A fresh address of the same object, or null. */
  refreshUrl?(): Promise<string | null>
}

type Sink = (piece: Uint8Array) => void | Promise<void>

interface Download extends DownloadDeps, Pick<StreamOptions, 'refreshUrl'> {
  url: string
  total: number
  got: number
  sink: Sink
  /** The last request was answered, if only with a status. */
  isReachable: boolean
}

async function checkResponse(download: Download, { status, ok, headers }: Response) {
  if (status === 416) throw new WrongObjectError('object shorter than its descriptor')
  if (status === 403 && download.refreshUrl) {
    download.url = (await download.refreshUrl()) ?? download.url
    throw new Error('GET 403 (url refreshed)')
  }
  if (!ok) throw new Error(`GET ${status}`)
  const declared = Number(headers.get('Content-Length'))
  if (status === 200 && declared > 0 && declared !== download.total) {
    throw new WrongObjectError(`object is ${declared} bytes, descriptor says ${download.total}`)
  }
}

async function deliver(download: Download, piece: Uint8Array) {
  if (piece.length === 0) return
  if (download.got + piece.length > download.total) throw new WrongObjectError('object larger than its descriptor')
  try {
    await download.sink(piece)
  } catch (cause) {
    throw new SinkError('the consumer failed', { cause })
  }
  download.got += piece.length
}

async function requestRest(download: Download, ended: AbortSignal) {
  const request = new AbortController()
  const signal = AbortSignal.any([ended, request.signal])
  // Only the wait for the network counts as a stall, not the wait for a slow disk.
  const unlessStalled = <Value>(waiting: Promise<Value>) =>
    waiting.finally(download.clock.after(STALL_MS, () => request.abort()))

  download.isReachable = false
  try {
    const headers = download.got > 0 ? { Range: `bytes=${download.got}-` } : undefined
    const response = await unlessStalled(download.fetch(download.url, { headers, signal, cache: 'no-store' }))
    download.isReachable = true
    await checkResponse(download, response)
    // A server that ignores the range sends everything again.
    let skip = response.status === 206 ? 0 : download.got
    const reader = response.body?.getReader()
    while (reader && !signal.aborted) {
      const { done, value } = await unlessStalled(reader.read())
      if (done) return
      await deliver(download, value.subarray(skip))
      skip = Math.max(0, skip - value.length)
    }
  } finally {
    request.abort()
  }
}

/** Without a connection a request fails at once, and a short outage would use up all of them. */
const waitOut = (clock: Clock, attempt: number, ended: AbortSignal) =>
  unlessAborted(pause(clock, Math.min(MAX_PAUSE_MS, FIRST_PAUSE_MS * 2 ** attempt)), ended).catch(() => {})

/** Resolves when `sink` has taken the object's bytes up to `total`, in order. It is awaited for each piece. */
export async function streamCipher(
  url: string,
  total: number,
  sink: Sink,
  { overallMs, maxResumes = MAX_RESUMES, startAt = 0, signal, refreshUrl }: StreamOptions,
  deps = defaultDeps,
): Promise<void> {
  const download: Download = { ...deps, url, total, got: startAt, sink, refreshUrl, isReachable: false }
  const deadline = new AbortController()
  const stopDeadline = deps.clock.after(overallMs, () => deadline.abort())
  const ended = AbortSignal.any(signal ? [signal, deadline.signal] : [deadline.signal])
  let lastError: unknown

  try {
    for (let attempt = 0; attempt <= maxResumes && download.got < total && !ended.aborted; attempt++) {
      await requestRest(download, ended).catch((error) => {
        if (error instanceof SinkError) throw error.cause
        if (error instanceof WrongObjectError) throw error
        lastError = error
      })
      if (!download.isReachable && attempt < maxResumes) await waitOut(deps.clock, attempt, ended)
    }
  } finally {
    stopDeadline()
  }
  throwIfAborted(signal)
  if (download.got < total) throw lastError ?? new Error(`download incomplete: ${download.got}/${total}`)
}

/** The whole object in memory: for pictures. */
export async function downloadCipher(url: string, total: number, deps?: DownloadDeps): Promise<Uint8Array> {
  const whole = new Uint8Array(total)
  let filled = 0
  const keep = (piece: Uint8Array) => {
    whole.set(piece, filled)
    filled += piece.length
  }
  await streamCipher(url, total, keep, { overallMs: OVERALL_MS }, deps)
  return whole
}
