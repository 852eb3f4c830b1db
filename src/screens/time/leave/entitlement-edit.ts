// What the two fields of a member's entitlement amount to, and what is suggested for them.
import type { LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { MAX_LEAVE_ENTITLEMENT_MINUTES } from '../../../../shared/time/limits.ts'
import { formatMinutes, minutesToHours } from '../../../../shared/time/minutes.ts'
import { parseEntitlementHours } from '../common/hours-text.ts'

export const MAX_HOURS = formatMinutes(MAX_LEAVE_ENTITLEMENT_MINUTES)
export const NOT_HOURS = 'Enter a number of hours, for example 200.'

const LEAVE_PROBLEMS = { number: NOT_HOURS, range: `Up to ${MAX_HOURS}.` }
const STATUTORY_PROBLEMS = {
  number: 'Enter the statutory part as a number of hours, for example 160.',
  range: `The statutory part can be up to ${MAX_HOURS}.`,
  over: 'The statutory part can’t be more than the leave itself.',
}

export const hoursText = (minutes: number | null | undefined): string =>
  typeof minutes === 'number' ? minutesToHours(minutes) : ''

export const storedStatutory = ({ statutoryMinutes, entitlementMinutes }: LeaveSetupRow): number | undefined =>
  statutoryMinutes === undefined ? undefined : Math.min(statutoryMinutes, entitlementMinutes ?? Infinity)

interface EntitlementTexts {
  leave: string
  /** Null where the field isn't offered. */
  statutory: string | null
}

export interface EntitlementWrite {
  minutes: number
  /** Null clears the split; absent keeps it. */
  statutory?: number | null
}

/** Neither a write nor a problem while the fields hold what is stored. */
export function entitlementEdit(
  row: LeaveSetupRow,
  texts: EntitlementTexts,
): { write?: EntitlementWrite; problem?: string } {
  const [leave, part] = [parseEntitlementHours(texts.leave), parseEntitlementHours(texts.statutory ?? '')]
  if (leave?.error) return { problem: LEAVE_PROBLEMS[leave.error] }
  if (part?.error) return { problem: STATUTORY_PROBLEMS[part.error] }
  if (!leave) return {}
  if (part && part.minutes > leave.minutes) return { problem: STATUTORY_PROBLEMS.over }

  const stored = storedStatutory(row)
  const statutory = part?.minutes ?? (texts.statutory !== null && stored !== undefined ? null : undefined)
  const changed = leave.minutes !== row.entitlementMinutes || (statutory !== undefined && statutory !== stored)
  return changed ? { write: { minutes: leave.minutes, statutory } } : {}
}

export const entitlementLanded = (row: LeaveSetupRow, { minutes, statutory }: EntitlementWrite): boolean =>
  row.entitlementMinutes === minutes && (statutory === undefined || (row.statutoryMinutes ?? null) === statutory)

export interface Suggestion {
  of: 'leave' | 'statutory'
  minutes: number
  /** The fields hold it already. */
  applied: boolean
}

export function suggestionFor(row: LeaveSetupRow, texts: EntitlementTexts): Suggestion | null {
  const { suggestedStatutoryMinutes: suggested = 0, entitlementMinutes: stored } = row
  const minutesOf = (text: string) => parseEntitlementHours(text)?.minutes
  const inStatutory = (minutes: number) => texts.statutory === null || minutesOf(texts.statutory) === minutes
  if (suggested <= 0) return null
  if (stored === null)
    return { of: 'leave', minutes: suggested, applied: minutesOf(texts.leave) === suggested && inStatutory(suggested) }

  const leave = minutesOf(texts.leave) ?? stored
  const minutes = Math.min(suggested, leave)
  if (texts.statutory === null || minutes === 0 || minutes === (storedStatutory(row) ?? leave)) return null
  return { of: 'statutory', minutes, applied: inStatutory(minutes) }
}
