import { act, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ENABLED } from '../../../../shared/time/abilities.ts'
import { blocks, contract } from '../../../../shared/time/test-blocks.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { annsDays, FIRM, FIRM_FRAMES, leaveOf, STAFF } from '../../../domains/time/test-company.ts'
import { ConfirmProvider } from '../../../ground/ui/feedback/index.ts'
import { handOnFocus } from '../../../ground/ui/overlay/index.ts'
import { MemberApprovedLeave, parseEntitlementHours } from '../common/index.ts'
import { approverOutLines } from './decision-texts.ts'
import { LeaveDecideRow } from './LeaveDecideRow.tsx'
import { AnnsDay } from './test-day.tsx'

const communityId = 'firm'
const DAY = '2026-03-04'
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const typeLast = (label: RegExp, value: string) =>
  fireEvent.change(screen.getAllByLabelText(label).at(-1) ?? document.body, { target: { value } })
const daysWith = (hours: string) =>
  annsDays('2026-02-01', '2026-04-30', [{ dayKey: DAY, blocks: blocks(hours), updatedAt: 1 }])

function show(ui: ReactNode) {
  const played = playDomains()
  played.hear(
    ...FIRM_FRAMES,
    { type: 'member-schedules', communityId, userId: 'ann', schedules: [contract()] },
    daysWith('10-12'),
  )
  render(<ConfirmProvider>{ui}</ConfirmProvider>, { wrapper: played.wrapper })
  played.takeSent()
  return played
}

beforeAll(handOnFocus)
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) }))
afterEach(() => void vi.useRealTimers())

test('a block added above the others is sent in order, and is saved only once the server shows it', async () => {
  const { hear, takeSent } = show(<AnnsDay dayKey={DAY} />)
  await press('Add a block')
  typeLast(/ start$/, '08:00')
  typeLast(/ end$/, '09:00')
  await press('Save this day')
  expect(takeSent()).toEqual([
    {
      type: 'schedule-deviation-set',
      communityId,
      userId: 'ann',
      changes: [{ dayKey: DAY, blocks: blocks('8-9 10-12') }],
    },
  ])
  hear(daysWith('10-12'))
  screen.getByRole('button', { name: 'Saving…' })
  hear(daysWith('8-9 10-12'))
  screen.getByText('Saved.')
  expect(screen.queryByRole('button', { name: 'Discard changes' })).toBeNull()
})

test('a refused or unanswered day keeps its edit, and offline nothing is sent', async () => {
  const { hear, play, takeSent } = show(<AnnsDay dayKey={DAY} />)
  typeLast(/ end$/, '00:00')
  await press('Save this day')
  hear({ type: 'community-error', error: 'Not yours.', for: 'schedule-deviation-set', ref: 'ann' })
  expect(screen.getByRole('alert').textContent).toBe('Not yours.')
  await press('Save this day')
  act(() => void vi.advanceTimersByTime(10_000))
  expect(screen.getByRole('alert').textContent).toMatch(/^The server has not confirmed/)
  screen.getByText('14h')

  takeSent()
  play({ connection: { authed: false } })
  await press('Save this day')
  expect(takeSent()).toEqual([])
})

test('a day that has passed is sent only after a yes', async () => {
  const { takeSent } = show(<AnnsDay dayKey="2026-02-27" />)
  typeLast(/ end$/, '16:00')
  await press('Save this day')
  expect(takeSent()).toEqual([])
  act(() => void vi.advanceTimersByTime(1000))
  await press('Record the correction')
  expect(takeSent()).toMatchObject([{ changes: [{ dayKey: '2026-02-27', blocks: blocks('9-16') }] }])
})

