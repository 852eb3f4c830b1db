// A member's own requests: their order, and what the member is asked before taking one back.
import { isolate } from '../../../../shared/bidi.ts'
import type { HoursChangeRequestRecord, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import type { Ability } from '../../../../shared/time/abilities.ts'
import { timeSpanLabel } from '../../../../shared/time/calendar-days.ts'
import { changeSummary, hoursRequestSpan } from '../../../../shared/time/hours/changes.ts'
import { leaveChargedMinutes } from '../../../../shared/time/leave/pricing.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'

export type LeaveAct = 'withdraw' | 'cancel' | 'undo'

/**
 * `at` repeats the creation time at the top level, so both kinds sort by one field. Testing `kind`
 * narrows `request` to the matching record.
 */
type MyRequestItem = { at: number } & (
  | { kind: 'leave'; request: LeaveRequestRecord }
  | { kind: 'hours'; request: HoursChangeRequestRecord }
)

export const HOURS_WITHDRAW_CONFIRM = 'Nothing changes — this just takes it out of the queue.'

const ACT_LABEL = {
  withdraw: { idle: 'Withdraw', busy: 'Withdrawing…' },
  cancel: { idle: 'Cancel this leave', busy: 'Cancelling…' },
  undo: { idle: 'Undo this leave', busy: 'Undoing…' },
}

/** Newest first; of two made at the same moment, leave comes first. */
export const myRequestItems = (
  leave: readonly LeaveRequestRecord[],
  hours: readonly HoursChangeRequestRecord[] = [],
): MyRequestItem[] =>
  [
    ...leave.map((request) => ({ kind: 'leave' as const, request, at: request.createdAt })),
    ...hours.map((request) => ({ kind: 'hours' as const, request, at: request.createdAt })),
  ].sort((a, b) => b.at - a.at)

/**
 * Uses the same summary as the tally in the editor, so days and moved minutes are counted alike
 * before and after sending.
 */
export function hoursRequestTitle({ changes }: HoursChangeRequestRecord): string {
  const { days, movedMinutes } = changeSummary(changes)
  return `Hours change · ${plural(days, 'day')} · ${formatMinutes(movedMinutes)} moved`
}

export function hoursRequestWhen({ changes }: HoursChangeRequestRecord, todayKey: string): string {
  const span = hoursRequestSpan(changes)
  // Without a span there is nothing to date, and the text stays empty.
  return span ? timeSpanLabel(span.fromDay, span.toDay, todayKey) : ''
}

/** Approved leave stays charged as it was, whatever its type says today. An unknown type counts as deducting. */
export const comesOutOfBalance = (request: LeaveRequestRecord, typeDeducts: boolean | undefined): boolean =>
  request.deducts ?? typeDeducts ?? true

/**
 * Null while nobody has decided, and also when the viewer decided it, so that leaveConfirmText
 * doesn't tell members that they themselves will be told.
 */
export const leaveApproverName = (
  { decidedBy }: LeaveRequestRecord,
  viewerId: string,
  nameOf: (userId: string) => string,
): string | null => (decidedBy && decidedBy !== viewerId ? nameOf(decidedBy) : null)

/**
 * An enabled cancel takes precedence. Otherwise undo is shown in any state but hidden, so it can
 * appear without being enabled.
 */
export const leaveShowsUndo = (undo: Ability, cancel: Ability): boolean =>
  undo.state !== 'hidden' && cancel.state !== 'enabled'

export const leaveActLabel = (act: LeaveAct, busy: boolean): string => ACT_LABEL[act][busy ? 'busy' : 'idle']

/**
 * `deducts` is what the leave type says today and counts only where the request holds no value of
 * its own. `approver` is null when nobody is to be named.
 */
export function leaveConfirmText(
  act: LeaveAct,
  request: LeaveRequestRecord,
  deducts: boolean | undefined,
  approver: string | null,
): string {
  // Returns before any minutes are worked out, since a request that is still queued has no charge
  // to give back.
  if (act === 'withdraw') return 'Nothing has been charged — this just takes it out of the queue.'
  // False when the leave never came out of the balance; each branch below then speaks of the days
  // instead of the hours.
  const back =
    comesOutOfBalance(request, deducts) && `${formatMinutes(leaveChargedMinutes(request))} go back to your balance`
  // Undoing mentions no approver, even if one was passed in; only the cancel text below does.
  if (act === 'undo') {
    return back
      ? `${back}, and the days are yours to work again.`
      : 'The days are yours to work again. This leave never came out of your balance.'
  }
  // The name is isolated so that its writing direction can't reorder the sentence around it.
  // Without an approver this is empty, and the sentence closes directly with its full stop.
  const told = approver ? `, and ${isolate(approver)} is told` : ''
  return back ? `${back} now${told}.` : `The days are yours to work again${told}.`
}
