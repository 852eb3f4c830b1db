// Where a member's figures go from the Leave pane: to their own card, and into the two files.
import { act, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memberOf } from '../../../../shared/communities/test-records.ts'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { contract } from '../../../../shared/time/test-blocks.ts'
import { FILE_NOT_SAVED } from '../../../domains/time/index.ts'
import { OwnTime } from '../member/test-own-time.tsx'
import { PayrollExport } from './PayrollExport.tsx'
import { press, showInFirm } from './test-pane.tsx'

const [communityId, leaveYear] = ['firm', '2026']
const TYPE = { id: 'v', name: '@Urlaub; "früh",\nspät', deductsFromBalance: true }
const TYPE_CELL = '\'@Urlaub, "früh", spät'
const NAME_CELL = '\'=1+1 "Müller", Jo'
const ROSTER: ServerFrame = {
  type: 'community-roster',
  communityId,
  members: [memberOf('Me', { displayName: '=1+1 "Müller",\r\nJo', discriminator: '0007' })],
}

const balance = (hours: number, fields = {}): ServerFrame => ({
  ...{ type: 'leave-balance', communityId, userId: 'me', leaveYear },
  ...{ entitlementMinutes: hours * 60, usedMinutes: 90, remainingMinutes: hours * 60 - 90 },
  entries: [{ typeId: 'v', deducts: true, minutes: 90, kind: 'taken' }],
  ...fields,
})

const showOwnTime = () =>
  showInFirm(
    (community) => <OwnTime community={community} />,
    {},
    ROSTER,
    { type: 'leave-types', communityId, types: [TYPE] },
    { type: 'member-schedules', communityId, userId: 'me', schedules: [contract({ mode: 'partialDays' })] },
    balance(80),
  )

/** A strict reader: it fails on a stray quote, a bare line break or a last line without its end. */
function parseCsv(bytes: Uint8Array): string[][] {
  expect([...bytes.subarray(0, 3)]).toEqual([0xef, 0xbb, 0xbf])
  const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  const cells = [...text.matchAll(/(?:"((?:[^"]|"")*)"|([^",\r\n]*))(,|\r\n)/gy)]
  expect(cells.map(([whole]) => whole).join('')).toBe(text)
  const lines: string[][] = []
  let line: string[] = []
  for (const [, quoted, bare = '', end] of cells) {
    line.push(quoted?.replaceAll('""', '"') ?? bare)
    if (end === ',') continue
    lines.push(line)
    line = []
  }
  expect(line).toEqual([])
  return lines
}

function playDisk() {
  const files = {
    chooseSave: vi.fn(async (_name: string): Promise<{ id: string } | null> => ({ id: 'grant' })),
    writeOpen: async () => {},
    writeAppend: vi.fn(async (_id: string, _bytes: Uint8Array) => {}),
    writeFinalize: vi.fn(async () => {}),
    writeAbort: vi.fn(async () => {}),
  }
  vi.stubGlobal('palvorin', { files })
  return { ...files, written: () => parseCsv(files.writeAppend.mock.lastCall?.[1] ?? new Uint8Array()) }
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 4, 12) }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the member’s card follows a changed entitlement, but not a colleague’s or another year’s', () => {
  const { hear } = showOwnTime()
  const card = within(screen.getByRole('region', { name: 'Leave' }))
  card.getByText('Entitlement 80h · taken 1h 30m')
  hear(balance(200))
  hear(balance(10, { userId: 'ann' }), balance(20, { leaveYear: '2027' }))
  card.getByText('Entitlement 200h · taken 1h 30m')
  card.getByText('You have 198h 30m left')
})

test('the statement that a member saves reads back cell by cell, whatever the names hold', async () => {
  showOwnTime()
  const disk = playDisk()
  await press('Statement')
  await press('Download statement (CSV)')
  expect(disk.chooseSave).toHaveBeenCalledWith('leave-statement-1-1-Muller-Jo-2026.csv')
  const person = [NAME_CELL, `${NAME_CELL}#0007`, leaveYear]
  expect(disk.written()).toEqual([
    ['Name', 'Handle', 'Leave year', 'Line', 'Date', 'Hours'],
    [...person, 'Entitlement', '', '80.00'],
    [...person, TYPE_CELL, '', '1.50'],
    [...person, 'Taken from balance', '', '1.50'],
    [...person, 'Remaining', '', '78.50'],
  ])
})

test('the payroll file reads back cell by cell, and counts as exported only once it is written', async () => {
  const { hear } = showInFirm((community) => <PayrollExport community={community} year={leaveYear} />, {}, ROSTER)
  const disk = playDisk()
  const row = {
    ...{ userId: 'me', entitlementMinutes: 60, carriedInMinutes: 0, takenMinutes: 90, remainingMinutes: -30 },
    ...{ byType: [{ typeId: 'v', minutes: 90 }], paidOutMinutes: 0, expiredMinutes: 0 },
  }
  async function exportOnce() {
    await press('Export 2026 as CSV')
    await act(async () => hear({ type: 'leave-payroll', communityId, leaveYear, rows: [row], types: [TYPE] }))
    return screen.getByRole('status').textContent
  }

  disk.chooseSave.mockResolvedValueOnce(null)
  expect(await exportOnce()).toBe('')
  disk.writeFinalize.mockRejectedValueOnce(new Error('The disk is full.'))
  expect(await exportOnce()).toBe(FILE_NOT_SAVED)
  expect(disk.writeAbort).toHaveBeenCalledOnce()
  expect(await exportOnce()).toBe('Exported 2026 for 1 member.')

  const [header, ...lines] = disk.written()
  expect([header?.length, header?.[6]]).toEqual([10, `${TYPE_CELL} (h)`])
  expect(lines).toEqual([
    [NAME_CELL, `${NAME_CELL}#0007`, leaveYear, '1.00', '0.00', '1.50', '1.50', '0.00', '0.00', '-0.50'],
  ])
})
