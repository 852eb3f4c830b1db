import { isolate } from '../bidi.ts'

export type WorkLocation =
  { kind: 'home' } | { kind: 'office'; officeId?: string } | { kind: 'away'; place: string; zone?: string }

/** `day` stands for both halves. */
export type WorkDay = Partial<Record<'day' | 'am' | 'pm', WorkLocation | null>>

export interface WorkOffice {
  id: string
  name: string
  zone: string | null
}

export const WORK_LOCATION_GLYPH: Record<WorkLocation['kind'], string> = { home: '🏠', office: '🏢', away: '📍' }

export const workLocationNow = ({ day, am, pm }: WorkDay, hour: number): WorkLocation | null =>
  day ?? (hour < 12 ? am : pm) ?? null

export function workPresenceLabel(location: WorkLocation, offices: readonly WorkOffice[]): string {
  if (location.kind === 'home') return 'Working from home'
  if (location.kind === 'away') return `In ${isolate(location.place)}`
  const office = offices.find(({ id }) => id === location.officeId)
  return office ? `At ${isolate(office.name)}` : 'At the office'
}
