/*
 * Serves stored objects over HTTP to whoever holds an address. The token in the path is looked up
 * in the table for uploads or downloads, and its row gives the key for `blobs`. Uploads must match
 * the granted size; downloads may ask for a range. `serveObject` checks no permission itself, so
 * its callers must do that first.
 */
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get, type Reply, type Request } from '../core/http.ts'
import { downloadAddresses, STORAGE_PATH, uploadAddresses } from './addresses.ts'
import { blobs } from './blobs.ts'

/** Any origin: the address is the permission, and no cookie is involved. */
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, PUT',
  'access-control-allow-headers': 'content-type, range',
  'access-control-expose-headers': 'content-range',
}

const reply = (status: number, headers?: Reply['headers']): Reply => ({
  status,
  headers: { ...CORS, ...headers },
  body: '',
})

/**
 * An unknown token and an expired one look the same to the caller, and both end in 403.
 */
function addressOf<Row extends { expiresAt: number }>(ctx: Context, table: Map<string, Row>, { url }: Request) {
  const address = table.get(url.pathname.slice(STORAGE_PATH.length))
  return address && address.expiresAt > ctx.clock.now() ? address : undefined
}

async function upload(ctx: Context, request: Request): Promise<Reply> {
  const address = addressOf(ctx, uploadAddresses(ctx), request)
  if (!address || !request.upload) return reply(403)
  // The HTTP server itself holds a body to its declared length.
  if (request.headers['content-length'] !== String(address.size)) return reply(400)
  // Looks for this very row, not for an equal one. `endUploads` deletes it, so an upload that is
  // still running then can't replace the object. Expiry isn't asked again: who began in time may
  // finish.
  const isStillGranted = () => [...uploadAddresses(ctx).values()].includes(address)
  // Counted while the bytes arrive, so that `issue` doesn't drop the row of a running upload. The
  // `finally` takes it back after failures too.
  address.running++
  try {
    return reply((await blobs(ctx).write(address.key, request.upload, isStillGranted)) ? 200 : 403)
  } finally {
    address.running--
  }
}

/** A range in another form than "bytes=5-" or "bytes=5-9" is ignored, as HTTP allows. */
export function serveObject(ctx: Context, key: string, { headers }: Request, type = 'application/octet-stream'): Reply {
  const size = blobs(ctx).sizeOf(key)
  if (size === undefined) return reply(404)
  // Without a match all three are undefined, and the whole object is served with status 200.
  const [range, first, last] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? '') ?? []
  const start = Number(first ?? 0)
  // HTTP counts the last byte in, `end` doesn't. For 100 bytes, "bytes=5-9" gives 5 to 10, so 5
  // bytes and "bytes 5-9/100"; "bytes=90-200" is cut to 90 to 100.
  const end = last ? Math.min(Number(last) + 1, size) : size
  // "bytes=100-" on 100 bytes starts past the last byte; the answer names the real size.
  if (start >= end) return reply(416, { 'content-range': `bytes */${size}` })
  const head = reply(range ? 206 : 200, {
    'content-type': type,
    'content-length': String(end - start),
    'accept-ranges': 'bytes',
    ...(range && { 'content-range': `bytes ${start}-${end - 1}/${size}` }),
  })
  return { ...head, stream: blobs(ctx).read(key, start, end) }
}

export const storage: Domain = {
  routes: [
    { method: 'OPTIONS', path: `${STORAGE_PATH}*`, answer: () => reply(204) },
    { method: 'PUT', path: `${STORAGE_PATH}*`, answer: upload },
    get(`${STORAGE_PATH}*`, (ctx, request) => {
      const address = addressOf(ctx, downloadAddresses(ctx), request)
      return address ? serveObject(ctx, address.key, request) : reply(403)
    }),
  ],
}
