// A device's name is shown when a person decides whether to trust it, so it may hold nothing invisible.

import { wellFormed } from './bytes.ts'
import { SECRET_DEVICE_LABEL_MAX } from './limits.ts'

type Ranges = readonly (readonly [first: number, last?: number])[]

/**
 * Controls, fillers, zero-width and direction characters. U+200D lies in 0x200b to 0x200f, so
 * emoji joined by it are refused too.
 */
const FORBIDDEN: Ranges = [
  [0x0000, 0x001f],
  [0x007f, 0x009f],
  [0x00ad],
  [0x034f],
  [0x061c],
  [0x115f, 0x1160],
  [0x17b4, 0x17b5],
  [0x180b, 0x180f],
  [0x200b, 0x200f],
  [0x2028, 0x202e],
  [0x2060, 0x206f],
  [0x2800],
  [0x3164],
  [0xfeff],
  [0xffa0],
  [0xfff0, 0xfffc],
  [0x1bca0, 0x1bca3],
  [0x1d173, 0x1d17a],
  [0xe0000, 0xe007f],
]

const COMBINING_MARKS: Ranges = [
  [0x0300, 0x036f],
  [0x1ab0, 0x1aff],
  [0x1dc0, 0x1dff],
  [0x20d0, 0x20ff],
  [0xfe20, 0xfe2f],
]

const VARIATION_SELECTORS: Ranges = [
  [0xfe00, 0xfe0f],
  [0xe0100, 0xe01ef],
]

/**
 * Both ends are included, and a range with one number covers just that point.
 */
const within = (ranges: Ranges) => (point: number) =>
  ranges.some(([first, last = first]) => point >= first && point <= last)

const forbiddenLabelChar = within(FORBIDDEN)
const isCombiningMark = within(COMBINING_MARKS)
const isVariationSelector = within(VARIATION_SELECTORS)

const codePoints = (text: string) => Array.from(text, (char) => char.codePointAt(0) ?? 0)

const isBase = (point: number) => !isVariationSelector(point) && !/\s/.test(String.fromCodePoint(point))

/**
 * A variation selector needs a visible character right before it, so neither a space nor another
 * selector will do. A combining mark is refused only at the start, where it has nothing to sit on.
 */
function fitsAfter(previous: number | undefined, point: number): boolean {
  if (forbiddenLabelChar(point)) return false
  if (isVariationSelector(point)) return previous !== undefined && isBase(previous)
  return previous !== undefined || !isCombiningMark(point)
}

export function isSecretLabel(value: unknown): value is string {
  if (typeof value !== 'string' || !wellFormed(value) || value.trim() === '') return false
  const points = codePoints(value)
  return points.length <= SECRET_DEVICE_LABEL_MAX && points.every((point, at) => fitsAfter(points[at - 1], point))
}

/** An acceptable label made from any input, or the fallback. */
export function secretLabelOf(value: unknown, fallback: string): string {
  if (typeof value !== 'string') return fallback
  // Whitespace is collapsed before the filter runs. Otherwise a line break would be dropped as a
  // control character and "My\nPC" would become "MyPC".
  const kept = codePoints(value.replace(/\s+/g, ' ').trim())
    .filter((point) => !forbiddenLabelChar(point) && !isVariationSelector(point))
    .slice(0, SECRET_DEVICE_LABEL_MAX)
  // Filtering and cutting can leave a space at either end, hence the second trim.
  const label = String.fromCodePoint(...kept).trim()
  // This still catches what filtering leaves in place: an empty text, a leading combining mark or
  // a lone surrogate.
  return isSecretLabel(label) ? label : fallback
}
