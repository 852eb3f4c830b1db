/*
 * Plays the server's side of the invite cards under fake timers. The helper answer feeds in a
 * reply, draw renders a body, pass moves the clock, and takeSent hands over what was sent since it
 * was last called. An answer given before draw is already in the store, so such a card sends no
 * request at first.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import { HOUR_MS, MINUTE_MS } from '../../../../shared/days.ts'
import type { InviteInfo } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { InviteProvider, PEEK_TIMEOUT_MS } from '../../../domains/communities/index.ts'
import { InviteEmbeds } from './InviteEmbeds.tsx'

const PEEK = { type: 'community-invite-peek', code: 'AB12' }
const YARD = { valid: true, communityId: 'y', name: 'Yard' }

let server: ReturnType<typeof playDomains>
const openCommunity = vi.fn()
const draw = () =>
  render(
    <InviteProvider value={{ inviteBase: 'https://chat.example', openCommunity }}>
      <InviteEmbeds body="palvorin://invite/ab12 or https://chat.example/invite/AB12" />
    </InviteProvider>,
    { wrapper: server.wrapper },
  )
const answer = (info: Omit<InviteInfo, 'code'>) => server.hear({ type: 'community-invite-info', code: 'AB12', ...info })
/**
 * The timers set React state, so they have to run inside act for the screen to be up to date
 * afterwards.
 */
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
/**
 * Throws when there is more than one button, so it needs a single card on the screen.
 */
const press = () => fireEvent.click(screen.getByRole('button'))

beforeEach(() => {
  // The fake clock goes in first, so that whatever playDomains sets up already runs on it.
  vi.useFakeTimers()
  server = playDomains()
})
afterEach(() => vi.useRealTimers())

test('the cards of one code ask once between them, again at the time-out, and on Retry', () => {
  draw()
  const second = draw()
  expect([screen.getAllByText('Resolving invite…').length, server.takeSent()]).toEqual([2, [PEEK]])
  pass(PEEK_TIMEOUT_MS)
  expect([screen.getAllByText("Couldn't load this invite").length, server.takeSent()]).toEqual([2, [PEEK]])
  // Two cards would show two Retry buttons, and press can only find one.
  second.unmount()
  press()
  screen.getByText('Resolving invite…')
  expect(server.takeSent()).toEqual([PEEK])
})

test('a double press joins once, and Join returns when nothing came of it', () => {
  answer(YARD)
  draw()
  press()
  press()
  expect(server.takeSent()).toEqual([{ type: 'community-invite-accept', code: 'AB12' }])
  screen.getByText('Joining…')
  // As long as JOINING_MS in the card, so the flag has just fallen back.
  pass(2500)
  screen.getByText('Join')
})

test('a member is led to the community even by an expired invite', () => {
  server.hear({ type: 'community-upsert', community: communityOf('y') })
  // On its own this answer would give a refusal; the community in the store is what makes it a
  // member's card.
  answer({ ...YARD, valid: false, reason: 'expired' })
  draw()
  fireEvent.click(screen.getByText('Joined'))
  expect(openCommunity).toHaveBeenCalledExactlyOnceWith('y')
})

test('a lockout counts down, and the card asks again at its end', () => {
  answer({ valid: false, reason: 'locked-out', lockedUntil: Date.now() + HOUR_MS })
  draw()
  // One minute of the sixty has gone, hence 59 in the text. The 59 minutes passed below reach
  // lockedUntil exactly, and only then is a request sent.
  pass(MINUTE_MS)
  screen.getByText('You can rejoin in 59 minutes')
  expect(server.takeSent()).toEqual([])
  pass(59 * MINUTE_MS)
  expect(server.takeSent()).toEqual([PEEK])
})
