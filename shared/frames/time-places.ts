// Where people work: marks on days, usual weeks and offices. `appliedNonce` is sent to the writer only.
import { isRecord } from '../json.ts'
import type { WorkLocation, WorkOffice } from '../time/work-location.ts'
import {
  type FrameTable,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  recordOf,
  text,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'
import { DAY_RANGE, type InCompany } from './time-readers.ts'
import type { WorkLimit } from './time-records.ts'

export type WorkLocationPart = 'day' | 'am' | 'pm'

/** That part of every day of the range is spent at the location. */
export interface WorkLocationSpan {
  fromDay: string
  toDay: string
  part: WorkLocationPart
  location: WorkLocation
}

/** A usual week knows no place but home and the offices. */
export type WorkPatternLocation = Exclude<WorkLocation, { kind: 'away' }>

export interface WorkPatternEntry {
  /** Sunday is 0. */
  weekday: number
  part: WorkLocationPart
  location: WorkPatternLocation
}

const part = oneOf('day', 'am', 'pm')
const weekday: Reader<number> = (value) => [0, 1, 2, 3, 4, 5, 6].find((number) => number === value) ?? UNSOUND

const home = recordOf({ kind: oneOf('home') })
const office = recordOf<{ kind: 'office'; officeId?: string }>({ kind: oneOf('office'), officeId: optional(id) })
const away = recordOf<Extract<WorkLocation, { kind: 'away' }>>({
  kind: oneOf('away'),
  place: (place) => (place === '' ? UNSOUND : text(place)),
  zone: optional(text),
})

const patternLocation: Reader<WorkPatternLocation> = (value) =>
  isRecord(value) && value.kind === 'home' ? home(value) : office(value)

const location: Reader<WorkLocation> = (value) =>
  isRecord(value) && value.kind === 'away' ? away(value) : patternLocation(value)

const spans = listOf(recordOf<WorkLocationSpan>({ ...DAY_RANGE, part, location }))
const days = listOf(recordOf<WorkPatternEntry>({ weekday, part, location: patternLocation }))
const offices = uniqueListOf(recordOf<WorkOffice>({ id, name: text, zone: orElse(text, null) }), 'id')

export interface WorkLocationWrite {
  fromDay: string
  toDay: string
  part: WorkLocationPart
  /** Null clears. */
  location: WorkLocation | null
}

export interface WorkOfficeWrite {
  /** Absent for a new office. */
  officeId?: string
  name: string
  zone: string | null
}

export type WorkPlaceClientFrame = InCompany<
  | { type: 'work-locations-req'; fromDay: string; toDay: string }
  | { type: 'work-offices-req' }
  | { type: 'work-patterns-req' }
  | ({ type: 'work-location-set'; nonce: string } & WorkLocationWrite)
  /** No days clear the usual week. */
  | { type: 'work-pattern-set'; nonce: string; days: readonly WorkPatternEntry[] }
  | ({ type: 'work-office-set'; nonce: string } & WorkOfficeWrite)
  | { type: 'work-office-delete'; nonce: string; officeId: string }
  /** Both are answered by the community's record. */
  | { type: 'work-locations-policy-set'; nonce: string; enabled: boolean }
  | { type: 'work-limit-set'; nonce: string; limit: WorkLimit | null }
>

export const WORK_PLACE_FRAMES = {
  'work-locations': { communityId: id, ...DAY_RANGE, members: listOf(recordOf({ userId: id, spans })), offices },
  /** The member's marks in these days, after a change. */
  'work-location-update': { communityId: id, userId: id, ...DAY_RANGE, spans, appliedNonce: optional(text) },
  'work-patterns': { communityId: id, members: listOf(recordOf({ userId: id, days })) },
  'work-pattern-update': { communityId: id, userId: id, days, appliedNonce: optional(text) },
  'work-offices': { communityId: id, offices, appliedNonce: optional(text) },
} satisfies FrameTable
