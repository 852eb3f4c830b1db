import { useEffect, useMemo } from 'react'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { isVideoMime } from '../../../../shared/media/attachments.ts'
import { useStore } from '../../../ground/state/store.ts'
import { OpenedVideo, type VideoSlot } from './opened-video.ts'
import { storedBlobUrl } from './stored-blob-url.ts'
import { useStreamedAttachment } from './use-streamed-attachment.ts'

export type Video = ReturnType<typeof useVideo>

export function useVideo(slot: VideoSlot, attachment: AttachmentDescriptor, senderId: string) {
  const item = useStreamedAttachment(attachment, senderId)
  const { media } = item
  const { mediaId, bytes, mime } = attachment
  const opened = useMemo(() => {
    if (!media || !isVideoMime(mime)) return new OpenedVideo(slot, null)
    return new OpenedVideo(slot, (signal) => storedBlobUrl(media, { mediaId, bytes, mime }, senderId, signal))
  }, [slot, media, mediaId, bytes, mime, senderId])
  useEffect(() => opened.start(), [opened])
  const view = useStore(opened.view)

  /** Downloads first where that is needed, also after a failure: the stored copy may be gone. */
  const fetchAndOpen = async () =>
    ((item.shown === 'ready' && !view.failed) || (await item.download()) === 'ready') && opened.open()

  return { ...item, ...view, opened, fetchAndOpen }
}
