// The request for leave that a member is filling in.
import type { LeavePot, LeaveSpan } from '../../../../shared/frames/index.ts'
import { dayBlockMinutes } from '../../../../shared/time/hours/blocks.ts'
import { type LeaveSpanPresets, leaveCollides } from '../../../../shared/time/leave/pricing.ts'
import { MINUTES_PER_DAY } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import type { OwnDay } from './own-days.ts'

/**
 * Only `full` and `other` can be shown without presets; `morning` and `afternoon` need the hours
 * that the presets give them.
 */
export type DayPart = 'full' | 'morning' | 'afternoon' | 'other'

interface TypedHours {
  startMinute: number | null
  endMinute: number | null
}

/** Empty texts stand for what isn't chosen yet. */
export interface AskDraft {
  typeId: string
  from: string
  to: string
  note: string
  pot: LeavePot
  part: DayPart
  /** What was typed for "other". A preset's hours are worked out from the day. */
  hours?: TypedHours
}

const NO_HOURS: TypedHours = { startMinute: null, endMinute: null }

/**
 * Both ends are needed: a single typed end gives undefined, and so does no argument at all. Only
 * null counts as missing, so a start at minute 0 is complete.
 */
export const completeHours = ({ startMinute, endMinute } = NO_HOURS): LeaveSpan | undefined =>
  startMinute === null || endMinute === null ? undefined : { startMinute, endMinute }

/**
 * Null and undefined both read as undefined ends, so two absent spans count as the same.
 */
export const sameHours = (a: LeaveSpan | null | undefined, b: LeaveSpan | null | undefined): boolean =>
  a?.startMinute === b?.startMinute && a?.endMinute === b?.endMinute

/**
 * Day keys compare as text. Moving the first day past the last pulls the last along, so the range
 * never runs backwards: 4 to 6 March with a new first day of the 9th becomes the 9th alone.
 */
export const withFirstDay = (draft: AskDraft, from: string): AskDraft => ({
  ...draft,
  from,
  to: draft.to < from ? from : draft.to,
})

export function partOfDay(
  { part, hours: typed = NO_HOURS }: AskDraft,
  offered: boolean,
  presets: LeaveSpanPresets | null,
) {
  // A morning or afternoon without presets is shown as the full day. The draft itself keeps its
  // part, so the choice returns once presets exist again.
  const shownPart = presets || part === 'other' ? part : 'full'
  // Spreading null adds nothing. `full` has no hours of its own, so undefined stands for the whole
  // day.
  const byPart = { ...presets, full: undefined, other: completeHours(typed) }
  const hours = offered ? byPart[shownPart] : undefined
  // Half-typed hours give no usable span but must stay visible while the member types the other
  // end.
  const shown = hours ?? (shownPart === 'other' ? typed : NO_HOURS)
  return { shownPart, hours, shown, hoursMissing: offered && shownPart === 'other' && !hours }
}

/** Moving one end across the other keeps the length. */
export function withEndMoved({ startMinute, endMinute }: TypedHours, end: 'start' | 'end', minute: number): TypedHours {
  const moved = end === 'start' ? { startMinute: minute, endMinute } : { startMinute, endMinute: minute }
  // With an end missing, or an end not after the start, there is no length to keep, so only the
  // moved end changes.
  if (startMinute === null || endMinute === null || endMinute <= startMinute) return moved
  const length = endMinute - startMinute
  // Moving the start of 540–600 to 660 gives 660–720. The shifted end stops at the end of the day,
  // so a span pushed against midnight gets shorter.
  if (end === 'start')
    return minute < endMinute ? moved : { ...moved, endMinute: Math.min(MINUTES_PER_DAY, minute + length) }
  return minute > startMinute ? moved : { ...moved, startMinute: Math.max(0, minute - length) }
}

function stripText({ blocks, leave, holiday = '—' }: OwnDay, minutes: number): string {
  // Leave is tested first, since a day on leave may have hours left or none. Null blocks mean no
  // contract; an empty day with a contract shows its holiday or a dash.
  if (leave) return minutes > 0 ? `${formatMinutes(minutes)} · part on leave` : 'on leave'
  if (!blocks) return 'no hours'
  return minutes > 0 ? formatMinutes(minutes) : holiday
}

export function askStripDay(day: OwnDay, hours?: LeaveSpan) {
  const minutes = dayBlockMinutes(day.blocks ?? [])
  return {
    text: stripText(day, minutes),
    worked: minutes > 0,
    blocked: day.leave && leaveCollides(day.leaveCover, hours),
  }
}
