// What the page may call an item, and what its file is then called. Nothing else of the page's reaches a path.
import type { MediaOrigin } from '../../bridge/records.ts'
import { DAY_MS } from '../../shared/days.ts'
import { MAX_DIRECT_FILE_BYTES, MAX_STORE_ITEM_BYTES } from '../../shared/limits.ts'
import { DEFAULT_FILE_MIME } from '../../shared/media/attachments.ts'
import { FILE_STORE_EXT, MEDIA_ID_RE } from '../../shared/media/store-names.ts'

const UNSENT_QUARANTINE_MS = 7 * DAY_MS
const QUARANTINE_CLOCK_SLACK_MS = DAY_MS

const MIME_OF_EXT = new Map([
  ['webp', 'image/webp'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  [FILE_STORE_EXT, DEFAULT_FILE_MIME],
])

export const ALLOWED_MEDIA_EXTS = [...MIME_OF_EXT.keys()]

export interface ItemRef {
  mediaId: string
  /** The file's name, in whichever folder. */
  name: string
  mime: string
  maxBytes: number
}

export interface PlacedItem extends ItemRef {
  origin: MediaOrigin
}

export const isMediaId = (value: unknown): value is string => typeof value === 'string' && MEDIA_ID_RE.test(value)

export function refOf(mediaId: unknown, anyCaseExt: unknown): ItemRef | null {
  const ext = typeof anyCaseExt === 'string' ? anyCaseExt.toLowerCase() : ''
  const mime = MIME_OF_EXT.get(ext)
  if (!isMediaId(mediaId) || !mime) return null
  const maxBytes = ext === FILE_STORE_EXT ? MAX_DIRECT_FILE_BYTES : MAX_STORE_ITEM_BYTES
  return { mediaId, name: `${mediaId}.${ext}`, mime, maxBytes }
}

export function placedItemOf(mediaId: unknown, ext: unknown, origin: unknown): PlacedItem | null {
  const ref = refOf(mediaId, ext)
  return ref && (origin === 'own' || origin === 'received') ? { ...ref, origin } : null
}

export function requirePlacedItem(mediaId: unknown, ext: unknown, origin: unknown): PlacedItem {
  const item = placedItemOf(mediaId, ext, origin)
  if (!item) throw new Error('invalid media id/ext/origin')
  return item
}

export const isWhole = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max

export function requireSize({ maxBytes }: ItemRef, size: unknown): number {
  if (!isWhole(size, 1, maxBytes)) throw new Error('media payload out of range')
  return size
}

export const quarantineFileName = ({ name }: ItemRef, unsentAt: number): string => `${Math.floor(unsentAt)}_${name}`

/** Null for an entry that is due to go: too old, dated ahead, or not named by us. */
export function keptInQuarantine(fileName: string, now: number): { unsentAt: number; name: string } | null {
  const [, digits, mediaId, ext] = /^(\d{1,16})_(.+)\.([a-z0-9]{1,5})$/i.exec(fileName) ?? []
  const ref = refOf(mediaId, ext)
  const unsentAt = Number(digits)
  const inTime = unsentAt - now <= QUARANTINE_CLOCK_SLACK_MS && now - unsentAt < UNSENT_QUARANTINE_MS
  return ref && inTime ? { unsentAt, name: ref.name } : null
}