test('a declined correction keeps its edit, and a recorded one is listed under its day', async () => {
  const dayKey = '2026-02-27'
  const { hear, takeSent } = show(<AnnsDay dayKey={dayKey} />)
  async function saveAndAnswer(answer: string) {
    await press('Save this day')
    screen.getByText('Change a day that has already passed?')
    act(() => void vi.advanceTimersByTime(1000))
    await press(answer)
  }
  typeLast(/ end$/, '16:00')
  await saveAndAnswer('Cancel')
  expect(takeSent()).toEqual([])
  await saveAndAnswer('Record the correction')
  expect(screen.queryByText('Corrections to this day')).toBeNull()

  const after = blocks('9-16')
  hear({
    ...annsDays(dayKey, dayKey, [{ dayKey, blocks: after, updatedAt: 2 }]),
    corrections: [{ dayKey, before: blocks('9-17'), after, correctedAt: Date.UTC(2026, 2, 2, 12), correctedBy: 'me' }],
  })
  screen.getByText('Saved.')
  expect(screen.getByText('was 09:00–17:00 → now 09:00–16:00').closest('li')?.textContent).toMatch(/^Mon, Mar 2 by Me/)
})

test('a decision is sent once, and can be made again after a refusal', async () => {
  const onDecide = vi.fn()
  const request = leaveOf('r', { balanceAfter: [{ leaveYear: '2026', remainingMinutes: -90 }] })
  const { hear } = show(
    <LeaveDecideRow
      request={request}
      todayKey={DAY}
      typeName={() => 'Holiday'}
      rosterName={() => 'Ann'}
      decide={ENABLED}
      onDecide={onDecide}
    />,
  )
  screen.getByText('Balance after this request: 1h 30m — more than they have')
  typeLast(/^Note on Ann/, ' Enjoy ')
  await press('Approve')
  await press('Decline')
  hear({ type: 'community-error', error: 'Too late.', for: 'leave-request-decide', ref: 'r' })
  screen.getByText('Too late.')
  await press('Decline')
  expect(onDecide.mock.calls).toEqual([
    ['r', true, 'Enjoy'],
    ['r', false, 'Enjoy'],
  ])
})

test('undoing leave tells what it was charged as, and moves the focus to the next row', async () => {
  const { hear, takeSent } = show(
    <MemberApprovedLeave
      community={FIRM}
      userId="ann"
      name="Ann"
      typeName={(id) => id}
      typeDeducts={() => false}
      nameOf={String}
    />,
  )
  const list = (...ids: string[]) =>
    hear({
      type: 'leave-member-approved',
      communityId,
      userId: 'ann',
      requests: ids.map((id) => leaveOf(id, { typeId: id, state: 'approved', deducts: true })),
    })
  list('first', 'last')
  await press(/^Undo Ann’s last/)
  screen.getByText(/^8h go back to Ann’s balance/)
  await press('Undo this leave')
  await press('Undoing…')
  expect(takeSent()).toEqual([{ type: 'leave-request-reverse', communityId, requestId: 'last' }])
  list('first')
  const next = screen.getByRole('button', { name: /^Undo Ann’s first/ })
  await expect.poll(() => document.activeElement).toBe(next)
})

test.each([
  [{ me: '20' }, ['Nobody else is out then.']],
  [
    { bob: '10', cid: '11', ann: '10' },
    ['Also out then: bob, cid.', 'With this, 2 of the 3 in Sales would be out on 2026-03-10.'],
  ],
  [{ bob: '11', cid: '11' }, ['Also out then: bob, cid.', 'With this, everyone in Sales would be out on 2026-03-11.']],
])('who else is out: %j', (days, lines) => {
  const out = Object.entries(days).map(([userId, day]) => ({
    userId,
    fromDay: `2026-03-${day}`,
    toDay: `2026-03-${day}`,
  }))
  const roster = Object.fromEntries(STAFF.map((member) => [member.userId, member]))
  const facts = { request: leaveOf('r', { toDay: '2026-03-13' }), out, roster, nameOf: String, labelFor: String }
  expect(approverOutLines({ ...facts, covered: true })).toEqual(lines)
  expect(approverOutLines({ ...facts, covered: false })).toEqual([])
})

test('hours are read in decimal form only', () => {
  const read = [' 7,5 ', '.5', '1e1', '0', '', '0x10', '1,000.5', '-1', '9000'].map(parseEntitlementHours)
  expect(read.map((hours) => hours?.error ?? hours?.minutes)).toEqual([
    450,
    30,
    600,
    0,
    undefined,
    'number',
    'number',
    'range',
    'range',
  ])
})
