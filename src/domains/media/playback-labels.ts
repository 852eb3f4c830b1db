import { twoDigits } from '../../../shared/days.ts'

/** "1:01", from an hour on "1:02:05"; nothing for a length that isn't known. */
export function formatVideoDuration(ms: number | undefined): string | undefined {
  if (!ms || ms < 0 || !Number.isFinite(ms)) return undefined
  const total = Math.round(ms / 1000)
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = twoDigits(total % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`
}

export const playbackRateLabel = (rate: number): string => `${rate}×`
