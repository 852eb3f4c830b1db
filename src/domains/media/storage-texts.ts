// What the person reads about storage and its limits.
import { MAX_MEDIA_FILE_BYTES, MAX_MEDIA_IMAGE_BYTES } from '../../../shared/limits.ts'
import { formatBytes } from '../../../shared/media/labels.ts'

/**
 * Null stands for an answer that couldn't be had, not for zero use: an empty store still shows its
 * numbers.
 */
export const mediaServerUsageText = (usage: { usedBytes: number; quotaBytes: number } | null): string =>
  usage
    ? `${formatBytes(usage.usedBytes)} of ${formatBytes(usage.quotaBytes)} used. Everything you send counts until it expires or you remove it; when the space is full, send as “1 day” or remove older copies here.`
    : 'Couldn’t reach the server for your usage right now.'

/**
 * The part before the colon decides, so "dm:x" is a direct message. Whatever has neither prefix
 * counts as a channel.
 */
export function mediaUsageWhereLabel(ref: string): string {
  if (ref.startsWith('dm:')) return 'a direct message'
  return ref.startsWith('group:') ? 'a group' : 'a channel'
}

export const mediaTierFallbackText = (): string =>
  'Sent the older way, kept 72 hours: nobody in this conversation has a device that can hold the key yet.'

/**
 * The size is only compared with zero, and an empty file gets its own text whether or not files
 * are allowed. Call it for a file that has already been turned down, as there is no result for one
 * that fits.
 */
export function attachOverflowText(filesAllowed: boolean, bytes: number): string {
  if (bytes === 0) return 'That file is empty, so there is nothing to attach.'
  return filesAllowed
    ? `That file is too large to attach here — up to ${formatBytes(MAX_MEDIA_FILE_BYTES)}.`
    : `That file can’t be attached here — images up to ${formatBytes(MAX_MEDIA_IMAGE_BYTES)} only.`
}

export const SAVE_FAILED_TEXT = 'Couldn’t save the file. Check that there is room, or pick another folder.'
