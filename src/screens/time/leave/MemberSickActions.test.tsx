import { afterEach, expect, test, vi } from 'vitest'
import type { LeaveSetupRow, ServerFrame } from '../../../../shared/frames/index.ts'
import { STAFF } from '../../../domains/time/test-company.ts'
import { MemberSickActions } from './MemberSickActions.tsx'
import { press, showInFirm } from './test-pane.tsx'

const [communityId, userId] = ['firm', 'ann']
const ROW: LeaveSetupRow = { userId, entitlementMinutes: null, usedMinutes: 0, hasContract: true, canEdit: true }

afterEach(() => void vi.useRealTimers())

test.each([
  ['Pacific/Auckland', '2026-03-05'],
  ['America/Los_Angeles', '2026-03-04'],
])('a member in %s is recorded sick on their own day', async (zone, fromDay) => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T18:00Z') })
  const members = STAFF.map((member) => ({ ...member, workingHours: { working: true, transitions: [], zone } }))
  const roster: ServerFrame = { type: 'community-roster', communityId, members }
  const { takeWrites } = showInFirm(
    () => <MemberSickActions {...{ communityId, row: ROW, name: 'Ann', history: [] }} />,
    {},
    roster,
  )
  await press('Record sick for Ann')
  await press('Record')
  expect(takeWrites()).toEqual([{ type: 'sick-report', communityId, userId, fromDay }])
})
