// What a picture's tile and a file's card show for each outcome of a load, and when they try again.
import type { LoadOutcome } from './prepared.ts'

/**
 * The length is also the number of automatic retries: indexes 0 to 2 have a delay, and index 3
 * gives null.
 */
const MEDIA_AUTO_RETRY_DELAYS_MS = [2000, 5000, 15_000]
const MEDIA_RETRY_AFTER_CAP_MS = 60_000
const MEDIA_KEY_RECHECK_DELAYS_MS = [20_000, 60_000, 180_000, 600_000]

/** `retry` counts from 0. Null when no automatic retry is left. The server's hint can only lengthen the wait. */
export function mediaRetryDelayMs(retry: number, retryAfterMs = 0): number | null {
  const base = MEDIA_AUTO_RETRY_DELAYS_MS[retry]
  if (base === undefined) return null
  // The larger of the two wins: for retry 0 a hint of 7000 gives 7000, while 300,000 is first cut
  // to 60,000. A hint that isn't finite counts as 0, because NaN would otherwise pass through
  // `Math.max` and become the delay.
  return Math.max(base, Number.isFinite(retryAfterMs) ? Math.min(retryAfterMs, MEDIA_RETRY_AFTER_CAP_MS) : 0)
}

/**
 * Counts from 0 as well. After the fourth recheck, at index 4, it gives null.
 */
export const mediaKeyRecheckDelayMs = (recheck: number): number | null => MEDIA_KEY_RECHECK_DELAYS_MS[recheck] ?? null

interface TileWords {
  label: string
  spoken(name: string): string
}

/**
 * Without an `action`, the state offers nothing to press.
 */
export interface TileCopy extends TileWords {
  action?: 'load' | 'retry' | 'request'
  /** The form without a button, for where no request can be made. */
  note?: TileWords
}

const TILE_COPY = {
  placeholder: {
    label: 'Load image',
    // Only the first letter is lowered, so that the name reads on within the sentence: "Photo 3"
    // becomes "Load photo 3".
    spoken: (name) => `Load ${name.charAt(0).toLowerCase()}${name.slice(1)}`,
    action: 'load',
  },
  retrying: { label: 'Retrying…', spoken: (name) => `${name}, retrying` },
  failed: { label: 'Couldn’t load', spoken: (name) => `${name} couldn’t load. Try again`, action: 'retry' },
  expired: {
    label: 'Request',
    spoken: (name) => `${name} expired on the server. Request it again`,
    action: 'request',
    note: { label: 'Expired', spoken: (name) => `${name} expired on the server` },
  },
  requested: { label: 'Requested…', spoken: (name) => `${name} requested, waiting for a device that has it` },
  unservable: { label: 'Not available', spoken: (name) => `${name} is not available on any device` },
  'not-allowed': { label: 'No access', spoken: (name) => `${name}, you no longer have access` },
  deleted: { label: 'Deleted', spoken: (name) => `${name} was deleted` },
  'waiting-key': { label: 'Getting the key…', spoken: (name) => `${name}, waiting for a device that can unlock it` },
  'key-unavailable': { label: 'Can’t open here', spoken: (name) => `${name} can’t be opened on this device` },
} satisfies Record<string, TileCopy>

/** The states that have words. A tile that is loading or ready shows none. */
export type MediaTileState = keyof typeof TILE_COPY

/**
 * The same object under a wider type. `satisfies` keeps the exact keys for `MediaTileState`, and
 * this type lets a caller read `action` and `note` on a state that has neither.
 */
export const MEDIA_TILE_COPY: Record<MediaTileState, TileCopy> = TILE_COPY

export function mediaTileStateFor(
  outcome: LoadOutcome | 'unservable',
  retriesSpent: boolean,
): MediaTileState | 'ready' {
  // `retriesSpent` matters for this outcome alone. Until it is true the tile shows no button,
  // since the next try comes by itself.
  if (outcome === 'retry') return retriesSpent ? 'failed' : 'retrying'
  // The other outcomes must carry the name of a state. A new outcome without words in `TILE_COPY`
  // fails the type check here.
  return outcome === 'need-key' ? 'waiting-key' : outcome
}

interface CardCopy {
  status: string
  action?: 'download' | 'cancel' | 'retry'
}

const CARD_COPY = {
  idle: { status: 'Not downloaded', action: 'download' },
  downloading: { status: 'Downloading…', action: 'cancel' },
  ready: { status: 'On this device' },
  failed: { status: 'Couldn’t download', action: 'retry' },
  expired: { status: 'No longer available' },
  deleted: { status: 'Deleted' },
  'not-allowed': { status: 'No access' },
  'waiting-key': { status: 'Getting the key…' },
  'key-unavailable': { status: 'Can’t open here' },
} satisfies Record<string, CardCopy>

export type FileCardState = keyof typeof CARD_COPY

export const FILE_CARD_COPY: Record<FileCardState, CardCopy> = CARD_COPY

export const UNKNOWN_ATTACHMENT_COPY = 'Update Palvorin to view this attachment'

export function fileCardStateFor(outcome: LoadOutcome | 'cancelled'): FileCardState {
  // The user ended it, so the card offers the download again and reports no error.
  if (outcome === 'cancelled') return 'idle'
  if (outcome === 'need-key') return 'waiting-key'
  // A card has no state for a running request or an automatic retry, so both end as `failed`,
  // whose action lets the user try again.
  return outcome === 'retry' || outcome === 'requested' ? 'failed' : outcome
}
