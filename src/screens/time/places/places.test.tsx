import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  ClientFrame,
  CommunityRecord,
  ServerFrame,
  WorkLocationSpan,
  WorkPatternEntry,
} from '../../../../shared/frames/index.ts'
import { workLocationRefusal, workLocationWindow } from '../../../../shared/time/places/spans.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { useClearMyMarks, useWorkLocationRead } from '../../../domains/time/index.ts'
import { FIRM, FIRM_FRAMES } from '../../../domains/time/test-company.ts'
import { WorkDayCard } from './WorkDayCard.tsx'
import { WorkPatternCard } from './WorkPatternCard.tsx'

const communityId = 'firm'
const DAY = '2026-03-04'
const WEEK = { fromDay: '2026-03-02', toDay: '2026-03-08' }
const HOME = { kind: 'home' } as const
const DOCK = { kind: 'office', officeId: 'dock' } as const

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const nonceOf = (frame: ClientFrame | undefined) => (frame && 'nonce' in frame && frame.nonce) || ''
const play = () => playDomains({ connection: { features: { workLocations: true, workPatterns: true } } })

const answers = (spans: WorkLocationSpan[], days: WorkPatternEntry[] = []): ServerFrame[] => [
  {
    type: 'work-locations',
    communityId,
    ...WEEK,
    members: [{ userId: 'me', spans }],
    offices: [{ id: 'dock', name: 'Dock', zone: null }],
  },
  { type: 'work-patterns', communityId, members: [{ userId: 'me', days }] },
]

function Card({ card, community }: { card: 'day' | 'week'; community: CommunityRecord }) {
  const read = useWorkLocationRead(community, { from: WEEK.fromDay, to: WEEK.toDay })
  const props = { community, read, selfId: 'me' }
  if (card === 'week') return <WorkPatternCard {...props} />
  return <WorkDayCard {...props} userId="me" name="You" day={DAY} todayKey={DAY} firstLines={[]} />
}

function show(card: 'day' | 'week', fields: Partial<CommunityRecord> = {}) {
  const played = play()
  played.hear(...FIRM_FRAMES)
  render(<Card card={card} community={{ ...FIRM, ...fields }} />, { wrapper: played.wrapper })
  played.takeSent()
  return played
}

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-04T12:00Z') }))
afterEach(() => void vi.useRealTimers())

test('a form that opens before its day has loaded saves nothing, and then shows the day’s own place', () => {
  const { hear, takeSent } = show('day')
  press('Save')
  expect(takeSent()).toEqual([])
  hear(...answers([{ fromDay: '2026-03-03', toDay: DAY, part: 'day', location: DOCK }]))
  screen.getByRole('button', { name: /Office/, pressed: true })

  press('Morning')
  screen.getByText(/^Nothing to change/)
  press(/Home/)
  press('Save')
  press('Saving…')
  const sent = takeSent()
  expect(sent).toMatchObject([{ fromDay: DAY, toDay: DAY, part: 'am', location: HOME }])
  const spans = [{ fromDay: DAY, toDay: DAY, part: 'am', location: HOME } as const]
  hear({
    type: 'work-location-update',
    communityId,
    userId: 'me',
    fromDay: DAY,
    toDay: DAY,
    spans,
    appliedNonce: nonceOf(sent[0]),
  })
  screen.getByText('Saved.')

  press(/Somewhere else/)
  screen.getByText('Say where you will be.')
})

test.each([
  [false, 1],
  [true, 0],
])('home on an office day is named, and with block %s sends %i', (block, count) => {
  const { hear, takeSent } = show('day', { workLimit: { maxRemoteDays: null, officeWeekdays: [3], block } })
  hear(...answers([], [{ weekday: 3, part: 'day', location: DOCK }]))
  press(/Home/)
  screen.getByText('Wednesday is an office day at your company.')
  press('Clear this day')
  press('Save')
  expect(takeSent()).toHaveLength(count)
})

test('the marks at a deleted office read as "Office", and an open draft no longer names it', () => {
  const { hear, takeSent } = show('day')
  hear(...answers([], [{ weekday: 3, part: 'day', location: DOCK }]))
  press('Morning')
  hear({ type: 'work-offices', communityId, offices: [] })
  expect(screen.getByRole('listitem').textContent).toBe('🏢Office · every Wednesday')
  press('Save')
  expect(takeSent()).toEqual([expect.objectContaining({ part: 'am', location: { kind: 'office' } })])
})

