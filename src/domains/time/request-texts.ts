// How a request reads, wherever it is listed.
import type { LeaveRequestRecord } from '../../../shared/frames/index.ts'
import { plural } from '../../../shared/text.ts'
import { timeSpanLabel } from '../../../shared/time/calendar-days.ts'
import { formatLeaveSpan, leaveKeptBlocks } from '../../../shared/time/leave/pricing.ts'
import { formatMinutes } from '../../../shared/time/minutes.ts'

/**
 * A state without an entry here gets no label, and `requestChipLabel` then falls back to
 * 'Unknown'.
 */
const CHIP_LABELS = new Map([
  ['pending', 'Pending'],
  ['approved', 'Approved'],
  ['declined', 'Declined'],
  ['cancelled', 'Withdrawn'],
  ['reversed', 'Undone'],
])

/** Only leave can be undone. */
export const requestChipLabel = (state: string, kind: 'leave' | 'hours'): string =>
  (kind === 'hours' && state === 'reversed' ? undefined : CHIP_LABELS.get(state)) ?? 'Unknown'

/**
 * Days that cost no minutes are left out: a request with 480, 0, 0 and 480 minutes counts as 2
 * days.
 */
export const workedLeaveDays = ({ days }: LeaveRequestRecord) => days.filter(({ minutes }) => minutes > 0)

export function leaveRequestSize(request: LeaveRequestRecord): string {
  const worked = workedLeaveDays(request)
  // A span alone doesn't make it part of a day. At least one worked day must also keep some
  // blocks, otherwise the days are counted.
  const keepsWork = request.span && worked.some((day) => leaveKeptBlocks(day).length > 0)
  return keepsWork ? 'part of a day' : plural(worked.length, 'day')
}

export const leaveRequestTitle = (typeName: string, request: LeaveRequestRecord): string =>
  `${typeName} · ${leaveRequestSize(request)} · ${formatMinutes(request.minutes)}`

/**
 * The span is added only when the request is for a single day; a longer one shows just its days.
 */
export const leaveRequestWhen = ({ fromDay, toDay, span }: LeaveRequestRecord, todayKey: string): string =>
  timeSpanLabel(fromDay, toDay, todayKey) + (span && fromDay === toDay ? ` · ${formatLeaveSpan(span)}` : '')
