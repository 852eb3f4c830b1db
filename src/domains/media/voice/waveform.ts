// A voice note's waveform: one character of the URL-safe base64 alphabet for each bar.
import { WAVEFORM_RE } from '../../../../shared/media/attachments.ts'

const B64URL = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'
const WAVEFORM_BARS = 64
const WAVEFORM_LEVELS = B64URL.length
const TOP_LEVEL = WAVEFORM_LEVELS - 1
const SILENCE_PEAK = 0.02 // a quieter note is drawn low, not stretched to full height
const MIN_BAR = 0.06

/** Held within 0 and 1; what isn't a finite number counts as 0. */
export const toFraction = (value: number): number => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0)

function peakOfBucket(levels: readonly number[], bars: number, bar: number): number {
  const start = Math.floor((bar * levels.length) / bars)
  const end = Math.max(start + 1, Math.floor(((bar + 1) * levels.length) / bars))
  return Math.max(0, ...levels.slice(start, end))
}

function interpolated(levels: readonly number[], bars: number, bar: number): number {
  const position = (bar * (levels.length - 1)) / (bars - 1)
  const low = levels[Math.floor(position)] ?? 0
  const high = levels[Math.floor(position) + 1] ?? low
  return low + (high - low) * (position % 1)
}

export function resampleWaveform(levels: readonly number[], bars: number): number[] {
  if (levels.length === 0) return []
  const heightOf = levels.length >= bars ? peakOfBucket : interpolated
  return Array.from({ length: bars }, (_, bar) => heightOf(levels, bars, bar))
}

export function waveformFromLevels(levels: readonly number[]): string | undefined {
  const bars = resampleWaveform(levels.map(toFraction), WAVEFORM_BARS)
  if (bars.length === 0) return undefined
  const peak = Math.max(...bars)
  const fullHeight = peak >= SILENCE_PEAK ? peak : 1
  return bars.map((bar) => B64URL[Math.round((bar / fullHeight) * TOP_LEVEL)]).join('')
}

export const decodeWaveform = (text = ''): number[] | null =>
  WAVEFORM_RE.test(text) ? [...text].map((level) => Math.max(MIN_BAR, B64URL.indexOf(level) / TOP_LEVEL)) : null
