// The short line that a person sets under their name.
import type { CustomStatus } from './frames/index.ts'
import { cutText } from './text.ts'

export const MAX_CUSTOM_STATUS_LEN = 64
export const MAX_CUSTOM_STATUS_EXPIRY_MS = 400 * 86_400_000

// Controls, soft hyphen, zero-width and direction marks: they could hide words or reverse the line.
const INVISIBLE = /[\p{Cc}\u00ad\u061c\u180e\u200b-\u200f\u202a-\u202e\u2060-\u2064\u2066-\u206f\ufeff\ufff9-\ufffb]/gu

type MaybeStatus = CustomStatus | null | undefined

interface RawStatus {
  emoji?: string | null
  text?: string
  expiresAt?: number | null
}

const cleanStatusText = (raw = ''): string => cutText(raw.replace(INVISIBLE, '').trim(), MAX_CUSTOM_STATUS_LEN)

/** Null is "never". An end that has passed stays in the past, so that it can't be taken for none. */
const cleanExpiry = (raw: number | null | undefined, now: number): number | null =>
  typeof raw === 'number' && Number.isFinite(raw) ? Math.min(Math.floor(raw), now + MAX_CUSTOM_STATUS_EXPIRY_MS) : null

/** Null, which clears the status, when there is nothing to show or its time is already over. */
export function normaliseCustomStatus(raw: RawStatus | null | undefined, now: number): CustomStatus | null {
  if (!raw) return null
  const { emoji } = raw
  const text = cleanStatusText(raw.text)
  if (!emoji && !text) return null
  return activeCustomStatus({ ...(emoji && { emoji }), text, expiresAt: cleanExpiry(raw.expiresAt, now) }, now) ?? null
}

export const sameCustomStatus = (a: MaybeStatus, b: MaybeStatus): boolean =>
  a && b ? a.emoji === b.emoji && a.text === b.text && a.expiresAt === b.expiresAt : !a && !b

/** Every screen passes a status through this before it shows it. */
export const activeCustomStatus = (status: MaybeStatus, now = Date.now()): CustomStatus | undefined =>
  status && (status.expiresAt ?? Number.POSITIVE_INFINITY) > now ? status : undefined

export const customStatusLabel = (status: MaybeStatus): string =>
  [status?.emoji, status?.text.trim()].filter(Boolean).join(' ')
