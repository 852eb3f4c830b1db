// Lengths of time and times of day, as texts.
import { twoDigits } from '../days.ts'
import type { DayBlock, DayBlocks } from '../frames/index.ts'
import { MINUTES_PER_DAY } from './limits.ts'

/** "45m", "8h" or "1h 30m", without a sign. */
export function formatMinutes(total: number): string {
  const whole = Math.abs(Math.round(total))
  const [hours, minutes] = [Math.floor(whole / 60), whole % 60]
  if (hours === 0) return `${minutes}m`
  return minutes === 0 ? `${hours}h` : `${hours}h ${minutes}m`
}

/** "+1h 30m", "−45m" or "0m" */
export function signedMinutes(total: number): string {
  if (total === 0) return formatMinutes(total)
  return (total > 0 ? '+' : '−') + formatMinutes(total)
}

/** The end of the day is "24:00". */
export function minutesToHhmm(minute: number): string {
  const held = Math.min(Math.max(Math.round(minute), 0), MINUTES_PER_DAY)
  return `${twoDigits(Math.floor(held / 60))}:${twoDigits(held % 60)}`
}

/** Reads "7:05" or "24:00" as a minute of the day. */
export function parseHhmm(text: string): number | null {
  const match = /^(\d\d?):([0-5]\d)$/.exec(text.trim())
  if (!match) return null
  const minute = Number(match[1]) * 60 + Number(match[2])
  return minute <= MINUTES_PER_DAY ? minute : null
}

/** "09:00–12:30" */
export const formatBlockRange = ({ startMinute, minutes }: DayBlock): string =>
  `${minutesToHhmm(startMinute)}–${minutesToHhmm(startMinute + minutes)}`

export const formatDayBlocks = (blocks: DayBlocks): string => blocks.map(formatBlockRange).join(', ')

export const dayHoursText = (blocks: DayBlocks): string => formatDayBlocks(blocks) || 'not working'

/** At most two decimals: "38.5" */
export const minutesToHours = (minutes: number): string => String(Math.round((minutes * 100) / 60) / 100)

/** The empty text counts as 0. */
export const hoursToMinutes = (hours: string): number => Math.round(Number(hours) * 60)
