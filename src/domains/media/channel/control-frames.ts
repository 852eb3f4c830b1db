// The text messages of a file's data channel. Its binary messages are the file's bytes, in order and without a header.
import { isRecord, parseJson } from '../../../../shared/json.ts'

export interface MetaFrame {
  t: 'meta'
  transferId: string
  size: number
  sha256: string
  name?: string
  mime?: string
}

export type ControlFrame =
  | MetaFrame
  /** The first says where to begin. Each later one says how much the receiver has written. */
  | { t: 'resume'; offset: number }
  | { t: 'eof' | 'done' }
  | { t: 'abort'; reason?: string }

const KNOWN_ABORT_REASONS = ['connection', 'protocol', 'hash-mismatch', 'finalize-failed', 'aborted', 'rejected']

/** The peer's own words never reach the screen. */
export const abortReasonLabel = (reason: string): string => (KNOWN_ABORT_REASONS.includes(reason) ? reason : 'other')

const textOrNone = (value: unknown) => (typeof value === 'string' ? value : undefined)
const isAmount = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0

export const encodeControlFrame = (frame: ControlFrame): string => JSON.stringify(frame)

/** Returns null for a malformed frame. */
export function decodeControlFrame(text: string): ControlFrame | null {
  const frame = parseJson(text)
  if (!isRecord(frame)) return null
  const { t, transferId, size, sha256, offset } = frame
  switch (t) {
    case 'meta':
      if (typeof transferId !== 'string' || !isAmount(size) || typeof sha256 !== 'string') return null
      return { t, transferId, size, sha256, name: textOrNone(frame.name), mime: textOrNone(frame.mime) }
    case 'resume':
      return isAmount(offset) && Number.isInteger(offset) ? { t, offset } : null
    case 'eof':
    case 'done':
      return { t }
    case 'abort':
      return { t, reason: textOrNone(frame.reason) }
    default:
      return null
  }
}
