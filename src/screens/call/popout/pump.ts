// Sends a video's frames to the viewer as pixels. It runs in a worker: a frame is millions of bytes.
import { fitWithin } from '../../../../shared/fit.ts'
import type { PopoutMessage } from '../../../../shared/popout.ts'

const FPS_CAP = 30
const FRAME_MS = 1000 / FPS_CAP
const MAX_DIM = 1280
/** A frame is 3.7 MB: a viewer that stalls must not have them piled up for it. */
const MAX_FRAMES_IN_FLIGHT = 2

type Frames = ReadableStream<VideoFrame>

/** `port` leads to the viewer, which also gets whatever else the page sends it. `read` ends what was read before. */
export type PumpOrder = { type: 'port'; port: MessagePort } | { type: 'read'; frames: Frames | null } | PopoutMessage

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

const isTurned = (frame: VideoFrame) => 'rotation' in frame && frame.rotation !== 0

function createPixelReader() {
  const context = new OffscreenCanvas(1, 1).getContext('2d', { alpha: false, willReadFrequently: true })

  function draw(frame: VideoFrame, w: number, h: number) {
    if (!context) throw new Error('no canvas')
    const { canvas } = context
    if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h })
    context.drawImage(frame, 0, 0, w, h)
    return context.getImageData(0, 0, w, h).data.buffer
  }

  /** Takes less than half the time of drawing, but can neither scale nor turn. */
  async function copy(frame: VideoFrame, w: number, h: number) {
    const buf = new ArrayBuffer(w * h * 4)
    await frame.copyTo(buf, { format: 'RGBA' })
    return buf
  }

  return async (frame: VideoFrame): Promise<PopoutMessage> => {
    const { displayWidth, displayHeight, visibleRect } = frame
    const { w, h } = fitWithin(displayWidth, displayHeight, MAX_DIM)
    const fits = visibleRect?.width === w && visibleRect.height === h && !isTurned(frame)
    // Not every format of a frame can be copied.
    const copied = fits ? await copy(frame, w, h).catch(() => null) : null
    return { type: 'frame', w, h, buf: copied ?? draw(frame, w, h) }
  }
}

export function createPump(): (order: PumpOrder) => void {
  const pixelsOf = createPixelReader()
  const isDue = createFramePacer()
  let port: MessagePort | null = null
  let inFlight = 0
  let reader: ReadableStreamDefaultReader<VideoFrame> | null = null

  function post(message: PopoutMessage) {
    if (message.type === 'frame') inFlight++
    port?.postMessage(message, message.type === 'frame' ? [message.buf] : [])
  }

  function takePort(next: MessagePort) {
    port?.close()
    port = next
    inFlight = 0
    // The viewer sends nothing but its answer to each frame.
    port.onmessage = () => void inFlight--
  }

  async function pass(frame: VideoFrame, isCurrent: () => boolean) {
    try {
      if (!port || inFlight >= MAX_FRAMES_IN_FLIGHT || !isCurrent() || !isDue(performance.now())) return
      const picture = await pixelsOf(frame)
      if (isCurrent()) post(picture)
    } finally {
      frame.close()
    }
  }

  async function read(frames: Frames | null) {
    // Rejects only with the error that has already ended the reading.
    reader?.cancel().catch(() => {})
    const mine = frames?.getReader() ?? null
    reader = mine
    if (!mine) return
    const isCurrent = () => reader === mine
    try {
      for (let next = await mine.read(); !next.done; next = await mine.read()) await pass(next.value, isCurrent)
    } catch (error) {
      console.warn('[popout] the video could not be read', error)
    }
    if (!isCurrent()) return
    post({ type: 'end' })
    void read(null)
  }

  return (order) => {
    if (order.type === 'port') takePort(order.port)
    else if (order.type === 'read') void read(order.frames)
    else post(order)
  }
}
