import type { PopoutMessage } from '../../../../shared/popout.ts'

const FPS_CAP = 30
const FRAME_MS = 1000 / FPS_CAP
const MAX_DIM = 1280

// Chromium offers it to pages, but the standard's types don't know it there.
declare const MediaStreamTrackProcessor: new (init: {
  track: MediaStreamTrack
}) => { readable: ReadableStream<VideoFrame> }

export const canReadFrames = () => typeof MediaStreamTrackProcessor === 'function'

export function fitWithin(w: number, h: number, max: number): { w: number; h: number } {
  const scale = Math.min(1, max / Math.max(w, h))
  return { w: Math.max(1, Math.round(w * scale)), h: Math.max(1, Math.round(h * scale)) }
}

/**
 * The returned function says whether a frame may go now. It keeps a schedule: measuring from the last sent frame would
 * drop every frame that jitter brings a little early.
 */
export function createFramePacer(): (now: number) => boolean {
  let due = Number.NEGATIVE_INFINITY
  return (now) => {
    if (now < due) return false
    due = Math.max(due + FRAME_MS, now)
    return true
  }
}

export interface FrameOutlet {
  /** False while the viewer is missing or behind. */
  ready(): boolean
  post(message: PopoutMessage): void
}

function pixelsOf(frame: VideoFrame, context: OffscreenCanvasRenderingContext2D): PopoutMessage {
  const { w, h } = fitWithin(frame.displayWidth, frame.displayHeight, MAX_DIM)
  const { canvas } = context
  if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h })
  context.drawImage(frame, 0, 0, w, h)
  return { type: 'frame', w, h, buf: context.getImageData(0, 0, w, h).data.buffer }
}

/** Sends the track's frames as pixels. Returns the function that stops it; the call's own track goes on. */
export function startPump(source: MediaStreamTrack, outlet: FrameOutlet): () => void {
  const track = source.clone()
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
  const context = new OffscreenCanvas(1, 1).getContext('2d', { alpha: false, willReadFrequently: true })
  const isDue = createFramePacer()
  let stopped = false

  function stop() {
    stopped = true
    // Rejects only with the error that has already ended the reading.
    reader.cancel().catch(() => {})
    track.stop()
  }

  async function pump() {
    for (let read = await reader.read(); !read.done; read = await reader.read()) {
      try {
        if (!stopped && context && outlet.ready() && isDue(performance.now()))
          outlet.post(pixelsOf(read.value, context))
      } finally {
        read.value.close()
      }
    }
  }

  pump()
    .catch((error) => console.warn('[popout] the video could not be read', error))
    .finally(() => {
      if (!stopped) outlet.post({ type: 'end' })
      stop()
    })
  return stop
}
