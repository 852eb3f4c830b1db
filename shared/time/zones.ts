// Time zones: their names, and what their clocks show.
import { twoDigits } from '../days.ts'

const MAX_ZONE_FORMATTERS = 600

/** By canonical name. Building one is costly. */
const zoneFormatters = new Map<string, Intl.DateTimeFormat>()

/** Throws for a name that the platform rejects. */
function partsFormatter(zone: string): Intl.DateTimeFormat {
  const held = zoneFormatters.get(zone)
  if (held) return held
  const built = new Intl.DateTimeFormat('en-US', {
    timeZone: zone,
    hourCycle: 'h23', // a plain 24-hour clock reads midnight as hour 24 on some platforms
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  })
  const canonical = built.resolvedOptions().timeZone
  const known = zoneFormatters.get(canonical)
  if (known) return known
  if (zoneFormatters.size >= MAX_ZONE_FORMATTERS) zoneFormatters.clear()
  zoneFormatters.set(canonical, built)
  return built
}

/** Undefined for an empty name, and for one that the platform rejects. */
export function canonicalTimeZone(name?: string | null): string | undefined {
  try {
    return name ? partsFormatter(name).resolvedOptions().timeZone : undefined
  } catch {
    return undefined
  }
}

export const isValidTimeZone = (name: string): boolean => canonicalTimeZone(name) !== undefined

export function deviceTimeZone(): string {
  const reported = new Intl.DateTimeFormat().resolvedOptions().timeZone
  return canonicalTimeZone(reported) ?? (reported || 'UTC')
}

function platformZones(): string[] {
  try {
    return Intl.supportedValuesOf('timeZone')
  } catch {
    return []
  }
}

/** Sorted, and always with `include`, so that a picker can show its current choice. Chromium's own list lacks UTC. */
export const listTimeZones = (include?: string | null): string[] =>
  [...new Set([...platformZones(), 'UTC', include || 'UTC'])].sort((a, b) => a.localeCompare(b))

/** The wall clock in a valid zone. `month` counts from 1, `weekday` from Sunday as 0. */
export function zonedDateParts(ts: number, zone: string) {
  const parts = partsFormatter(zone).formatToParts(ts)
  const read = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find((part) => part.type === type)?.value)
  const [year, month, day] = [read('year'), read('month'), read('day')]
  const weekday = new Date(Date.UTC(year, month - 1, day)).getUTCDay()
  return { year, month, day, hour: read('hour'), minute: read('minute'), second: read('second'), weekday }
}

/** "YYYY-MM-DD" */
export function calendarDayInZone(ts: number, zone: string): string {
  const { year, month, day } = zonedDateParts(ts, zone)
  return `${year}-${twoDigits(month)}-${twoDigits(day)}`
}
