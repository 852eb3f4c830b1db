/*
 * Plays server frames into the time domain through `hear` and checks what comes out: frames sent,
 * store contents, hook results or callbacks. `takeSent` hands over what was sent since its last
 * call, so a test drains it before the step that it measures. Previews and notices are checked
 * through callbacks, because they never enter the store. The clock is fake and moves when a test
 * advances it, which makes re-asks, time-outs and ages in days exact.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ServerFrame, TimeNotice } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { playDomains } from '../../app/test-domains.tsx'
import {
  deciderParts,
  inboxAgeLine,
  mergeTimeInbox,
  type TimeRead,
  timeNoticeLines,
  usePreview,
  useTimeInbox,
  useTimeReads,
} from './index.ts'
import { annsDays, FIRM, FIRM_FRAMES, leaveOf } from './test-company.ts'

const communityId = 'firm'
/**
 * Each `auth-ok` raises the store's `connection` count, which is how a reconnect is told from a
 * quiet stretch.
 */
const RECONNECT: ServerFrame = {
  type: 'auth-ok',
  self: { id: 'me', username: 'Me#0001', displayName: 'Me' },
  features: {},
}
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const balance = (userId: string) =>
  ({
    type: 'leave-balance',
    communityId,
    userId,
    leaveYear: '2026',
    entitlementMinutes: 600,
    usedMinutes: 60,
    remainingMinutes: 540,
  }) as const

/**
 * The firm's frames are played and the sent frames drained first, so the first `takeSent` of a
 * test starts empty.
 */
function setUp(options?: Parameters<typeof playDomains>[1]) {
  const played = playDomains({}, options)
  played.hear(...FIRM_FRAMES)
  played.takeSent()
  const read = (reads: TimeRead[], refresh = false) => renderHook(() => useTimeReads(reads, { refresh }), played).result
  return { ...played, read, time: () => played.domains.time.get() }
}

// Noon local time on 2 March 2026, as months count from 0. Fixtures that call `Date.now()` get
// this moment too.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) }))
afterEach(() => void vi.useRealTimers())

const OWN_BALANCE: TimeRead = { type: 'leave-balance-req', communityId, userId: 'me', leaveYear: '2026' }

// The first ask is drained before the waiting starts. The eight waits make 32 seconds, and the
// five frames found after them are re-asks alone.
test('two views ask once, give up after five re-asks, and a retry asks at once', () => {
  const { read, takeSent } = setUp()
  // The second view is there to ask for the same thing; the checks look at the first.
  const [view] = [read([OWN_BALANCE]), read([OWN_BALANCE])]
  expect(takeSent()).toEqual([OWN_BALANCE])
  for (let wait = 0; wait < 8; wait++) pass(4000)
  expect(takeSent()).toHaveLength(5)
  expect(view.current).toMatchObject({ held: false, timedOut: true, failed: true })
  act(view.current.retry)
  expect(takeSent()).toEqual([OWN_BALANCE])
  expect(view.current).toMatchObject({ timedOut: false, failed: false })
})

test('after a reconnect an answer is still drawn but read again, and somebody else’s doesn’t freshen it', () => {
  const { read, hear, takeSent } = setUp()
  // The answer arrives before a view wants it, so opening the view sends nothing.
  hear(balance('me'))
  const view = read([OWN_BALANCE])
  expect(takeSent()).toEqual([])
  // Ann's balance comes over the new connection but has another read key, so "me" still has to be
  // read again.
  hear(RECONNECT, balance('ann'))
  expect(takeSent()).toContainEqual(OWN_BALANCE)
  expect(view.current).toMatchObject({ held: true, fresh: false })
  hear(balance('me'))
  expect(view.current.fresh).toBe(true)

  takeSent()
  // With `refresh` even an answer from this connection is asked for again, and it isn't fresh
  // until the next one arrives.
  const opened = read([OWN_BALANCE], true)
  expect([takeSent(), opened.current.fresh]).toEqual([[OWN_BALANCE], false])
  hear(balance('me'))
  expect(opened.current.fresh).toBe(true)
})

