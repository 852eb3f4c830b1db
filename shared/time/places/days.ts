// Where one person works on one day, and how its parts fold together.
import type { WorkLocationPart } from '../../frames/index.ts'
import type { WorkDay, WorkLocation } from '../work-location.ts'

const WORK_LOCATION_PARTS = ['day', 'am', 'pm'] as const

export const EMPTY_WORK_DAY: WorkDay = { day: null, am: null, pm: null }

export interface PartAt {
  part: WorkLocationPart
  location: WorkLocation
}

export function sameWorkLocation(a: WorkLocation | null, b: WorkLocation | null): boolean {
  if (a?.kind === 'office' && b?.kind === 'office') return a.officeId === b.officeId
  if (a?.kind === 'away' && b?.kind === 'away') return a.place === b.place && a.zone === b.zone
  return a?.kind === b?.kind
}

export const sameWorkDay = (a: WorkDay, b: WorkDay): boolean =>
  WORK_LOCATION_PARTS.every((part) => sameWorkLocation(a[part], b[part]))

/** Null clears the part. */
export function applyWorkLocationToDay(day: WorkDay, part: WorkLocationPart, location: WorkLocation | null): WorkDay {
  if (part === 'day') return { ...EMPTY_WORK_DAY, day: location }
  const am = part === 'am' ? location : (day.day ?? day.am)
  const pm = part === 'pm' ? location : (day.day ?? day.pm)
  return sameWorkLocation(am, pm) ? { ...EMPTY_WORK_DAY, day: am } : { day: null, am, pm }
}

/** Of two that name the same part, the later counts. */
export const foldWorkDay = (parts: readonly PartAt[], base = EMPTY_WORK_DAY): WorkDay =>
  parts.reduce((day, { part, location }) => applyWorkLocationToDay(day, part, location), base)

/** The parts that are set. */
export const workDayParts = (day: WorkDay): PartAt[] =>
  WORK_LOCATION_PARTS.flatMap((part) => {
    const location = day[part]
    return location ? { part, location } : []
  })

export const overlayWorkDay = (base: WorkDay, top: WorkDay): WorkDay => foldWorkDay(workDayParts(top), base)

const isRemoteWork = (location: WorkLocation | null): boolean => location !== null && location.kind !== 'office'

/** 0, 0.5 or 1. */
export const remoteShareOf = ({ day, am, pm }: WorkDay): number =>
  [day ?? am, day ?? pm].filter(isRemoteWork).length / 2

/** An office that isn't among the live ones becomes one without a name. */
export const atLiveOffice = (location: WorkLocation, live: ReadonlySet<string>): WorkLocation =>
  location.kind === 'office' && location.officeId && !live.has(location.officeId) ? { kind: 'office' } : location
