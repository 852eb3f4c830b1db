import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import type {
  LeaveRequestRecord,
  ScheduleDeviation,
  ServerFrame,
  SickReportRecord,
} from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { blocks, contract } from '../../../../shared/time/test-blocks.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { annsDays, FIRM, FIRM_FRAMES, leaveOf, STAFF } from '../../../domains/time/test-company.ts'
import { REASK_MS, REASK_TRIES } from '../../../ground/gateway/reask.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { CommunityHoursSection } from './CommunityHoursSection.tsx'
import { SickSteps } from './SickSteps.tsx'
import { OwnTime } from './test-own-time.tsx'

const communityId = 'firm'
const ME = { communityId, userId: 'me' }
const FEATURES = { sickReports: true, leaveSpans: true, leaveCancel: true, leaveCarry: true } as const

const button = (name: string | RegExp) => screen.getByRole('button', { name })
const press = (name: string | RegExp) => act(async () => void fireEvent.click(button(name)))
const type = (label: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const typedIn = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label).value

const days = (...deviations: ScheduleDeviation[]) => ({ ...annsDays('2026-01-01', '2026-12-31', deviations), ...ME })
const day = (dayKey: string, hours: string) => ({ dayKey, blocks: blocks(hours), updatedAt: 1 })
const myLeave = (...requests: Partial<LeaveRequestRecord>[]): ServerFrame => ({
  type: 'leave-requests',
  communityId,
  scope: 'mine',
  requests: requests.map((fields) => leaveOf('r', { userId: 'me', requestedBy: 'me', ...fields })),
})
const mySick = (...reports: Partial<SickReportRecord>[]): ServerFrame => ({
  type: 'sick-reports',
  communityId,
  scope: 'mine',
  reports: reports.map((fields) => ({ id: 's', userId: 'me', reportedBy: 'me', fromDay: '2026-03-02', ...fields })),
})

const ANSWERS: ServerFrame[] = [
  { type: 'leave-types', communityId, types: [{ id: 'holiday', name: 'Holiday', deductsFromBalance: true }] },
  { type: 'leave-balance', ...ME, leaveYear: '2026', entitlementMinutes: 4800, usedMinutes: 0, remainingMinutes: 4800 },
  { type: 'member-schedules', ...ME, schedules: [contract()] },
  { type: 'schedule-requests', communityId, scope: 'mine', requests: [] },
  days(),
  myLeave(),
  mySick(),
]

function show(answers = ANSWERS, perms = 0) {
  const firm = communityOf('firm', { kind: 'company', ownerId: 'bob', myPerms: { community: perms, channels: {} } })
  const played = playDomains({ connection: { features: FEATURES } })
  played.hear(
    { type: 'community-list', communities: [firm] },
    { type: 'community-roster', communityId, members: STAFF },
    ...answers,
  )
  render(<OwnTime community={firm} />, { wrapper: played.wrapper })
  return played
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) }))
afterEach(() => {
  vi.useRealTimers()
})

test('the days that are read follow the zone of the contract', () => {
  vi.setSystemTime(Date.UTC(2026, 0, 31, 11, 30))
  const { takeSent } = show([{ type: 'member-schedules', ...ME, schedules: [contract({ zone: 'Pacific/Auckland' })] }])
  expect(takeSent().filter(({ type }) => type === 'schedule-deviation-list-req')).toMatchObject([
    { fromDay: '2026-01-01', toDay: '2026-01-31' },
    { fromDay: '2026-02-01', toDay: '2026-05-02' },
  ])
})

test('with no answer at all, every card offers a retry after half a minute', async () => {
  const { takeSent } = show([])
  for (let ask = 0; ask < REASK_TRIES; ask++) wait(REASK_MS)
  wait(SCHEDULE_LOAD_TIMEOUT_MS - 1)
  expect(screen.queryByText('Your leave balance didn’t load.')).toBeNull()
  wait(1)
  expect(screen.getAllByRole('button', { name: 'Retry' })).toHaveLength(3)
  takeSent()
  fireEvent.click(screen.getAllByRole('button', { name: 'Retry' })[1] ?? document.body)
  expect(takeSent()).toContainEqual({ type: 'leave-balance-req', ...ME, leaveYear: '2026' })
  expect(screen.queryByText('Your leave balance didn’t load.')).toBeNull()
})