test('days merge within a connection, and the first answer of the next one replaces them', () => {
  const { hear, time } = setUp()
  const ranges = () => time().scheduleDeviations.firm?.ann?.map(({ fromDay, toDay }) => [fromDay, toDay])
  // 1 to 10 March and 11 to 20 March touch without overlapping, and still become one range.
  hear(annsDays('2026-03-01', '2026-03-10'), annsDays('2026-03-11', '2026-03-20'))
  expect(ranges()).toEqual([['2026-03-01', '2026-03-20']])
  // 5 March lies inside the held range. Merging would leave 1 to 20 March, so the single day
  // proves that the old range went.
  hear(RECONNECT, annsDays('2026-03-05', '2026-03-05'))
  expect(ranges()).toEqual([['2026-03-05', '2026-03-05']])
})

test('a balance and a contract patch their row, and who leaves is forgotten everywhere but in one’s own lists', () => {
  const { hear, time } = setUp()
  const row = {
    userId: 'ann',
    entitlementMinutes: null,
    usedMinutes: 0,
    hasContract: true,
    canEdit: true,
    carriedMinutes: 30,
  }
  const sick = { usedMinutes: 1, allowanceMinutes: null, allowanceFrom: 'default' } as const
  hear({
    type: 'leave-setup-list',
    communityId,
    leaveYear: '2026',
    members: [
      { ...row, sick },
      { ...row, userId: 'bob' },
    ],
  })
  // Kept to compare by identity later: Ann's changes and her departure must not rebuild Bob's row.
  const bob = time().leaveSetupLists.firm?.['2026']?.[1]
  hear(
    balance('ann'),
    ...(['mine', 'pending'] as const).map((scope) => ({
      type: 'leave-requests' as const,
      communityId,
      scope,
      requests: [leaveOf('r')],
    })),
  )
  // The balance fills in 600 and 60 and leaves `carriedMinutes` at 30, since it has no pots. Ann's
  // `sick` part is gone from the patched row.
  expect(time().leaveSetupLists.firm?.['2026']?.[0]).toEqual({ ...row, entitlementMinutes: 600, usedMinutes: 60 })
  // Here the pots are given and `carried` is null, which clears the 30 carried minutes instead of
  // keeping them.
  hear({ ...balance('ann'), pots: { year: { entitlementMinutes: 600, remainingMinutes: 540 }, carried: null } })
  expect(time().leaveSetupLists.firm?.['2026']?.[0]?.carriedMinutes).toBeUndefined()
  hear({ type: 'member-schedules', communityId, userId: 'ann', schedules: [] })
  expect(time().leaveSetupLists.firm?.['2026']).toMatchObject([{ hasContract: false }, { hasContract: true }])

  const before = time()
  // Cid has no records here, so the very same state object must come back and no reader is woken.
  hear({ type: 'community-member-delta', communityId, removedIds: ['cid'] })
  expect(time()).toBe(before)
  hear({ type: 'community-member-delta', communityId, removedIds: ['ann'] })
  expect(time().leaveSetupLists.firm?.['2026']?.[0]).toBe(bob)
  // Ann's request stays in `mine`, the viewer's own list, and goes from `pending`, where it would
  // wait for a decision about someone who left.
  expect([time().leaveBalances.firm, time().leaveRequests.firm]).toEqual([{}, { mine: [leaveOf('r')], pending: [] }])
  hear({ type: 'community-removed', communityId })
  expect(JSON.stringify(time())).not.toContain(communityId)
})

test('two previews that arrive together each reach their asker', () => {
  const played = setUp()
  const heard: string[] = []
  // Each nonce gets its own hook, because one `usePreview` drops its earlier wait when a new one
  // starts.
  for (const nonce of ['a', 'b', 'never']) {
    const { result } = renderHook(() => usePreview('holiday-template-preview'), played)
    act(() =>
      result.current.expect(
        nonce,
        (frame) => heard.push(frame.nonce),
        () => heard.push(`${nonce} timed out`),
      ),
    )
  }
  // The second "a" finds no asker: the first one ended that wait. It also stopped the timer, so
  // after ten seconds only "never" times out.
  played.hear(...['a', 'b', 'a'].map((nonce) => ({ type: 'holiday-template-preview' as const, communityId, nonce })))
  pass(10_000)
  expect(heard).toEqual(['a', 'b', 'never timed out'])
})

