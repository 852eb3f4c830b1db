// What a controller sends over a peer's `control` data channel, which loses and reorders messages.
import { isRecord } from '../json.ts'

/** Points are fractions of the shared picture, wheel turns are 120 to a notch, `vk` is a Windows virtual key. */
export type ControlInputFrame = (
  | { t: 'move'; x: number; y: number }
  | { t: 'btn'; b: number; down: boolean; x: number; y: number }
  | { t: 'wheel'; dy: number; dx: number }
  | { t: 'key'; vk: number; down: boolean; ext: boolean }
  | { t: 'text'; ch: string }
) & {
  /** Counts the sender's frames. A peer may leave it out. */
  n?: number
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)

/** Checks types only: ranges are the input gate's business. */
export function readControlInput(value: unknown): ControlInputFrame | null {
  if (!isRecord(value)) return null
  const { t, x, y, b, dy, dx, vk, ch } = value
  const [down, ext] = [Boolean(value.down), Boolean(value.ext)]
  const n = isNumber(value.n) ? value.n : undefined
  if (t === 'move' && isNumber(x) && isNumber(y)) return { t, x, y, n }
  if (t === 'btn' && isNumber(b) && isNumber(x) && isNumber(y)) return { t, b, down, x, y, n }
  if (t === 'wheel' && isNumber(dy) && isNumber(dx)) return { t, dy, dx, n }
  if (t === 'key' && isNumber(vk)) return { t, vk, down, ext, n }
  if (t === 'text' && typeof ch === 'string') return { t, ch, n }
  return null
}
