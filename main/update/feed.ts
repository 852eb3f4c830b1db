// Reading the update feed. It only fetches: what it brings is checked by the caller.
import { mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Clock } from '../../shared/clock.ts'
import { isRecord } from '../../shared/json.ts'
import { httpOriginOf, isOfficialServer, PRODUCTION_SERVER_URL } from '../../shared/server.ts'
import { FEED_PATH, isReleaseVersion, MANIFEST_FILE, type SignedUpdateFields } from '../../shared/update-manifest.ts'
import { OWNER_ONLY } from '../state-file.ts'

const MAX_MANIFEST_BYTES = 64 * 2 ** 10
/** A download may take as long as it needs, but not fall silent: no other check starts while it runs. */
const SILENCE_MS = 60_000

export interface Network {
  fetch(url: string, init: { signal: AbortSignal; headers: Record<string, string> }): Promise<Response>
  clock: Clock
}

/** Not yet verified. */
export type Manifest = Record<string, unknown> & { version: string }

export type Feed = ReturnType<typeof openFeed>

/** Only our own servers carry the feed. Behind the relay the production host can't be reached. */
export function updateFeedFor(serverUrl?: unknown): string {
  const server = typeof serverUrl === 'string' && isOfficialServer(serverUrl) ? serverUrl : PRODUCTION_SERVER_URL
  return httpOriginOf(server) + FEED_PATH
}

async function parseManifest(text: string): Promise<Manifest | null> {
  const { parse } = await import('yaml') // large, and the window shouldn't wait for it
  try {
    const manifest: unknown = parse(text, { logLevel: 'error' })
    return isRecord(manifest) && isReleaseVersion(manifest.version) ? { ...manifest, version: manifest.version } : null
  } catch {
    return null
  }
}

/** For one check; `cancelled` ends whatever it is reading. */
export function openFeed(address: string, { fetch, clock }: Network, cancelled: AbortSignal) {
  /** Stops at the first chunk that goes beyond `maxBytes`. */
  async function read(name: string, maxBytes: number, take: (chunk: Uint8Array, bytesSoFar: number) => unknown) {
    const request = new AbortController()
    const awaitSound = () => clock.after(SILENCE_MS, () => request.abort(new Error(`${name} stopped arriving`)))
    let stopWaiting = awaitSound()
    try {
      const signal = AbortSignal.any([cancelled, request.signal])
      const headers = { 'cache-control': 'no-cache' }
      const response = await fetch(address + encodeURIComponent(name), { signal, headers })
      if (!response.ok) throw new Error(`the feed answered ${response.status} for ${name}`)
      let bytes = 0
      for await (const chunk of response.body ?? []) {
        stopWaiting()
        stopWaiting = awaitSound()
        bytes += chunk.length
        await take(chunk, bytes)
        if (bytes > maxBytes) break
      }
      return bytes
    } finally {
      stopWaiting()
      request.abort()
    }
  }

  return {
    async manifest(): Promise<Manifest> {
      const chunks: Uint8Array[] = []
      const bytes = await read(MANIFEST_FILE, MAX_MANIFEST_BYTES, (chunk) => chunks.push(chunk))
      const manifest = bytes <= MAX_MANIFEST_BYTES && (await parseManifest(Buffer.concat(chunks).toString()))
      if (!manifest) throw new Error(`${MANIFEST_FILE} describes no release`)
      return manifest
    },

    /** Progress is told once for each whole percent. */
    async download({ file, size }: SignedUpdateFields, path: string, onProgress: (percent: number) => void) {
      await mkdir(dirname(path), { recursive: true })
      const target = await open(path, 'w', OWNER_ONLY)
      let told = 0
      try {
        await read(file, size, async (chunk, bytes) => {
          await target.appendFile(chunk)
          const percent = Math.min(100, Math.round((100 * bytes) / size))
          if (percent > told) onProgress(percent)
          told = percent
        })
      } finally {
        await target.close()
      }
    },
  }
}