test('an approver of hours asks for no leave', () => {
  const played = setUp()
  played.hear({
    type: 'community-upsert',
    community: { ...FIRM, ownerId: 'bob', myPerms: { community: PERM.APPROVE_SCHEDULE, channels: {} } },
  })
  played.takeSent()
  renderHook(() => useTimeInbox(FIRM), played)
  expect(played.takeSent()).toEqual([{ type: 'schedule-request-list-req', communityId, scope: 'pending' }])
})

test('the inbox is oldest first, and only leave from the balance gets overdue', () => {
  const aged = (id: string, days: number, typeId = 'holiday') =>
    leaveOf(id, { typeId, createdAt: Date.now() - days * 86_400_000 })
  // "a" and "b" are equally old and go in as b, a, but come out as a, b. The approved request is
  // dropped.
  const leave = [aged('new', 13), aged('b', 14), aged('a', 14, 'unpaid'), leaveOf('done', { state: 'approved' })]
  const items = mergeTimeInbox(leave, undefined, {
    now: Date.now(),
    // `undefined` means that the type isn't known to be free of the balance, so "holiday" still
    // gets the deadline; only `false` takes it away.
    deducts: (typeId) => (typeId === 'unpaid' ? false : undefined),
  })
  expect(items.map((item) => [item.id, inboxAgeLine(item)])).toEqual([
    ['a', 'asked 14 days ago'],
    ['b', '14 days — under Dutch law this now counts as granted. Decide it.'],
    ['new', expect.stringMatching(/^asked 13 days ago · decide by /)],
  ])
})

// Columns are the deciders, those away, and the sentence. The viewer is left out, the manager Max
// goes before the alphabet, and the owner goes last. With Dan, Cid, Bob and the owner, two are
// named and the other two are counted.
test.each([
  ['Bob owner', '', 'Waiting for Bob or the owner'],
  ['Cid Bob owner', '', 'Waiting for Bob, Cid or the owner'],
  ['Dan Cid Bob owner', '', 'Waiting for Bob, Cid or 2 others'],
  ['Bob Max me', '', 'Waiting for Max or Bob'],
  ['owner', 'owner', 'Waiting for the owner — nobody else here can approve your leave'],
  ['me', '', 'Nobody can decide this right now — ask the owner'],
  ['Ann Bob owner', 'Ann', 'Ann is away — Bob or the owner can decide'],
  ['A B C D E F owner', 'A B C', 'A and B and 1 more are away — D, E or 1 other or the owner can decide'],
])('deciders "%s" with "%s" away', (ids, away, sentence) => {
  // Names are the ids themselves, so the sentences can be read straight from the table.
  const context = { viewerId: 'me', ownerId: 'owner', managerId: 'Max', nameOf: (id: string) => id }
  expect(
    deciderParts(ids.split(' '), context, undefined, away.split(' '))
      .map(({ text }) => text)
      .join(''),
  ).toBe(sentence)
})

// "gone" isn't on the roster and becomes "Someone". The absence notice names nobody although Ann
// is on it.
test.each<[Partial<TimeNotice>, string, string]>([
  [{ kind: 'request' }, 'Time off request', 'Ann'],
  [
    { kind: 'nudge', item: { id: 'r', userId: 'gone' } },
    'Someone’s hours change request has waited 0 days',
    'Waiting for a decision',
  ],
  [{ kind: 'decided', outcome: 'reversed', byUserId: 'bob' }, 'Your time off was undone', 'By Bob'],
  [{ kind: 'decided' }, 'Your time off was declined', ''],
  [
    { kind: 'absence', item: { id: 'r', userId: 'ann', fromDay: '2026-03-02' } },
    'Someone on your team is away',
    'See who in the calendar',
  ],
])('the notice %j', (fields, title, body) => {
  const told: unknown[] = []
  const { hear } = setUp({ onTimeNotice: (notice, names) => told.push(timeNoticeLines(notice, names, '2026-03-02')) })
  // `fields` replaces `item` as a whole. The nudge's item therefore has no `kind`, and reads as an
  // hours change rather than leave.
  hear({
    type: 'time-notice',
    kind: 'request',
    communityId,
    item: { kind: 'leave', id: 'r', userId: 'ann' },
    ...fields,
  })
  expect(told).toEqual([{ title, body }])
})
