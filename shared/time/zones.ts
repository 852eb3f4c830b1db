// Time zones: their names, and what their clocks show.
import { twoDigits } from '../days.ts'

const MAX_ZONE_FORMATTERS = 600
const MAX_CLOCKS_KEPT = 5000

interface ZonedDateParts {
  year: number
  /** From 1. */
  month: number
  day: number
  hour: number
  minute: number
  second: number
  /** From Sunday as 0. */
  weekday: number
}

interface ZoneFormatter {
  canonical: string
  formatter: Intl.DateTimeFormat
  /** What its clock shows at an instant. A calendar asks for the same days for everyone, and formatting is slow. */
  clocks: Map<number, Readonly<ZonedDateParts>>
}

/** By canonical name, and by every other name that was asked for. Building one is costly. */
const zoneFormatters = new Map<string, ZoneFormatter>()

/** Throws for a name that the platform rejects. */
function partsFormatter(zone: string): ZoneFormatter {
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
  const entry = zoneFormatters.get(canonical) ?? { canonical, formatter: built, clocks: new Map() }
  for (const name of new Set([canonical, zone])) {
    if (zoneFormatters.size >= MAX_ZONE_FORMATTERS) zoneFormatters.clear()
    zoneFormatters.set(name, entry)
  }
  return entry
}

/** Undefined for an empty name, and for one that the platform rejects. */
export function canonicalTimeZone(name?: string | null): string | undefined {
  try {
    return name ? partsFormatter(name).canonical : undefined
  } catch {
    return undefined
  }
}

export const isValidTimeZone = (name: string): boolean => canonicalTimeZone(name) !== undefined

/** A name that the platform rejects compares as itself. */
export const sameZone = (a: string, b: string): boolean =>
  a === b || (canonicalTimeZone(a) ?? a) === (canonicalTimeZone(b) ?? b)

export function deviceTimeZone(): string {
  const reported = new Intl.DateTimeFormat().resolvedOptions().timeZone
  return canonicalTimeZone(reported) ?? (reported || 'UTC')
}

/** For a name from the server, whose zone database may be newer than this device's. */
export const zoneOrDevice = (zone: string | null | undefined): string =>
  zone && isValidTimeZone(zone) ? zone : deviceTimeZone()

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

function readClock(formatter: Intl.DateTimeFormat, ts: number): ZonedDateParts {
  const parts = formatter.formatToParts(ts)
  const read = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find((part) => part.type === type)?.value)
  const [year, month, day] = [read('year'), read('month'), read('day')]
  const weekday = new Date(Date.UTC(year, month - 1, day)).getUTCDay()
  return { year, month, day, hour: read('hour'), minute: read('minute'), second: read('second'), weekday }
}

/** The wall clock in a valid zone. */
export function zonedDateParts(ts: number, zone: string): Readonly<ZonedDateParts> {
  const { formatter, clocks } = partsFormatter(zone)
  const held = clocks.get(ts)
  if (held) return held
  const shown = readClock(formatter, ts)
  if (clocks.size >= MAX_CLOCKS_KEPT) clocks.clear()
  clocks.set(ts, shown)
  return shown
}

/** "YYYY-MM-DD" */
export function calendarDayInZone(ts: number, zone: string): string {
  const { year, month, day } = zonedDateParts(ts, zone)
  return `${year}-${twoDigits(month)}-${twoDigits(day)}`
}

/** "YYYYMMDD", which anchors a weekly series and is never shown. */
export const dayKeyInZone = (ts: number, zone: string): string => calendarDayInZone(ts, zone).replaceAll('-', '')
