// How long a custom status or a Busy lasts.
import type { CustomStatus } from '../../../../shared/frames/index.ts'

const MINUTE_MS = 60_000

export const CUSTOM_STATUS_PLACEMENT =
  'Shown under your name in place of Online or Away. Your coloured dot doesn’t change.'

/**
 * `minutes: null` stands for no end. The others must stay in rising order, since
 * `presetFromExpiry` settles a tie by position.
 */
export const STATUS_DURATIONS = [
  { id: 'never', label: 'Don’t clear', short: 'Never', minutes: null },
  { id: '30m', label: '30 minutes', short: '30 min', minutes: 30 },
  { id: '1h', label: '1 hour', short: '1 hr', minutes: 60 },
  { id: '4h', label: '4 hours', short: '4 hr', minutes: 240 },
  { id: '1d', label: '24 hours', short: '24 hr', minutes: 1440 },
] as const

/**
 * Null for `never`, and for an unknown id too.
 */
export function expiryFromPreset(id: string, now: number): number | null {
  const minutes = STATUS_DURATIONS.find((preset) => preset.id === id)?.minutes
  return minutes ? now + minutes * MINUTE_MS : null
}

/** The preset nearest to the time that is left; of two as near, the shorter. */
export function presetFromExpiry(expiresAt: number | null | undefined, now: number): string {
  if (!expiresAt) return 'never'
  // `never` is infinitely far from a real end, so any timed preset beats it.
  const distance = ({ id }: { id: string }) => Math.abs((expiryFromPreset(id, now) ?? Infinity) - expiresAt)
  // The strict `<` keeps the earlier preset on a tie: 45 minutes lie 15 from both `30m` and `1h`,
  // and `30m` stays.
  return STATUS_DURATIONS.reduce((nearest, preset) => (distance(preset) < distance(nearest) ? preset : nearest)).id
}

const counted = (count: number, unit: string) => `${count} ${unit}${count === 1 ? '' : 's'}`

/** Empty without an end, or once it has passed. */
export function clearsInHint(expiresAt: number | null | undefined, now: number): string {
  if (!expiresAt || expiresAt <= now) return ''
  // Kept as a fraction, so each unit is rounded once from the exact value. 59.5 minutes round to
  // 60, which is no longer below the limit, and read "about 1 hour".
  const left = (expiresAt - now) / MINUTE_MS
  if (left < 1) return 'Clears in under a minute'

  const minutes = Math.round(left)
  if (minutes < 60) return `Clears in ${counted(minutes, 'minute')}`
  const hours = Math.round(left / 60)
  // 23.5 hours round to 24 and so switch to days: 1410 / 1440 rounds to 1.
  return `Clears in about ${hours < 24 ? counted(hours, 'hour') : counted(Math.round(left / 1440), 'day')}`
}

export const customStatusExpiryHint = (status: CustomStatus | null | undefined, now: number): string =>
  clearsInHint(status?.expiresAt, now)
