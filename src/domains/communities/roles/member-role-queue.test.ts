/*
 * Runs the role queue hook against a played connection, with a fake clock and a roster that the
 * test itself replaces. Each test ticks members, then moves the roster, the clock or the
 * connection, and compares the frames sent with the mark left on a row. Nothing answers a sent
 * change by itself: it succeeds when the test shows a new roster, and fails when `ECHO_WAIT_MS`
 * runs out first.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memberOf, roleOf } from '../../../../shared/communities/test-records.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { ECHO_WAIT_MS } from './echo-wait.ts'
import { useMemberRoleQueue } from './use-member-role-queue.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Wrapped in `act`, so that state set by a timer is rendered before the next expectation reads it.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
/**
 * All three members are on every roster and only the role differs. A missing member would make
 * `settled` drop the change instead of judging it.
 */
const rosterWith = (...holders: string[]) =>
  Object.fromEntries(['a', 'b', 'c'].map((id) => [id, memberOf(id, { roleIds: holders.includes(id) ? ['crew'] : [] })]))

function openQueue() {
  const { wrapper, takeSent, play } = playDomains()
  const roles = [roleOf('crew', 1)]
  const { result, rerender, unmount } = renderHook((props) => useMemberRoleQueue('yard', props.roster, props.roles), {
    wrapper,
    initialProps: { roster: rosterWith(), roles },
  })
  return {
    result,
    unmount,
    // Each toggle gets its own `act` and reads `result.current` again, so a second tick on the
    // same member sees what the first one queued.
    tick: (...ids: string[]) => ids.map((id) => act(() => result.current.toggle('crew', id))),
    stateOf: (id: string) => result.current.rowState('crew', id)?.kind,
    // Replaces the whole roster: whoever isn't listed no longer holds the role.
    showHolders: (...ids: string[]) => rerender({ roster: rosterWith(...ids), roles }),
    deleteRole: () => rerender({ roster: rosterWith(), roles: [] }),
    setOnline: (authed: boolean) => play({ connection: { authed } }),
    // Each call takes the frames gathered since the last one, so later expectations list only what
    // is new.
    sent: () =>
      takeSent().map((frame) =>
        frame.type === 'community-member-roles' ? `${frame.add ? '+' : '-'}${frame.userId}` : frame.type,
      ),
  }
}

test('one change is sent at a time, and is done only when the roster shows it', () => {
  const { result, tick, sent, stateOf, showHolders } = openQueue()
  tick('a', 'b')
  expect([sent(), stateOf('a'), result.current.note.text]).toEqual([['+a'], 'pending', ''])
  showHolders('a')
  expect([sent(), stateOf('a'), result.current.note.text]).toEqual([['+b'], undefined, 'Added a.'])
})

test('a second tick cancels an unsent change, and reverses one that is on the wire', () => {
  const { tick, sent, showHolders } = openQueue()
  // The first tick puts +a on the wire and b waits behind it. The second tick on b removes it from
  // the queue, while the second on a can only add -a behind the +a already sent.
  tick('a', 'b', 'b', 'a')
  showHolders('a')
  showHolders()
  expect(sent()).toEqual(['+a', '-a'])
})

test('a refused change fails, can be tried again, and loses its mark for good when it lands late', () => {
  const { result, tick, sent, stateOf, showHolders } = openQueue()
  tick('a', 'b')
  pass(ECHO_WAIT_MS)
  expect([sent(), stateOf('a'), result.current.note.text]).toEqual([
    ['+a', '+b'],
    'failed',
    'Couldn’t add a. Try again.',
  ])
  // The retried change joins the end of the queue, behind b. So b has to run out of its own wait
  // before +a goes out again.
  act(() => result.current.retry('crew', 'a'))
  pass(ECHO_WAIT_MS)
  expect([sent(), stateOf('b')]).toEqual([['+a'], 'failed'])
  showHolders('b')
  // The mark was dropped when the roster showed b as a holder. Losing the role afterwards must not
  // bring it back.
  showHolders()
  expect(stateOf('b')).toBeUndefined()
})

test('offline a change waits, is not called failed, and can be taken back', () => {
  const { tick, sent, stateOf, setOnline } = openQueue()
  setOnline(false)
  tick('a', 'b')
  pass(10 * ECHO_WAIT_MS)
  expect([sent(), stateOf('a')]).toEqual([[], 'waiting'])
  tick('a')
  setOnline(true)
  // The wait counts from the sending and not from the tick, so one millisecond short of it b is
  // still pending.
  pass(ECHO_WAIT_MS - 1)
  expect([sent(), stateOf('a'), stateOf('b')]).toEqual([['+b'], undefined, 'pending'])
})

test('a change whose answer may have been lost with the connection is judged by a fresh roster', () => {
  const { tick, sent, stateOf, setOnline } = openQueue()
  tick('a')
  setOnline(false)
  pass(10 * ECHO_WAIT_MS)
  setOnline(true)
  // The time offline doesn't count against the change. The reconnect asks for the roster and
  // doesn't send +a a second time.
  pass(ECHO_WAIT_MS - 1)
  expect([sent(), stateOf('a')]).toEqual([['+a', 'community-roster-req'], 'pending'])
})

test('closing the pane sends what is left, unless its role is gone', () => {
  const closed = openQueue()
  closed.tick('a', 'b', 'c')
  // Nothing has confirmed +a, yet b and c go out at once, because no later roster can move the
  // queue on after the unmount.
  closed.unmount()
  expect(closed.sent()).toEqual(['+a', '+b', '+c'])

  const deleted = openQueue()
  deleted.tick('a', 'b')
  // With the role gone `settled` empties the queue, so the unmount finds no b to send.
  deleted.deleteRole()
  deleted.unmount()
  expect(deleted.sent()).toEqual(['+a'])
})
