// An address lets whoever knows it write or read one object for a while. A restart ends them all.
import { HOUR_MS } from '../../shared/days.ts'
import type { Context } from '../core/context.ts'
import { newToken } from '../core/secrets.ts'
import { dropOldest, transientTable } from '../store/table.ts'
import { blobs } from './blobs.ts'

export const STORAGE_PATH = '/storage/'
export const UPLOAD_LIFE_MS = HOUR_MS
const MIN_UPLOAD_BYTES_PER_SEC = 32 * 2 ** 10

interface Address {
  key: string
  expiresAt: number
  /** The uploads that began in time and still run. */
  running: number
}

/** Both by the token in the address. */
export const uploadAddresses = transientTable<Address & { size: number }>()
export const downloadAddresses = transientTable<Address>()

function issue<Row extends Address>(ctx: Context, table: Map<string, Row>, row: Row) {
  const token = newToken()
  dropOldest(table, ({ expiresAt, running }) => expiresAt <= ctx.clock.now() && running === 0)
  table.set(token, row)
  return { url: ctx.settings.origin + STORAGE_PATH + token, expiresAt: row.expiresAt }
}

/**
 * For exactly `size` bytes. The upload may be repeated until `endUploads`. `queued` is the size of everything that the
 * client uploads one after the other under addresses of the same moment.
 */
export function grantUpload(ctx: Context, key: string, size: number, queued = size) {
  const expiresAt = ctx.clock.now() + Math.max(UPLOAD_LIFE_MS, (queued / MIN_UPLOAD_BYTES_PER_SEC) * 1000)
  return {
    ...issue(ctx, uploadAddresses(ctx), { key, size, expiresAt, running: 0 }),
    headers: { 'content-type': 'application/octet-stream' },
  }
}

export const grantDownload = (ctx: Context, key: string) =>
  issue(ctx, downloadAddresses(ctx), {
    key,
    expiresAt: ctx.clock.now() + ctx.settings.storage.downloadLifeMs,
    running: 0,
  })

/** From now on the object can't be replaced. */
export function endUploads(ctx: Context, key: string): void {
  for (const [token, address] of uploadAddresses(ctx)) if (address.key === key) uploadAddresses(ctx).delete(token)
}

export const isUploaded = (ctx: Context, key: string): boolean => blobs(ctx).sizeOf(key) !== undefined

/** The bytes go once no stored row names them any more. */
export function removeObject(ctx: Context, key: string): void {
  endUploads(ctx, key)
  ctx.store.afterCommit(() => blobs(ctx).remove(key))
}
