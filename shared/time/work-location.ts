// The places where people work, and how they read.
import { isolate } from '../bidi.ts'
import { memberLocalTime } from './working-hours.ts'
import { isValidTimeZone, zonedDateParts } from './zones.ts'

/**
 * An away place carries its own zone, while an office gets its zone through `officeId`. Both are
 * optional, so either kind can lack a known zone.
 */
export type WorkLocation =
  { kind: 'home' } | { kind: 'office'; officeId?: string } | { kind: 'away'; place: string; zone?: string }

/** `day` stands for both halves, which are then null. Equal halves are always folded into it. */
export type WorkDay = Readonly<Record<'day' | 'am' | 'pm', WorkLocation | null>>

/**
 * A null zone means that no local time can be told for this office.
 */
export interface WorkOffice {
  id: string
  name: string
  zone: string | null
}

/**
 * Keyed by every kind, so a new kind does not compile until it has a glyph.
 */
export const WORK_LOCATION_GLYPH: Record<WorkLocation['kind'], string> = { home: '🏠', office: '🏢', away: '📍' }

export const WORK_LOCATION_PART_LABEL = { day: 'All day', am: 'Morning', pm: 'Afternoon' } as const

/**
 * Null for home and away, and for an office whose id is missing or not in the list.
 */
const officeOf = (location: WorkLocation, offices: readonly WorkOffice[]): WorkOffice | null =>
  (location.kind === 'office' && offices.find(({ id }) => id === location.officeId)) || null

/**
 * The place comes back as it was written. `placeLocalTimeLabel` isolates it before putting it in a
 * sentence.
 */
export function workLocationLabel(location: WorkLocation, offices: readonly WorkOffice[]): string {
  if (location.kind === 'home') return 'Home'
  return location.kind === 'away' ? location.place : (officeOf(location, offices)?.name ?? 'Office')
}

/**
 * Home ends up null as well, because `officeOf` finds nothing for it.
 */
const workLocationZone = (location: WorkLocation, offices: readonly WorkOffice[]): string | null =>
  (location.kind === 'away' ? location : officeOf(location, offices))?.zone ?? null

/** "14:05 in Lisbon" */
const placeLocalTimeLabel = (ts: number, zone: string, place: string): string | null =>
  isValidTimeZone(zone) ? `${memberLocalTime(zone, ts)} in ${isolate(place)}` : null

/**
 * The day of the month is included because zones 24 hours apart, such as Honolulu and Kiritimati,
 * show the same time on different days.
 */
const clockFace = (ts: number, zone: string) => `${zonedDateParts(ts, zone).day} ${memberLocalTime(zone, ts)}`

/** Null when the place has no known zone, or its clock shows the same as the viewer's. */
export function placeTimeIfDifferent(
  ts: number,
  location: WorkLocation,
  offices: readonly WorkOffice[],
  viewerZone: string,
): string | null {
  const zone = workLocationZone(location, offices)
  if (!zone || !isValidTimeZone(zone)) return null
  // An invalid viewer zone skips the comparison, as `zonedDateParts` throws for one, and the label
  // is shown.
  if (isValidTimeZone(viewerZone) && clockFace(ts, zone) === clockFace(ts, viewerZone)) return null
  return placeLocalTimeLabel(ts, zone, workLocationLabel(location, offices))
}

/**
 * The whole day wins. Otherwise hour 11 reads the morning and 12 the afternoon, and an empty half
 * does not borrow from the other.
 */
export const workLocationNow = ({ day, am, pm }: Partial<WorkDay>, hour: number): WorkLocation | null =>
  day ?? (hour < 12 ? am : pm) ?? null

/**
 * An office that cannot be found still gets a phrase, only without a name.
 */
export function workPresenceLabel(location: WorkLocation, offices: readonly WorkOffice[]): string {
  if (location.kind === 'home') return 'Working from home'
  if (location.kind === 'away') return `In ${isolate(location.place)}`
  const office = officeOf(location, offices)
  return office ? `At ${isolate(office.name)}` : 'At the office'
}
