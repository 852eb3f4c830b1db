import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '../../../../../shared/days.ts'
import type { InviteInfo } from '../../../../../shared/frames/index.ts'
import { playDomains } from '../../../../app/test-domains.tsx'
import { PEEK_TIMEOUT_MS } from '../../../../domains/communities/index.ts'
import { goBack } from '../../../../ground/ui/overlay/index.ts'
import { JoinCommunityModal } from './JoinCommunityModal.tsx'

const PEEK = { type: 'community-invite-peek', code: 'AB12' }
const YARD = { valid: true, communityId: 'y', name: 'Yard', memberCount: 1 }

let server: ReturnType<typeof playDomains>
const onClose = vi.fn()
const open = (code?: string) =>
  render(<JoinCommunityModal initialCode={code} onClose={onClose} />, { wrapper: server.wrapper })
const answer = (info: Omit<InviteInfo, 'code'>) => server.hear({ type: 'community-invite-info', code: 'AB12', ...info })
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const press = (name: string) => fireEvent.click(screen.getByText(name))
const shown = () => screen.getByRole('status').textContent
const buttons = () => [...document.querySelectorAll('footer button')].map((button) => button.textContent)

beforeEach(() => {
  vi.useFakeTimers()
  onClose.mockClear()
  server = playDomains()
})
afterEach(() => vi.useRealTimers())

test('a typed code is looked up afresh, Back returns to its text, and Join accepts it', () => {
  answer({ valid: false, reason: 'paused' })
  open()
  const field = () => screen.getByLabelText<HTMLInputElement>('Invite code or link')
  fireEvent.change(field(), { target: { value: ' ab-12 ' } })
  press('Look up')
  expect([shown(), buttons()]).toEqual(['Looking up invite…', []])

  act(() => goBack())
  expect([field().value, document.activeElement]).toEqual([' ab-12 ', field()])
  press('Look up')
  answer(YARD)
  expect(buttons()).toEqual(['Back', 'Join'])
  press('Join')
  expect(server.takeSent()).toEqual([PEEK, PEEK, { type: 'community-invite-accept', code: 'AB12' }])
  expect(onClose).toHaveBeenCalledOnce()
})

test('without an answer it offers Retry, and a late answer still shows', () => {
  open('ab12')
  pass(PEEK_TIMEOUT_MS)
  expect(buttons()).toEqual(['Close', 'Retry'])
  press('Retry')
  expect([shown(), server.takeSent()]).toEqual(['Looking up invite…', [PEEK, PEEK]])
  pass(PEEK_TIMEOUT_MS)
  expect(shown()).toContain('Still waiting')
  answer({ ...YARD, reason: 'already-member' })
  expect(shown()).toContain("You're already a member of")
  expect(buttons()).toEqual(['Close'])
})

test('a lockout counts down, and the invite is looked up again at its end', () => {
  open('AB12')
  answer({ valid: false, reason: 'locked-out', lockedUntil: Date.now() + 2 * MINUTE_MS })
  pass(MINUTE_MS)
  expect(shown()).toContain('You can rejoin in 1 minute.')
  pass(MINUTE_MS)
  expect([shown(), server.takeSent()]).toEqual(['Looking up invite…', [PEEK, PEEK]])
})