test('an unanswered request keeps its nonce until the draft changes, and a late arrival closes the sheet', async () => {
  const { takeSent, hear } = show()
  async function sendInVain() {
    await press('Send request')
    await press('Sending…')
    wait(SCHEDULE_LOAD_TIMEOUT_MS)
    screen.getByText(/^No answer from the server yet/)
    return takeSent().flatMap((frame) => (frame.type === 'leave-request' ? frame.nonce : []))
  }
  await press('Ask for time off')
  type('First day', '2026-03-09')
  const first = await sendInVain()
  expect(first).toHaveLength(1)
  expect(await sendInVain()).toEqual(first)
  type('First day', '2026-03-10')
  expect(await sendInVain()).not.toEqual(first)

  hear(myLeave({ fromDay: '2026-03-09' }))
  screen.getByRole('dialog')
  hear(myLeave({ id: 'new', fromDay: '2026-03-10' }))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a refusal without a reference frees the sheet, and is not called a missing answer', async () => {
  const { hear } = show()
  await press('Ask for time off')
  type('First day', '2026-03-09')
  await press('Send request')
  button('Sending…')
  hear({ type: 'community-error', error: 'No.', for: 'leave-request' })
  button('Send request')
  wait(SCHEDULE_LOAD_TIMEOUT_MS)
  expect(screen.queryByText(/^No answer/)).toBeNull()
})

test('an end that is typed digit by digit leaves the start alone', async () => {
  const { takeSent } = show()
  await press('Ask for time off')
  type('First day', '2026-03-09')
  await press('Morning')
  for (const typed of ['1', '14', '14:', '14:0', '14:00']) type('Until', typed)
  await press('Send request')
  expect(takeSent().at(-1)).toMatchObject({ type: 'leave-request', span: { startMinute: 540, endMinute: 840 } })
})

test('a refused withdrawal stays open with its reason, until the request’s state changes', async () => {
  const { hear, takeSent } = show([...ANSWERS, myLeave({})])
  await press('Withdraw')
  expect(document.activeElement).toBe(button('Keep it'))
  await press('Keep it')
  expect(document.activeElement).toBe(button('Withdraw'))
  await press('Withdraw')
  await press('Withdraw')
  await press('Withdrawing…')
  expect(takeSent().filter(({ type }) => type === 'leave-request-cancel')).toHaveLength(1)

  hear({ type: 'community-error', error: 'Too late.', for: 'leave-request-cancel', ref: 'r' })
  screen.getByText('Too late.')
  button('Keep it')
  hear(myLeave({ state: 'approved' }))
  expect(screen.queryByText('Too late.')).toBeNull()
  expect(document.activeElement?.contains(button('Cancel leave'))).toBe(true)
  expect(document.activeElement).not.toBe(document.body)
})

test('reporting sick, and being back tomorrow', async () => {
  // Today is the contract's, whatever the device's zone.
  vi.setSystemTime(Date.UTC(2026, 2, 2, 12))
  const { hear, takeSent } = show()
  await press('Report sick')
  type('Expect to be back (optional)', '2026-03-02')
  await press('Report sick')
  screen.getByText('The day you expect to be back is after the first sick day.')
  type('Expect to be back (optional)', '')
  await press('Report sick')
  hear(mySick({}))
  expect(document.activeElement?.textContent).toBe('Sick')
  expect(screen.queryByRole('button', { name: 'I’m back today' })).toBeNull()
  await press('Back tomorrow')
  expect(takeSent().filter(({ type }) => !type.endsWith('-req'))).toEqual([
    { type: 'sick-report', communityId, fromDay: '2026-03-02' },
    { type: 'sick-recovered', communityId, reportId: 's', recoveredDay: '2026-03-03' },
  ])
  hear(mySick({ recoveredDay: '2026-03-03' }))
  screen.getByText(/^Off sick today/)
  hear(mySick({ reportedBy: 'ann' }))
  expect(screen.queryByRole('button', { name: /^Withdraw/ })).toBeNull()
})

