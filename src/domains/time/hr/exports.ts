// The columns of the payroll file, and the lines of a member's statement.
import type { LeaveBalanceRecord, LeavePots, LeaveTypeRecord, PayrollRow } from '../../../../shared/frames/index.ts'
import { carriedLotRows, describeNotCarried, type StatementLine } from '../../../../shared/time/leave/pot-texts.ts'
import { entitlementSplitOf } from '../../../../shared/time/leave/pots.ts'
import { previousLeaveYear } from '../../../../shared/time/leave/window.ts'
import { sumOf } from '../../../../shared/time/numbers.ts'
import type { Person } from '../../communities/index.ts'
import { leaveStatementRows } from '../member/statement.ts'
import { csvCell, csvFile, hoursCell } from './csv.ts'

interface ExportPerson {
  name: string
  handle: string
}

export function payrollPerson(member: Person | undefined): ExportPerson {
  const name = member?.displayName ?? 'Unknown member'
  return { name, handle: member?.discriminator ? `${name}#${member.discriminator}` : name }
}

const PERSON_HEADER = ['Name', 'Handle', 'Leave year']

const personCells = ({ name, handle }: ExportPerson, year: string) => [name, handle, year].map(csvCell)

const typeLabel = (name: string, deducts: boolean) => (deducts ? name : `${name} (not from balance)`)

function typeColumns(rows: readonly PayrollRow[], types: readonly LeaveTypeRecord[]): LeaveTypeRecord[] {
  const used = new Set(rows.flatMap(({ byType }) => byType.map(({ typeId }) => typeId)))
  const known = types.filter(({ id }) => used.has(id)).sort((a, b) => a.name.localeCompare(b.name))
  const unknown = [...used].filter((id) => known.every((type) => type.id !== id))
  return [...known, ...unknown.map((id) => ({ id, name: 'Unknown type', deductsFromBalance: false }))]
}

export function payrollCsv(
  year: string,
  rows: readonly PayrollRow[],
  types: readonly LeaveTypeRecord[],
  personOf: (userId: string) => ExportPerson,
): string {
  const columns: [heading: string, minutesOf: (row: PayrollRow) => number | null][] = [
    ['Entitlement', (row) => row.entitlementMinutes],
    ['Carried in', (row) => row.carriedInMinutes],
    ['Taken from balance', (row) => row.takenMinutes],
    ...typeColumns(rows, types).map(({ id, name, deductsFromBalance }): (typeof columns)[number] => [
      typeLabel(name, deductsFromBalance),
      ({ byType }) => sumOf(byType, ({ typeId, minutes }) => (typeId === id ? minutes : 0)),
    ]),
    ['Paid out', (row) => row.paidOutMinutes],
    ['Expired', (row) => row.expiredMinutes],
    ['Remaining', (row) => row.remainingMinutes],
  ]
  const lines = rows
    .map((row) => ({ row, ...personOf(row.userId) }))
    .sort((a, b) => a.name.localeCompare(b.name) || a.handle.localeCompare(b.handle))
    .map(({ row, ...person }) => [...personCells(person, year), ...columns.map(([, of]) => hoursCell(of(row)))])
  return csvFile([...PERSON_HEADER, ...columns.map(([heading]) => `${heading} (h)`)], lines)
}

const line = (what: string, minutes: number | null, day: string | null = null): StatementLine => ({
  what,
  day,
  minutes,
})

const lineIfAny = (what: string, minutes = 0, day: string | null = null) =>
  minutes > 0 ? [line(what, minutes, day)] : []

function carryLines(pots: LeavePots | undefined, year: string): StatementLine[] {
  const { inMinutes = 0, cappedMinutes, takenMinutes } = pots?.carried ?? {}
  const notCarried = describeNotCarried(pots, year)
  return [
    ...lineIfAny(`${inMinutes < 0 ? 'Over' : 'Left over'} from ${previousLeaveYear(year)}`, Math.abs(inMinutes)),
    ...lineIfAny('Over the carry-over cap (did not carry)', cappedMinutes),
    ...(notCarried ? [line(notCarried.label, notCarried.minutes)] : []),
    ...lineIfAny('Taken from carried hours', takenMinutes),
  ]
}

function batchLines(pots: LeavePots, year: string): StatementLine[] {
  const batches = carriedLotRows(pots, year).map(({ csv }) => csv)
  if (batches.length > 0) return batches
  return lineIfAny('Carried hours expired', pots.carried?.expiredMinutes, pots.carried?.expiresOn)
}

export function statementCsvLines(
  balance: LeaveBalanceRecord,
  year: string,
  typeName: (typeId: string) => string,
): StatementLine[] {
  const { pots, payouts = [] } = balance
  const split = entitlementSplitOf(pots)
  return [
    line('Entitlement', balance.entitlementMinutes),
    ...(split ? [line('Of which statutory', split.statutoryMinutes), line('Of which extra', split.extraMinutes)] : []),
    ...carryLines(pots, year),
    ...payouts
      .toSorted((a, b) => a.dayKey.localeCompare(b.dayKey))
      .map(({ minutes, dayKey }) => line('Paid out from carried hours', minutes, dayKey)),
    ...(pots ? batchLines(pots, year) : []),
    ...leaveStatementRows(balance).map((row) => line(typeLabel(typeName(row.typeId), row.deducts), row.minutes)),
    line('Taken from balance', balance.usedMinutes),
    line('Remaining', balance.remainingMinutes),
  ]
}

export const statementCsv = (year: string, person: ExportPerson, lines: readonly StatementLine[]): string =>
  csvFile(
    [...PERSON_HEADER, 'Line', 'Date', 'Hours'],
    lines.map(({ what, day, minutes }) => [
      ...personCells(person, year),
      csvCell(what),
      csvCell(day),
      hoursCell(minutes),
    ]),
  )
