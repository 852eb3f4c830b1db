// What a year's leave went on, as the balance card lists it.
import { isolate } from '../../../../shared/bidi.ts'
import type { LeaveBalanceRecord, LeavePots } from '../../../../shared/frames/index.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { leaveCarryExpiryLabel } from '../../../../shared/time/leave/carry-policy.ts'
import { carriedLotRows, describeNotCarried } from '../../../../shared/time/leave/pot-texts.ts'
import { previousLeaveYear } from '../../../../shared/time/leave/window.ts'
import { formatMinutes, signedMinutes } from '../../../../shared/time/minutes.ts'

interface StatementRow {
  key: string
  typeId: string
  deducts: boolean
  minutes: number
  /** The shares of `minutes` that changed contracts and sick days brought. */
  repriced: number
  sick: number
}

interface StatementPair {
  key: string
  term: string
  value: string
}

/** The ledger, summed by type and by whether it came out of the balance. Sums of zero are left out. */
export function leaveStatementRows({ entries = [] }: Pick<LeaveBalanceRecord, 'entries'>): StatementRow[] {
  const rows = new Map<string, StatementRow>()
  for (const { typeId, deducts, minutes, kind } of entries) {
    const key = `${typeId}|${deducts}`
    const row = rows.get(key) ?? { key, typeId, deducts, minutes: 0, repriced: 0, sick: 0 }
    row.minutes += minutes
    if (kind === 'reprice') row.repriced += minutes
    if (kind === 'sickRefund') row.sick += minutes
    rows.set(key, row)
  }
  return [...rows.values()].filter(({ minutes }) => minutes !== 0)
}

function carriedMovements(pots: LeavePots | undefined) {
  const { inMinutes = 0, cappedMinutes = 0 } = pots?.carried ?? {}
  return inMinutes === 0 && cappedMinutes === 0 ? null : { inMinutes, cappedMinutes }
}

export const hasStatement = ({ entries = [], payouts = [], pots }: LeaveBalanceRecord, year: string): boolean =>
  entries.length > 0 ||
  payouts.length > 0 ||
  (pots?.carried?.expiredMinutes ?? 0) > 0 ||
  (pots !== undefined && carriedLotRows(pots, year).length > 0) ||
  describeNotCarried(pots, year) !== null

/** No pair for nothing. */
const pair = (term: string, minutes = 0, key = term): StatementPair[] =>
  minutes > 0 ? [{ key, term, value: formatMinutes(minutes) }] : []

function batchPairs(pots: LeavePots, year: string): StatementPair[] {
  const batches = carriedLotRows(pots, year)
  if (batches.length > 0)
    return batches.map(({ key, label, value, note }) => ({
      key,
      term: label,
      value: note ? `${value} (${note})` : value,
    }))
  const { expiresOn, expiredMinutes } = pots.carried ?? {}
  return expiresOn ? pair(`Carried hours expired on ${leaveCarryExpiryLabel(expiresOn, year)}`, expiredMinutes) : []
}

function typePair({ key, deducts, minutes, repriced, sick }: StatementRow, name: string): StatementPair {
  const including = (share: number, why: string) => (share === 0 ? '' : ` (incl. ${signedMinutes(share)} ${why})`)
  const value =
    formatMinutes(minutes) + including(repriced, 'after a contract change') + including(sick, 'for sick days')
  return { key, term: isolate(name) + (deducts ? '' : ' (not from your balance)'), value }
}

/** Empty when nothing was carried, paid out or taken. */
export function statementPairs(balance: LeaveBalanceRecord, year: string, typeName: (typeId: string) => string) {
  const { pots, payouts = [] } = balance
  const [rows, moved, notCarried] = [
    leaveStatementRows(balance),
    carriedMovements(pots),
    describeNotCarried(pots, year),
  ]
  if (rows.length === 0 && payouts.length === 0 && !moved && !notCarried) return []
  const arrived = moved?.inMinutes ?? 0
  return [
    ...pair(`${arrived < 0 ? 'Over' : 'Left over'} from ${previousLeaveYear(year)}`, Math.abs(arrived)),
    ...pair('Over the carry-over cap — didn’t carry', moved?.cappedMinutes),
    ...(notCarried ? pair(notCarried.label, notCarried.minutes) : []),
    ...pair('Taken from carried hours', pots?.carried?.takenMinutes),
    ...payouts.flatMap(({ id, dayKey, minutes }) =>
      pair(`Paid out from carried hours, ${calendarDayLabel(dayKey, `${year}-01-01`)}`, minutes, id),
    ),
    ...(pots ? batchPairs(pots, year) : []),
    ...rows.map((row) => typePair(row, typeName(row.typeId))),
  ]
}
