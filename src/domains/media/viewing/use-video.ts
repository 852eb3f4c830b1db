import { useEffect, useMemo } from 'react'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { MAX_NOTE_BYTES } from '../../../../shared/limits.ts'
import { isVideoMime } from '../../../../shared/media/attachments.ts'
import { useStore } from '../../../ground/state/store.ts'
import { OpenedVideo, type VideoSlot } from './opened-video.ts'
import { storedBlob } from './stored-blob-url.ts'
import { useStreamedAttachment } from './use-streamed-attachment.ts'
import { largestFrame } from './video-frames.ts'

const MAX_UNASKED_PIXELS = 2 ** 21 // full HD; a note has a tenth of it

/** By its content, as the browser tells: any file can call itself one. */
const isMp4 = (file: Uint8Array) => file[0] === 0 && String.fromCharCode(...file.subarray(4, 8)) === 'ftyp'

/** Whether the video may start by itself. The size of an MP4's frames is known once its player has read it. */
async function isModest(video: Blob): Promise<boolean> {
  const file = new Uint8Array(await video.arrayBuffer())
  if (isMp4(file)) return true
  const pixels = largestFrame(file)
  return pixels !== null && pixels <= MAX_UNASKED_PIXELS
}

export type Video = ReturnType<typeof useVideo>

export function useVideo(slot: VideoSlot, attachment: AttachmentDescriptor, senderId: string) {
  const item = useStreamedAttachment(attachment, senderId)
  const { media } = item
  const { mediaId, bytes, mime } = attachment
  const opened = useMemo(() => {
    if (!media || !isVideoMime(mime)) return new OpenedVideo(slot, null)
    return new OpenedVideo(slot, async (signal, wasAskedFor) => {
      if (bytes > MAX_NOTE_BYTES && !wasAskedFor()) return null
      const video = await storedBlob(media, { mediaId, bytes, mime }, senderId, signal)
      const mayOpen = wasAskedFor() || (await isModest(video)) || wasAskedFor()
      return mayOpen ? URL.createObjectURL(video) : null
    })
  }, [slot, media, mediaId, bytes, mime, senderId])
  useEffect(() => opened.start(), [opened])
  const view = useStore(opened.view)

  /** Downloads first where that is needed, also after a failure: the stored copy may be gone. */
  const fetchAndOpen = async () =>
    ((item.shown === 'ready' && !view.failed) || (await item.download()) === 'ready') && opened.open()

  function judgeSize({ videoWidth, videoHeight }: HTMLVideoElement) {
    if (videoWidth * videoHeight > MAX_UNASKED_PIXELS) opened.giveBackUnasked()
  }

  return { ...item, ...view, opened, fetchAndOpen, judgeSize }
}