test('the usual week follows the server until it is edited, and counts the marked days against the limit', () => {
  const { hear, takeSent } = show('week', { workLimit: { maxRemoteDays: 1, officeWeekdays: [], block: true } })
  hear(...answers([{ fromDay: DAY, toDay: DAY, part: 'day', location: HOME }]))
  hear({ type: 'work-pattern-update', communityId, userId: 'me', days: [{ weekday: 1, part: 'day', location: DOCK }] })
  press(/^Split Monday/)
  fireEvent.change(screen.getByLabelText('Monday morning'), { target: { value: 'home' } })
  screen.getByText(/^That makes 1½ remote days/)
  fireEvent.change(screen.getByLabelText('Monday morning'), { target: { value: '' } })
  press('Save')
  expect(takeSent()).toMatchObject([{ days: [{ weekday: 1, part: 'pm', location: DOCK }] }])

  act(() => void vi.advanceTimersByTime(10_000))
  expect(screen.getByRole('alert').textContent).toMatch(/may still have saved/)
  expect(takeSent()).toEqual([{ type: 'work-patterns-req', communityId }])
})

test('a usual week that is edited before the offices have come keeps its named offices', () => {
  const { hear, takeSent } = show('week')
  const monday = { weekday: 1, part: 'day', location: DOCK } as const
  hear({ type: 'work-patterns', communityId, members: [{ userId: 'me', days: [monday] }] })
  press('Save')
  expect(takeSent()).toEqual([])
  fireEvent.change(screen.getByLabelText('Friday'), { target: { value: 'home' } })
  press('Save')
  expect(takeSent()).toMatchObject([{ days: [monday, { weekday: 5, location: HOME }] }])
})

test('a usual week whose office was deleted while it was edited is saved with any office', () => {
  const { hear, takeSent } = show('week')
  hear(...answers([]))
  fireEvent.change(screen.getByLabelText('Monday'), { target: { value: 'office:dock' } })
  hear({ type: 'work-offices', communityId, offices: [] })
  press('Save')
  const [sent] = takeSent()
  const days = [{ weekday: 1, part: 'day', location: { kind: 'office' } } as const]
  expect(sent).toEqual(expect.objectContaining({ days }))
  hear({ type: 'work-pattern-update', communityId, userId: 'me', days, appliedNonce: nonceOf(sent) })
  screen.getByText('Saved.')
})

/** Clears against a server that checks its plain window, and refuses the write with that number. */
function clearAll(scheduleHorizonDays: number, refusedWrite = 0) {
  const { hear, takeSent, wrapper } = play()
  const { result } = renderHook(() => useClearMyMarks({ ...FIRM, scheduleHorizonDays }), { wrapper })
  act(() => result.current.begin())
  const cleared: string[] = []
  for (let [frame] = takeSent(); frame; [frame] = takeSent()) {
    const landed = { communityId, userId: 'me', appliedNonce: nonceOf(frame) }
    const days = frame.type === 'work-location-set' ? frame : null
    const error =
      (days && workLocationRefusal(days, workLocationWindow(DAY, scheduleHorizonDays))) ??
      (cleared.length + 1 === refusedWrite && 'No.')
    if (error) hear({ type: 'community-error', error, for: frame.type, ref: nonceOf(frame) })
    else if (days) hear({ type: 'work-location-update', ...landed, ...WEEK, spans: [] })
    else hear({ type: 'work-pattern-update', ...landed, days: [] })
    if (!error) cleared.push(days ? `${days.fromDay} ${days.toDay}` : 'usual week')
  }
  return { cleared, text: result.current.outcome?.text }
}

test.each([
  [30, ['2026-02-25 2026-04-03', 'usual week']],
  [83, ['2026-02-25 2026-05-26', 'usual week']],
  [90, ['2026-02-25 2026-05-26', '2026-05-27 2026-06-02', 'usual week']],
])('clearing reaches both ends of the window at a horizon of %i days', (horizon, cleared) => {
  expect(clearAll(horizon)).toEqual({ cleared, text: 'Your marks are cleared.' })
})

test.each([
  [1, 'No.'],
  [2, 'No. Part of your marks are cleared (1 of 2 stretches) — press again to finish.'],
  [3, 'No. Your marks are cleared, but your usual week is not — press again to finish.'],
])('a run whose write %i is refused says how far it got', (write, text) => {
  expect(clearAll(90, write).text).toBe(text)
})
