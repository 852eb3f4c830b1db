/*
 * Drives the add-bot dialog through a played server: frames are fed in with hear, and what the
 * dialog sends is read back with takeSent. The cases cover the permissions a link leads to, the
 * choice between communities, and the wait for the record. Fake timers stand in for real ones, so
 * the time-out is reached by advancing the clock.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../../shared/communities/test-records.ts'
import { ALL_PERMS, BOT_ALLOWED_PERMS, PERM } from '../../../../../shared/permissions.ts'
import { playDomains } from '../../../../app/test-domains.tsx'
import { ECHO_WAIT_MS } from '../../../../domains/communities/index.ts'
import { AddBotModal } from './AddBotModal.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * A community that the person may manage. Without permissions the bot isn't in it; with them it
 * is, holding exactly that mask.
 */
const managed = (id: string, permissions?: number) =>
  communityOf(id, {
    name: id,
    myPerms: { community: PERM.MANAGE_COMMUNITY, channels: {} },
    bots: permissions === undefined ? [] : [{ botId: 'b', name: 'Tally', online: false, scoped: false, permissions }],
  })

/**
 * Answers the bot look-up after rendering, so the form is showing on return. The last takeSent
 * drops what opening has sent, leaving a test only the frames that its own actions cause.
 */
function openDialog(communities = [managed('Yard')], requestedPerms?: number) {
  const server = playDomains()
  server.hear({ type: 'community-list', communities })
  render(<AddBotModal botId="b" requestedPerms={requestedPerms} onClose={() => {}} />, { wrapper: server.wrapper })
  server.hear({ type: 'bot-peek', botId: 'b', bot: { id: 'b', name: 'Tally' } })
  server.takeSent()
  return server
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
const told = () => document.body.textContent
const outwait = () => act(() => vi.advanceTimersByTime(ECHO_WAIT_MS))

// No request gives VIEW and POST. Asking for ADMINISTRATOR alone leaves VIEW, and asking for
// everything is cut down to BOT_ALLOWED_PERMS.
test.each([
  [undefined, PERM.VIEW | PERM.POST],
  [PERM.ADMINISTRATOR, PERM.VIEW],
  [ALL_PERMS, BOT_ALLOWED_PERMS],
])('a link that asks for %s installs with %i', (requested, permissions) => {
  const { takeSent } = openDialog(undefined, requested)
  fireEvent.click(button('Add bot'))
  expect(takeSent()).toEqual([{ type: 'community-bot-install', communityId: 'Yard', botId: 'b', permissions }])
})

test('of two communities one must be chosen, and an update is done only once the record shows it', () => {
  // Yard holds the bot with VIEW only, while the dialog proposes VIEW and POST. The masks differ,
  // so the update stays open until the upsert below brings the matching one.
  const { hear } = openDialog([managed('Yard', PERM.VIEW), managed('Club')])
  expect(button('Add bot').disabled).toBe(true)
  fireEvent.change(screen.getByLabelText('Add to'), { target: { value: 'Yard' } })
  fireEvent.click(button('Update permissions'))
  expect(told()).not.toContain('was added')
  hear({ type: 'community-upsert', community: managed('Yard', PERM.VIEW | PERM.POST) })
  expect(told()).toContain('Tally was added to Yard.')
  expect(document.activeElement).toBe(button('Done'))
})

// The same span passes twice: offline it leaves the attempt waiting, online it ends in "Try
// again". The bare button call is a check in itself, as getByRole throws when nothing matches.
test('the wait runs only while online, and a late answer still counts', () => {
  const { hear, play } = openDialog()
  play({ connection: { authed: false } })
  fireEvent.click(button('Add bot'))
  outwait()
  expect(told()).toContain('You’re offline')

  play({ connection: { authed: true } })
  outwait()
  button('Try again')
  hear({ type: 'community-upsert', community: managed('Yard', PERM.VIEW | PERM.POST) })
  expect(told()).toContain('Tally was added to Yard.')
})
