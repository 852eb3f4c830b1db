import { DEFAULT_AUTO_DOWNLOAD_FROM_FRIENDS } from '../../../shared/media/auto-download.ts'
import { type MediaRetentionPick, RETENTION_PICKS } from '../../../shared/media/retention.ts'
import { SK } from './keys.ts'
import { finite, flag, oneOf, recordOf } from './readers.ts'
import { mergeStored, readStored } from './storage.ts'

export type { MediaRetentionPick }

export const DEFAULT_MEDIA_RETENTION: MediaRetentionPick = '30d'

export interface MediaPrefs {
  autoDownloadFromFriends: boolean
  /** 0 keeps downloaded copies for ever. */
  autoCleanupDays: number
  defaultRetention: MediaRetentionPick
}

const mediaPrefs = recordOf<MediaPrefs>({
  autoDownloadFromFriends: flag(DEFAULT_AUTO_DOWNLOAD_FROM_FRIENDS),
  autoCleanupDays: (stored) => Math.max(0, Math.floor(finite(stored) ?? 0)),
  defaultRetention: oneOf(RETENTION_PICKS, DEFAULT_MEDIA_RETENTION),
})

export const loadMediaPrefs = () => readStored(SK.mediaPrefs, mediaPrefs)
export const saveMediaPrefs = (changes: Partial<MediaPrefs>) => mergeStored(SK.mediaPrefs, changes)
