/*
 * Renders the sessions section with made-up devices and checks what a person reads and can press.
 * `session` builds a record and `show` renders a list with mocked actions, returning those mocks
 * together with `hear`, which plays the part of a newer list arriving. The tests cover the order
 * of the rows, the question before signing out the others, a list that doesn't arrive, and
 * requests that couldn't be sent.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR_MS, shortDate } from '../../../../../shared/days.ts'
import type { SessionRecord } from '../../../../../shared/frames/index.ts'
import { ActiveSessionsSection } from './ActiveSessionsSection.tsx'

/**
 * Taken from the real clock at each call, so the labels are tested with whole hours that lie well
 * away from the 24-hour limits.
 */
const ago = (hours: number) => Date.now() - hours * HOUR_MS

/**
 * By default signed in 23 hours ago, which is under one period of 24 hours and so reads "today" at
 * whatever time of day the test runs. The label is also the id, so labels must differ within a
 * list.
 */
const session = (label: string, fields?: Partial<SessionRecord>): SessionRecord => ({
  id: label,
  label,
  platform: 'desktop',
  createdAt: ago(23),
  lastUsed: ago(2),
  online: false,
  current: false,
  ...fields,
})

const HERE = session('Here', { current: true })

/**
 * With null the section is in the state before any list has come. Both revoke mocks answer true,
 * meaning the request was sent.
 */
function show(sessions: SessionRecord[] | null) {
  const actions = {
    requestSessions: vi.fn(),
    releaseSessions: vi.fn(),
    revokeSession: vi.fn(() => true),
    revokeOtherSessions: vi.fn(() => true),
  }
  const section = (sessions: SessionRecord[] | null) => (
    <ActiveSessionsSection activeSessions={{ sessions, ...actions }} aiConnected={false} onOpenPane={() => {}} />
  )
  const { rerender } = render(section(sessions))
  // Renders into the same tree with the same mocks, so the section keeps its own state, such as an
  // open question.
  return { ...actions, hear: (next: SessionRecord[]) => rerender(section(next)) }
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('this device comes first, then those online, then the last used', () => {
  // Three days old, so both of its dates fall past "yesterday" and are written out.
  const old = session('Old', { lastUsed: ago(5), createdAt: ago(72), mediaKeysAt: ago(72) })
  show([old, session('Recent', { createdAt: ago(25) }), session('Phone', { online: true, lastUsed: 0 }), HERE])
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([
    'HereThis deviceActive 2h ago · Signed in today',
    'PhoneActive now · Signed in todaySign out',
    'RecentActive 2h ago · Signed in yesterdaySign out',
    `OldActive 5h ago · Signed in on ${shortDate(ago(72))}Can open your pictures since ${shortDate(ago(72))}Sign out`,
  ])
})

test('signing out the others asks first, and stops asking when none is left', () => {
  const { revokeOtherSessions, hear } = show([HERE, session('Phone')])
  press('Sign out others')
  expect(screen.getByRole('button', { name: 'Sign them out', description: /signs out 1 other device / })).toBeTruthy()
  expect(revokeOtherSessions).not.toHaveBeenCalled()
  press('Sign them out')
  expect(revokeOtherSessions).toHaveBeenCalledOnce()
  // Opens the question a second time, so that the shorter list arrives while it is being asked.
  press('Sign out others')
  hear([HERE])
  expect(screen.getByRole('button', { name: 'Sign out others' })).toHaveProperty('disabled', true)
})

test('a list that doesn’t come is reported, and again after each new try', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { requestSessions } = show(null)
  // The second round shows that a new try goes back to the loading text and can fail in its turn.
  // The exact counts also show that merely rendering the section requests nothing.
  for (const tries of [1, 2]) {
    expect(screen.getByText('Loading your devices…')).toBeTruthy()
    act(() => vi.advanceTimersByTime(8000))
    press('Try again')
    expect(requestSessions).toHaveBeenCalledTimes(tries)
  }
})

// Each case names the mock that fails and the buttons that lead to it, in the order they are
// pressed; signing out the others takes a confirming press too.
test.each([
  ['revokeSession', ['Sign out Phone']],
  ['revokeOtherSessions', ['Sign out others', 'Sign them out']],
] as const)('%s that could not be sent says so, until it is', (action, buttons) => {
  // Only the first call gives false. The second round of presses gets the mock's usual true.
  show([HERE, session('Phone')])[action].mockReturnValueOnce(false)
  const failure = () => screen.queryByText(/nothing was signed out/, { selector: '.note span' })
  for (const name of buttons) press(name)
  expect(failure()).not.toBeNull()
  // The pattern fits both cases: a single sign-out names the device, while signing out the others
  // gives their count, here 1.
  expect(screen.queryByText(/^Signing out (Phone|1)/)).toBeNull()
  for (const name of buttons) press(name)
  expect(failure()).toBeNull()
  expect(screen.getByText(/^Signing out (Phone|1)/)).toBeTruthy()
})
