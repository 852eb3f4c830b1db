import { VIDEO_NOTE_MAX_MS, VOICE_NOTE_MAX_MS } from '../../../../shared/limits.ts'
import type { RecordedNote } from '../prepared.ts'

export type NoteKind = RecordedNote['kind']

const VOICE_MIME = 'audio/webm;codecs=opus'
const VIDEO_MIME = 'video/webm;codecs=vp8,opus'

export const NOTE_FORMATS = {
  voice: {
    mime: 'audio/webm',
    maxMs: VOICE_NOTE_MAX_MS,
    recorder: { mimeType: VOICE_MIME, audioBitsPerSecond: 32_000 },
  },
  videonote: {
    mime: 'video/webm',
    maxMs: VIDEO_NOTE_MAX_MS,
    recorder: {
      mimeType: VIDEO_MIME,
      audioBitsPerSecond: 48_000,
      videoBitsPerSecond: 1_000_000,
      videoKeyFrameIntervalDuration: 1000, // a player can seek only to key frames
    },
  },
} as const

export const canRecord = (kind: NoteKind): boolean =>
  typeof MediaRecorder !== 'undefined' && MediaRecorder.isTypeSupported(NOTE_FORMATS[kind].recorder.mimeType)
