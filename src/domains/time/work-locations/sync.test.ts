/*
 * Checks whether a write that waited for a connection is still sent after a reconnect or gives way
 * to a newer choice. Each case joins the real sync to a `PlainOutbox` through `settingOf`. It then
 * plays an answer, the write, a new sign-in and a second answer, in that order, because the outbox
 * can only judge the write by comparing the two answers.
 */
import { expect, test, vi } from 'vitest'
import type { ClientFrame, ServerFrame, WorkLocationSpan, WorkPatternEntry } from '../../../../shared/frames/index.ts'
import { PlainOutbox } from '../../../ground/gateway/plain-outbox.ts'
import { createWorkLocationSync } from './sync.ts'

const firm = { communityId: 'firm' }
const MONDAY = { fromDay: '2026-03-02', toDay: '2026-03-02' }
const HOME = { kind: 'home' } as const
const OFFICE = { kind: 'office' } as const

/** What the server holds of "me": marks on Monday, and a usual week. */
const marks = (...spans: Omit<WorkLocationSpan, 'fromDay' | 'toDay'>[]): ServerFrame => ({
  type: 'work-locations',
  ...{ ...firm, ...MONDAY, offices: [] },
  members: [{ userId: 'me', spans: spans.map((span) => ({ ...MONDAY, ...span })) }],
})
const week = (...days: WorkPatternEntry[]): ServerFrame => ({
  type: 'work-patterns',
  ...firm,
  members: [{ userId: 'me', days }],
})
/**
 * A null location is a write too: it clears the part.
 */
const mark = (part: 'day' | 'am', location: typeof HOME | null): ClientFrame => ({
  type: 'work-location-set',
  ...{ ...firm, ...MONDAY, nonce: 'n', part, location },
})
const homeOnFriday: ClientFrame = {
  type: 'work-pattern-set',
  ...{ ...firm, nonce: 'n', days: [{ weekday: 5, part: 'day', location: HOME }] },
}

// `before` is what the server said when the write was made, and `now` is what it says after the
// reconnect. `sent` counts the writes that go out, and `lost` holds the labels of those that were
// dropped.
test.each<[string, ClientFrame, before: ServerFrame, now: ServerFrame, sent: number, lost: unknown[]]>([
  ['a day goes if nobody touched it', mark('day', HOME), marks(), marks(), 1, []],
  [
    'a day gives way to a newer choice',
    mark('day', HOME),
    marks(),
    marks({ part: 'day', location: OFFICE }),
    0,
    ['Where you work'],
  ],
  [
    'a cleared day too',
    mark('day', null),
    marks({ part: 'day', location: HOME }),
    marks({ part: 'day', location: OFFICE }),
    0,
    ['Where you work'],
  ],
  [
    'a morning goes beside a newer afternoon',
    mark('am', HOME),
    marks(),
    marks({ part: 'pm', location: OFFICE }),
    1,
    [],
  ],
  ['a usual week goes if nobody touched it', homeOnFriday, week(), week(), 1, []],
  [
    'a usual week gives way to a newer one',
    homeOnFriday,
    week(),
    week({ weekday: 1, part: 'day', location: HOME }),
    0,
    ['Your usual week'],
  ],
])('of what waited for the connection, %s', (_, frame, before, now, sent, lost) => {
  // `ask` only records that a read was requested. The test gives the answer itself by handling
  // `now`.
  const [write, ask, onDrop] = [vi.fn((_frame: ClientFrame) => true), vi.fn(() => true), vi.fn()]
  const { handle, settingOf } = createWorkLocationSync(() => ({ send: write, selfIdRef: { current: 'me' } }))
  const outbox = new PlainOutbox({ settingOf, ask, onDrop })
  handle(before)
  // The callback returns false, so the frame isn't taken and stays with the outbox.
  outbox.send(frame, () => false)

  // This turns the held answer stale, so the first resend has to ask before it may write. The
  // second resend comes before the answer and must not ask again, hence no writes and one ask.
  handle({ type: 'auth-ok', self: { id: 'me', username: 'Me#0001', displayName: 'Me' } })
  outbox.resend(write)
  outbox.resend(write)
  expect([write.mock.calls.length, ask.mock.calls.length]).toEqual([0, 1])
  handle(now)
  outbox.resend(write)
  // The calls and their arguments are flattened down to single entries, and the set folds repeated
  // labels into one.
  const names = new Set(onDrop.mock.calls.flat(2).flatMap((entry) => entry.lost))
  expect([write.mock.calls.length, [...names]]).toEqual([sent, lost])
})
