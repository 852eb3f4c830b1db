// Attachments in every state, with pictures that are painted here.
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { computeThumbhash } from '../../../src/domains/media/prepare/thumbhash.ts'
import type { LoadOutcome } from '../../../src/domains/media/prepared.ts'
import { described, playedMedia } from '../../../src/domains/media/viewing/test-media.ts'
import { waveformFromLevels } from '../../../src/domains/media/voice/waveform.ts'

export const media = playedMedia()

/** "stored", a download's share, or how a load ends. Without one, nothing has happened yet. */
type Fate = 'stored' | number | LoadOutcome | undefined

let count = 0

function paint(w: number, h: number, hue: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(w, h)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  const sky = context.createLinearGradient(0, 0, 0, h)
  sky.addColorStop(0, `hsl(${hue} 55% 45%)`)
  sky.addColorStop(1, `hsl(${hue + 70} 80% 78%)`)
  context.fillStyle = sky
  context.fillRect(0, 0, w, h)
  context.fillStyle = '#fff6d8'
  context.arc(w * 0.65, h * 0.45, Math.min(w, h) / 7, 0, 7)
  context.fill()
  context.fillStyle = `hsl(${hue} 45% 22%)`
  context.fillRect(0, h * 0.7, w, h)
  return canvas
}

export function sample(fate: Fate, fields: Partial<AttachmentDescriptor> = {}, bytes?: Blob): AttachmentDescriptor {
  const mediaId = `sample${++count}`
  const { w = 1200, h = 800 } = fields
  const canvas = paint(w, h, count * 47)
  if (fate === 'stored') media.stored.set(mediaId, bytes ?? pngOf(canvas))
  else if (typeof fate === 'number') media.progress.set(mediaId, fate)
  else if (fate) media.outcomes.set(mediaId, { outcome: fate })
  const blurhash = computeThumbhash(canvas, w, h)
  return described(mediaId, { name: 'Harbour at dusk.png', bytes: bytes?.size ?? 4_800_000, w, h, blurhash, ...fields })
}

function pngOf(source: OffscreenCanvas): Blob {
  const canvas = Object.assign(document.createElement('canvas'), { width: source.width, height: source.height })
  canvas.getContext('2d')?.drawImage(source, 0, 0)
  return new Blob([Uint8Array.from(atob(canvas.toDataURL().split(',')[1] ?? ''), (byte) => byte.charCodeAt(0))], {
    type: 'image/png',
  })
}

const speech = waveformFromLevels(
  Array.from({ length: 64 }, (_, at) => Math.abs(Math.sin(at / 4) * Math.cos(at * 1.7))),
)

export const FILE = { kind: 'file', mime: 'application/pdf', name: 'Tide tables 2026.pdf' } as const
export const VIDEO = {
  kind: 'video',
  mime: 'video/webm',
  name: 'Launch day.webm',
  durationMs: 83_000,
  w: 1280,
  h: 720,
} as const
export const VOICE = { kind: 'voice', mime: 'audio/webm', durationMs: 42_000, waveform: speech } as const
export const VIDEO_NOTE = { kind: 'videonote', mime: 'video/webm', durationMs: 12_000, w: 480, h: 480 } as const
