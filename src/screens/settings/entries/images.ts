/*
 * Lists the search entries for images, from local downloads to the copies on the server. The
 * labels are exported constants, so other code can show the same words that the search matches.
 */
import { section } from './entry.ts'

export const AUTO_DOWNLOAD_LABEL = 'Auto-download images from friends'
export const CLEANUP_LABEL = 'Delete downloaded images'
export const DOWNLOADED_LABEL = 'Downloaded images'
export const SENT_LABEL = 'Images you sent'
export const RETENTION_LABEL = 'How long the server keeps what I send'
export const SERVER_LABEL = 'On the server'

/**
 * Four rows depend on chatMedia and the last two on mediaTiers, so the rows about server storage
 * are gated apart from the local ones. The first two find fixed texts in HINTS; the other four
 * have none there and are marked hintVaries. 'expire' matches both cleanup and retention, and
 * cleanup comes first on a tie.
 */
export const IMAGES_ENTRIES = section('images', 'Images', [
  {
    id: 'chatMedia.autoDownload',
    label: AUTO_DOWNLOAD_LABEL,
    gate: 'chatMedia',
    keywords: ['pictures', 'photos', 'tap to load', 'preview', 'data', 'bandwidth'],
  },
  {
    id: 'chatMedia.cleanup',
    label: CLEANUP_LABEL,
    gate: 'chatMedia',
    keywords: ['cleanup', 'auto delete', 'never', '7 days', '30 days', '90 days', 'expire', 'housekeeping'],
  },
  {
    id: 'chatMedia.storage',
    label: DOWNLOADED_LABEL,
    gate: 'chatMedia',
    hintVaries: true,
    keywords: ['cache', 'disk', 'space', 'clear', 'pictures', 'photos'],
  },
  {
    id: 'chatMedia.sent',
    label: SENT_LABEL,
    gate: 'chatMedia',
    hintVaries: true,
    keywords: ['own', 'copies', 'disk', 'space', 'clear', 'pictures', 'photos'],
  },
  {
    id: 'chatMedia.retention',
    label: RETENTION_LABEL,
    gate: 'mediaTiers',
    hintVaries: true,
    keywords: [
      'retention',
      '30 days',
      '1 day',
      'server copy',
      'keep images',
      'expire',
      'server',
      'keep',
      'how long',
      'default',
    ],
  },
  {
    id: 'chatMedia.server',
    label: SERVER_LABEL,
    gate: 'mediaTiers',
    hintVaries: true,
    keywords: ['quota', 'usage', 'space', 'full', 'remove', 'server copy', 'attachments'],
  },
])
