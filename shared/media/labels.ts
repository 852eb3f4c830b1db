/*
 * Formats byte counts and video lengths as short texts for display.
 */
import { twoDigits } from '../days.ts'

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

export function formatBytes(count: number): string {
  if (!Number.isFinite(count) || count <= 0) return '0 B'
  let value = count
  let unit = 0
  for (; value >= 1024 && unit < UNITS.length - 1; unit++) value /= 1024
  // One decimal below 100, none from there on: 1536 gives "1.5 KB", 102400 gives "100 KB".
  return `${unit === 0 || value >= 100 ? Math.round(value) : Math.round(value * 10) / 10} ${UNITS[unit]}`
}

/** "1:01", from an hour on "1:02:05"; nothing for a length that isn't known. */
export function formatVideoDuration(ms: number | undefined): string | undefined {
  if (!ms || ms < 0 || !Number.isFinite(ms)) return undefined
  // Rounds before splitting, so 59,999 ms becomes "1:00" and not "0:60".
  const total = Math.round(ms / 1000)
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = twoDigits(total % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`
}
