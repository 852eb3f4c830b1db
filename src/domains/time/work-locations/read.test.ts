/*
 * Checks how a view collects work locations: marks are read stretch by stretch, usual weeks once,
 * and both are combined into drawn spans. Each answer played in lets the hook work out its next
 * gap, so the tests alternate between `asked` and `hear`. Stale marks stay drawable after a
 * reconnect while they are read again.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ServerFrame, WorkLocationSpan } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { FIRM, FIRM_FRAMES } from '../test-company.ts'
import { useWorkLocationRead } from './read.ts'

const communityId = 'firm'
const features = { workLocations: true, workPatterns: true }
const MONDAY = '2026-03-02'
const AT_HQ = { kind: 'office', officeId: 'hq' } as const
const homeMorning: WorkLocationSpan = { fromDay: MONDAY, toDay: MONDAY, part: 'am', location: { kind: 'home' } }

/**
 * Nobody has a mark, yet the range counts as held: an empty answer is an answer.
 */
const marks = (fromDay: string, toDay: string): ServerFrame => ({
  type: 'work-locations',
  communityId,
  fromDay,
  toDay,
  members: [],
  offices: [{ id: 'hq', name: 'HQ', zone: null }],
})
/**
 * Weekday 1 is Monday, the day that the tests look at.
 */
const WEEKS: ServerFrame = {
  type: 'work-patterns',
  communityId,
  members: ['ann', 'bob'].map((userId) => ({ userId, days: [{ weekday: 1, part: 'day', location: AT_HQ }] })),
}

function setUp(to: string) {
  const played = playDomains({ connection: { features } })
  played.hear(...FIRM_FRAMES)
  const { result } = renderHook(() => useWorkLocationRead(FIRM, { from: MONDAY, to }), played)
  // Drains every sent frame but keeps the mark reads, so requests for usual weeks don't show up
  // here.
  const asked = () =>
    played.takeSent().flatMap((frame) => (frame.type === 'work-locations-req' ? `${frame.fromDay} ${frame.toDay}` : []))
  return { ...played, result, asked }
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) }))
afterEach(() => void vi.useRealTimers())

test('a long stretch is read in steps up to the horizon, and again from its start after a reconnect', () => {
  const { hear, result, asked } = setUp('2026-12-31')
  // Two steps of 42 days and a rest of 7 reach 31 May, where the window ends although the view
  // wants December.
  for (const step of ['2026-03-02 2026-04-12', '2026-04-13 2026-05-24', '2026-05-25 2026-05-31']) {
    expect(asked()).toEqual([step])
    hear(marks(step.slice(0, 10), step.slice(11)))
  }
  // All marks are in, but the usual weeks aren't, so nothing can be drawn yet.
  expect([result.current.state, result.current.covers(MONDAY, MONDAY)]).toEqual(['loading', false])
  hear(WEEKS)
  expect(result.current.state).toBe('ready')

  hear({ type: 'auth-ok', self: { id: 'me', username: 'Me#0001', displayName: 'Me' }, features })
  expect(asked()).toEqual(['2026-03-02 2026-04-12'])
  // December lies past the window and is cut off before the check, so the stale marks up to 31 May
  // are enough.
  expect(result.current.covers(MONDAY, '2026-12-31')).toBe(true)
  hear(marks(MONDAY, '2026-04-12'))
  // The first answer of the new connection replaces the stale ranges, so cover now ends on 12
  // April.
  expect(result.current.covers(MONDAY, '2026-04-13')).toBe(false)
})

test('a mark lies over the usual week, redraws nobody else, and outlives its office', () => {
  const { hear, result, domains } = setUp('2026-03-08')
  hear(marks(MONDAY, '2026-03-08'), WEEKS)
  const { bob } = result.current.drawn
  hear({
    type: 'work-location-update',
    communityId,
    userId: 'ann',
    fromDay: MONDAY,
    toDay: MONDAY,
    spans: [homeMorning],
    appliedNonce: 'n',
  })
  // The mark takes the morning and the usual week still fills the afternoon.
  expect(result.current.drawn.ann).toEqual([homeMorning, { ...homeMorning, part: 'pm', location: AT_HQ }])
  expect(result.current.drawn.bob).toBe(bob)

  hear({ type: 'work-offices', communityId, offices: [] })
  // The place stays an office, but loses the id that no longer leads anywhere.
  expect(result.current.dayOf('ann', MONDAY).pm).toEqual({ kind: 'office' })
  hear({ type: 'community-upsert', community: { ...FIRM, workLocationsOff: true } })
  // Switching off clears marks and weeks but keeps the applied nonce, so a write that waits for it
  // can still finish.
  expect(domains.workLocations.get()).toEqual(
    expect.objectContaining({ workLocations: {}, workPatterns: {}, workLocationApplied: { firm: ['n'] } }),
  )
})
