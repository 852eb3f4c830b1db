import { errorText } from '../../../../shared/errors.ts'
import { type VideoLook, videoLook } from '../../../../shared/media/attachments.ts'
import { drawWithin, encode } from './surface.ts'
import { computeThumbhash } from './thumbhash.ts'

const PROBE_TIMEOUT_MS = 8000
const SEEK_TIMEOUT_MS = 2000
const FRAME_AT_S = 0.5 // the very first frame is often black
const POSTER_MAX_DIM = 320
const POSTER_QUALITY = 0.8

interface VideoProbe {
  look: VideoLook
  /** An object URL, which the caller must revoke. */
  posterUrl?: string
}

/** False after an error, or when the time is up. */
const reaches = (video: HTMLVideoElement, event: 'loadeddata' | 'seeked', timeoutMs: number) =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => resolve(false), timeoutMs)
    for (const type of [event, 'error']) {
      video.addEventListener(type, () => {
        clearTimeout(timer)
        resolve(type === event)
      })
    }
  })

async function frameUrl(video: HTMLVideoElement) {
  const frame = drawWithin(video, video.videoWidth, video.videoHeight, POSTER_MAX_DIM)
  const jpeg = frame && (await encode(frame.canvas, 'image/jpeg', POSTER_QUALITY))
  return jpeg ? URL.createObjectURL(jpeg) : undefined
}

async function probe(video: HTMLVideoElement): Promise<VideoProbe | null> {
  if (!(await reaches(video, 'loadeddata', PROBE_TIMEOUT_MS))) return null
  const { videoWidth: w, videoHeight: h, duration } = video
  if (!w || !h) return null
  const durationMs = Number.isFinite(duration) ? Math.round(duration * 1000) : undefined
  if (durationMs) {
    video.currentTime = Math.min(FRAME_AT_S, duration / 2)
    await reaches(video, 'seeked', SEEK_TIMEOUT_MS) // after a slow seek, the frame at hand will do
  }
  const look = videoLook({ w, h, durationMs, blurhash: computeThumbhash(video, w, h) })
  return { look, posterUrl: await frameUrl(video) }
}

/** Null for a video that can't be played here. */
export async function probeVideo(file: Blob): Promise<VideoProbe | null> {
  const src = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto', src })
  try {
    return await probe(video)
  } catch (error) {
    console.warn('[media] video unreadable:', errorText(error))
    return null
  } finally {
    video.removeAttribute('src')
    video.load() // frees the decoder
    URL.revokeObjectURL(src)
  }
}
