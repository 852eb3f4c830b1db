/*
 * Builds the entry through which the voice player knows a note, with a resolve function that
 * fetches the file if needed and gives a playable URL, or null when it can't.
 */
import { useMemo } from 'react'
import { isVoiceMime } from '../../../../shared/media/attachments.ts'
import { type StreamedAttachment, storedBlobUrl, type VoiceSource } from '../../../domains/media/index.ts'
import type { CardProps } from '../types.ts'

/** What the player needs to know of a note. The same object until one of its facts changes. */
export function useVoiceEntry(props: CardProps, { media, isStored, download }: StreamedAttachment) {
  const { senderId, senderName: label, conversationRef } = props
  const { mediaId, bytes, mime, durationMs = 0 } = props.attachment
  return useMemo(() => {
    async function resolve(): Promise<VoiceSource | null> {
      if (!media || !isVoiceMime(mime)) return null
      // The order matters: a stored note skips the download, and any result other than "ready"
      // ends here.
      if (!(await isStored()) && (await download()) !== 'ready') return null
      const src = await storedBlobUrl(media, { mediaId, bytes, mime }, senderId)
      // An object URL keeps its data in memory until it is revoked, so whoever takes this source
      // has to call release.
      return { src, release: () => URL.revokeObjectURL(src) }
    }
    return { mediaId, conversationRef, label, durationMs, resolve }
  }, [media, isStored, download, mediaId, bytes, mime, durationMs, senderId, label, conversationRef])
}
