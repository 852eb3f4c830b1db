// A leave balance in words: in hours, and in days of the member's contract.
import type { LeaveBalanceRecord, ScheduleBody, YearImpact } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import { dayBlockMinutes } from '../hours/blocks.ts'
import { formatMinutes, signedMinutes } from '../minutes.ts'

export type ContractWeek = Pick<ScheduleBody, 'mode' | 'contractedWeeklyMinutes' | 'blocks'>

interface BalanceHeadline {
  /**
   * 'unset' means that no balance exists; a balance of zero is 'ok'.
   */
  state: 'unset' | 'ok' | 'over'
  headline: string
  short: string
  secondary?: string
}

/** The contract's average working day. */
export function leaveDayMinutes(contract: ContractWeek | null): number | null {
  if (!contract || contract.contractedWeeklyMinutes <= 0) return null
  // Days without work don't count: 2400 minutes over five working days make a day of 480. With no
  // working day the result is null, which avoids a division by zero.
  const workingDays = contract.blocks.filter((day) => dayBlockMinutes(day) > 0).length
  return workingDays > 0 ? contract.contractedWeeklyMinutes / workingDays : null
}

export function approxLeaveDays(minutes: number, contract: ContractWeek | null): number | null {
  const dayMinutes = leaveDayMinutes(contract)
  return dayMinutes === null ? null : minutes / dayMinutes
}

/** "≈ 2.5 days" */
export function formatApproxDays(days: number): string {
  // The sign is taken after rounding, so −0.04 becomes '≈ 0 days' without a minus, and −0.96
  // becomes '≈ −1 day'.
  const rounded = Math.round(days * 10) / 10
  return `≈ ${rounded < 0 ? '−' : ''}${plural(Math.abs(rounded), 'day')}`
}

export function describeLeaveBalance(
  { remainingMinutes }: Pick<LeaveBalanceRecord, 'remainingMinutes'>,
  contract: ContractWeek | null,
): BalanceHeadline {
  if (remainingMinutes === null)
    return { state: 'unset', headline: 'Your leave has not been set up yet', short: 'Leave not set up' }

  const hours = formatMinutes(remainingMinutes)
  // The size alone is converted, because the words 'over' and 'left' carry the direction.
  const inDays = approxLeaveDays(Math.abs(remainingMinutes), contract)
  const days = inDays === null ? undefined : formatApproxDays(inDays)
  // Contracts in full days lead with days and put the hours second; others do the reverse. When no
  // length of a day can be worked out, `days` is undefined, so the hours lead in either mode and
  // there is no second reading.
  const [amount, secondary] = days && contract?.mode === 'fullDays' ? [days, hours] : [hours, days]
  return remainingMinutes < 0
    ? { state: 'over', headline: `You are ${amount} over`, short: `${amount} over`, secondary }
    : { state: 'ok', headline: `You have ${amount} left`, short: `${amount} left`, secondary }
}

/** "+8h for 2026, −4h for 2027": how re-priced leave moves a balance. */
export const balanceChangeText = (years: readonly YearImpact[] = []): string =>
  years.map(({ deltaMinutes, leaveYear }) => `${signedMinutes(deltaMinutes)} for ${leaveYear}`).join(', ') ||
  'no change to the balance'