test('a shorter day is made up on a suggested day, and has landed only when both days hold it', async () => {
  const { hear, takeSent } = show([...ANSWERS, days(day('2026-03-04', '9-21'))], PERM.MANAGE_OWN_SCHEDULE)
  await press('Ask for time off')
  await press('Shorter day')
  type('Which day', '2026-03-03')
  await press('Make it shorter')
  // Wednesday is twelve hours long already.
  expect(screen.getAllByRole('button', { name: /^\+1h/ }).map((slot) => slot.textContent)).toEqual([
    '+1h on Thu, Mar 5, until 18:00',
    '+1h on Fri, Mar 6, until 18:00',
  ])
  await press(/^\+1h on Thu/)
  await press('Apply the change')
  const changes = [day('2026-03-03', '9-16'), day('2026-03-05', '9-18')]
  expect(takeSent().at(-1)).toEqual({
    type: 'schedule-deviation-set',
    ...ME,
    changes: changes.map(({ dayKey, blocks }) => ({ dayKey, blocks })),
  })

  hear(days(day('2026-03-20', '9-12')))
  wait(SCHEDULE_LOAD_TIMEOUT_MS)
  screen.getByText(/^The server has not confirmed that change yet/)
  expect(typedIn('Tue, Mar 3 end')).toBe('16:00')
  await press('Apply the change')
  hear(days(...changes))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a step is ticked once, until the server sends the steps again', async () => {
  const onSet = vi.fn()
  const steps = () => [1, 6].map((week) => ({ week, dueDay: '2026-03-01', done: week === 1 }))
  const list = () => <SickSteps reportId="s" name="Ann" todayKey="2026-03-02" steps={steps()} onSet={onSet} />
  const { rerender } = render(list())
  screen.getByText('Week 6 · Problem analysis · was due Sun, Mar 1')
  await press(/^All steps/)
  const tick = (week: number) => fireEvent.click(screen.getByRole('checkbox', { name: new RegExp(`^Week ${week}`) }))
  for (const week of [6, 6, 1]) tick(week)
  rerender(list())
  tick(6)
  expect(onSet.mock.calls).toEqual([
    ['s', 6, true],
    ['s', 1, false],
    ['s', 6, true],
  ])
})

const carriedUntilApril = (remainingMinutes: number, expiredMinutes: number): ServerFrame => ({
  type: 'leave-balance',
  ...ME,
  leaveYear: '2026',
  entitlementMinutes: 4800,
  usedMinutes: 0,
  remainingMinutes: 4800 + remainingMinutes,
  pots: {
    year: { entitlementMinutes: 4800, remainingMinutes: 4800 },
    carried: {
      inMinutes: 600,
      cappedMinutes: 0,
      takenMinutes: 0,
      expiresOn: '2026-04-01',
      atRiskMinutes: remainingMinutes,
      remainingMinutes,
      expiredMinutes,
    },
  },
})

test('carried hours can be chosen up to the day before they lapse, and from that day on a note says why not', async () => {
  const { takeSent } = show([...ANSWERS, carriedUntilApril(600, 0)])
  screen.getByText(/10h of it expires on 1 April/)
  await press('Ask for time off')
  type('First day', '2026-03-31')
  button('Carried hours first (10h)')
  screen.getByText('8h from carried hours')
  expect(screen.getByRole('dialog').textContent).toContain('leaving 82h')
  expect(screen.queryByText(/^Your carried hours expire/)).toBeNull()

  type('First day', '2026-04-01')
  expect(screen.queryByText('Take it from')).toBeNull()
  screen.getByText('Your carried hours expire on 1 April, so this comes from 2026’s hours.')
  expect(screen.getByRole('dialog').textContent).toContain('leaving 72h')
  await press('Send request')
  const request = takeSent().at(-1)
  expect(request).toMatchObject({ type: 'leave-request', fromDay: '2026-04-01' })
  expect(JSON.stringify(request)).not.toContain('carried')
})

test('once carried hours have lapsed, the card says so and an open sheet loses the choice', async () => {
  vi.setSystemTime(new Date(2026, 2, 31, 12))
  const { hear } = show([...ANSWERS, carriedUntilApril(600, 0)])
  await press('Ask for time off')
  type('First day', '2026-03-31')
  screen.getByText('Take it from')
  hear(carriedUntilApril(0, 600))
  screen.getByText(/10h expired on 1 April/)
  expect(screen.queryByText(/of it expires on/)).toBeNull()
  expect(screen.queryByText('Take it from')).toBeNull()
})

test('a member sees that a past day of theirs was corrected, and by whom', () => {
  vi.setSystemTime(new Date(2026, 2, 5, 12))
  const { hear, wrapper } = playDomains()
  hear(...FIRM_FRAMES, ...ANSWERS, { ...days(), toDay: '2027-12-31' })
  render(<CommunityHoursSection community={FIRM} selfId="me" />, { wrapper })
  expect(screen.queryByText(/^Corrections to days/)).toBeNull()

  const dayKey = '2026-03-03'
  hear({
    ...days(day(dayKey, '9-12')),
    fromDay: dayKey,
    toDay: dayKey,
    corrections: [
      { dayKey, before: blocks('9-17'), after: blocks('9-12'), correctedAt: Date.now(), correctedBy: 'ann' },
    ],
  })
  screen.getByText('Corrections to days that already happened')
  expect(screen.getByRole('listitem').textContent).toBe('Tue, Mar 3 was 09:00–17:00 → now 09:00–12:00 · Ann')
})
