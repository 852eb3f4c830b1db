/*
 * Plays the contract dialog against a test connection: each test presses and types as a user
 * would, answers the frames that were sent and checks what goes out next. Saving and removing
 * share one path. A check of the impact is sent first, its answer repeats the nonce, and the write
 * follows, at once or after a confirmation. Time is faked, so that waits are stepped by hand. The
 * last test stands apart and covers the naming of runs of weekdays.
 */
import { act, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleImpactFrame, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { contract } from '../../../../shared/time/test-blocks.ts'
import { runsOf } from '../../../domains/time/index.ts'
import { buttonNamed, press, showInFirm, type, waitInVain } from '../leave/test-pane.tsx'
import { MemberScheduleEditor } from './MemberScheduleEditor.tsx'

const [communityId, userId] = ['firm', 'ann']
/**
 * Starts before the faked today, so it is the contract in force and shows as Current.
 */
const HELD = contract({ id: 'c', effectiveFrom: '2025-01-01' })
/**
 * The request carries no minutes, so the preview lists its day without prices.
 */
const REPRICED = { requests: [{ id: 'r', fromDay: '2026-03-09', toDay: '2026-03-09' }], fingerprint: 'print' }

function show(record: ScheduleRecord = HELD) {
  const played = showInFirm(
    (community) => (
      <MemberScheduleEditor community={community} member={{ userId, displayName: 'Ann' }} canEdit onClose={() => {}} />
    ),
    { scheduleImpact: true, holidays: true, flexHours: true },
    { type: 'member-schedules', communityId, userId, schedules: [record] },
  )
  /** Answers the one frame that was sent, which must be a check. */
  async function answerCheck(impact: Partial<ScheduleImpactFrame> = {}) {
    // Taking the writes also empties them. `toMatchObject` demands arrays of equal length, so an
    // extra frame sent since the last take fails here.
    const sent = played.takeWrites()
    expect(sent).toMatchObject([{ type: 'member-schedule-impact-req' }])
    // The test of the type is there to narrow the union, so that `nonce` can be read.
    const nonce = sent[0]?.type === 'member-schedule-impact-req' ? sent[0].nonce : ''
    await act(async () =>
      played.hear({ type: 'member-schedule-impact', communityId, userId, nonce, requests: [], ...impact }),
    )
  }
  return { ...played, answerCheck }
}

// Months count from 0, so this is noon in early March, local time. Which contracts are current and
// which upcoming depends on it.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 4, 12) }))
afterEach(() => void vi.useRealTimers())

test('a new contract inherits calendar and rules, and saves in one press when nothing is re-priced', async () => {
  // No such time zone exists, and the dialog must still draw the contract.
  const before = { ...HELD, zone: 'Mars/Olympus', holidayCalendarId: 'nl', workingRulesId: 'flex' }
  const { hear, answerCheck, takeWrites } = show(before)
  screen.getByText('Current')
  await press('New schedule')
  type('Contracted hours a week', '8')
  type('Applies from', '2026-04-01')
  await press('Save schedule')
  screen.getByText('8h still to place.')
  // A target of 8 hours with all 8 unplaced holds the save back, and clearing the target releases
  // it. The held press can't have sent a check, or `answerCheck` would find two frames.
  type('Contracted hours a week', '')
  await press('Save schedule')
  await answerCheck()
  const [sent] = takeWrites()
  expect(sent).toMatchObject({
    holidayCalendarId: 'nl',
    workingRulesId: 'flex',
    coreOverrides: null,
    impactFingerprint: undefined,
  })

  // Lets the wait for an answer run out. The answer then comes late with the new contract in it,
  // and must still close the form and return the focus to the button.
  waitInVain()
  screen.getByText(/^That didn’t save/)
  if (sent?.type === 'member-schedule-set')
    hear({ type: 'member-schedules', communityId, userId, schedules: [before, { ...sent, id: 'n' }] })
  screen.getByText('Upcoming')
  expect(document.activeElement).toBe(buttonNamed('New schedule'))
})

test('an edit ends the check or preview that was about the earlier draft', async () => {
  const { answerCheck, takeWrites } = show()
  await press(/^Replace the schedule/)
  await press('Save schedule')
  type('Applies from', '2025-02-01')
  // Answers the check of the draft as it was before the edit. Had it been accepted, with no leave
  // in the way, a save would have gone out and the next `answerCheck` would find two frames.
  await answerCheck()
  await press('Save schedule')
  await answerCheck(REPRICED)
  expect(buttonNamed('Save and re-price leave')).not.toBeNull()
  type('Applies from', '2025-03-01')
  // The plain label is back because the edit dropped the preview, so this press starts a new check
  // instead of confirming the old one.
  await press('Save schedule')
  await answerCheck({ ...REPRICED, needsLeave: true, applierIds: ['me', 'cid', 'bob'] })
  // Two of the three ids are named and the third is counted. More than one match is allowed for,
  // as the visible note and the unseen status line can both hold the text.
  screen.getAllByText(/Who can: Bob, Cid or 1 other\.$/)
  await press('Save schedule')
  expect(takeWrites()).toEqual([])
})

test('a quick second press doesn’t re-price leave that nobody has seen', async () => {
  const { answerCheck, takeWrites } = show()
  await press(/^Replace the schedule/)
  await press('Save schedule')
  await answerCheck(REPRICED)
  await press('Save and re-price leave')
  // The press came right after the preview appeared, so it sends nothing. After 500 ms the same
  // press counts, and carries the fingerprint of the impact that was shown.
  expect(takeWrites()).toEqual([])
  act(() => void vi.advanceTimersByTime(500))
  await press('Save and re-price leave')
  expect(takeWrites()).toMatchObject([{ type: 'member-schedule-set', impactFingerprint: 'print' }])
})

test('a refusal is shown also when the draft was edited while it was being saved', async () => {
  const { answerCheck, hear } = show()
  await press(/^Replace the schedule/)
  type('Applies from', '2025-02-01')
  await press('Save schedule')
  await answerCheck()
  type('Applies from', '2025-03-01')
  // The refusal answers the save of the earlier draft. It has to appear even though the form has
  // changed since.
  hear({ type: 'community-error', error: 'Not now.', for: 'member-schedule-set', ref: userId })
  screen.getByText('Not now.')
})

// Both answers carry a fingerprint, but only the one that re-prices leave passes it on with the
// delete. Resets alone leave it undefined.
test.each([
  [{ flexResets: 2, fingerprint: 'print' }, 'Remove schedule', undefined],
  [REPRICED, 'Remove and re-price leave', 'print'],
])('a removal that does %j is confirmed with "%s"', async (impact, label, impactFingerprint) => {
  const { answerCheck, takeWrites } = show()
  await press(/^Remove the schedule/)
  await answerCheck(impact)
  act(() => void vi.advanceTimersByTime(500))
  await press(label)
  expect(takeWrites()).toEqual([
    { type: 'member-schedule-delete', communityId, userId, scheduleId: 'c', impactFingerprint },
  ])
})

// Weekday 0 is Sunday, and the week runs from Monday: 1, 2 and 3 join up, 5 stands alone, and 0
// comes last without joining Monday.
test('only neighbouring days that break the same rule are named together', () =>
  expect(runsOf([0, 1, 2, 3, 5].map((weekday) => ({ weekday, reason: 'late' }))).map(({ days }) => days)).toEqual([
    'Mon–Wed',
    'Fri',
    'Sun',
  ]))
