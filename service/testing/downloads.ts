// Faults of the storage's downloads.
import type { Bytes, Reply, Request } from '../core/http.ts'
import type { Front } from '../core/listen.ts'
import { STORAGE_PATH } from '../storage/addresses.ts'

export interface Download {
  /** Where its answer began in the object. */
  start: number
  status: number
  /** Handed to the connection so far. */
  bytes: number
}

export type DownloadFault =
  | { does: 'ignore-range' }
  /** Each of these is used up by one download. A cut waits for `onReached`; a stall stays open and silent. */
  | { does: 'cut' | 'stall'; afterBytes: number; onReached?(): unknown }

async function* watched(
  stream: Bytes,
  download: Download,
  fault?: Extract<DownloadFault, { afterBytes: number }>,
): Bytes {
  for await (const whole of stream) {
    const piece = whole.subarray(0, (fault?.afterBytes ?? Infinity) - download.bytes)
    download.bytes += piece.length
    yield piece
    if (download.bytes !== fault?.afterBytes) continue
    await fault.onReached?.()
    if (fault.does === 'stall') await new Promise(() => {})
    throw new Error('the download was cut')
  }
}

export function watchDownloads(real: Front['respond']) {
  const faults = new Set<DownloadFault>()
  const downloads: Download[] = []

  async function respond(request: Request): Promise<Reply | null> {
    if (request.method !== 'GET' || !request.url.pathname.startsWith(STORAGE_PATH)) return real(request)
    const ignoresRange = [...faults].some(({ does }) => does === 'ignore-range')
    const reply = await real(ignoresRange ? { ...request, headers: {} } : request)
    if (!reply) return null
    const download = {
      start: Number(/\d+/.exec(reply.headers['content-range'] ?? '')?.[0] ?? 0),
      status: reply.status,
      bytes: 0,
    }
    downloads.push(download)
    if (!reply.stream) return reply
    const fault = [...faults].find((each) => each.does !== 'ignore-range')
    if (fault) faults.delete(fault)
    return { ...reply, stream: watched(reply.stream, download, fault) }
  }

  return { faults, downloads, respond }
}
