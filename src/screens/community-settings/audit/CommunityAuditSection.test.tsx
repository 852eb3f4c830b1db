import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import type { AuditLogEntry, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { type CommunityKind, FILTER_DEBOUNCE_MS } from '../../../domains/communities/index.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { CommunityAuditSection } from './CommunityAuditSection.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const ASK = { type: 'community-audit-req', communityId: 'yard' }
const ON_BEA = { ts: 1000, targetId: 'bea', targetName: 'Bea' }
const KICK = { ...ON_BEA, id: 'kick', action: 'member.kick', actorId: 'al', actorName: 'Al' }
const JOIN = { ...ON_BEA, id: 'join', action: 'member.join', actorId: 'bea', actorName: 'Bea' }

const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const show = (value: string) => fireEvent.change(screen.getByLabelText('Show'), { target: { value } })
const lines = () => screen.queryAllByRole('listitem').map((item) => item.querySelector('p')?.textContent.trim())
const offers = (label: string) => screen.queryByText(label, { selector: 'option' }) !== null

function openPane(kind: CommunityKind = 'social', mask = 0) {
  const { wrapper, hear, takeSent, play } = playDomains({ connection: { authed: true } })
  const yard = (more: number) =>
    communityOf('yard', { kind, myPerms: { community: PERM.VIEW_AUDIT_LOG | more, channels: {} } })
  hear({ type: 'community-list', communities: [yard(mask)] })
  takeSent()
  render(<CommunityAuditSection community={yard(mask)} />, { wrapper })
  expect(takeSent()).toEqual([ASK])
  return {
    takeSent,
    reconnect() {
      play({ connection: { authed: false } })
      play({ connection: { authed: true } })
    },
    withdrawRights: () => hear({ type: 'community-upsert', community: yard(0) }),
    answer: (entries: AuditLogEntry[], fields?: Partial<ServerFrameOf<'community-audit'>>) =>
      hear({ type: 'community-audit', communityId: 'yard', entries, more: false, ...fields }),
  }
}

test('two quick changes of the filter ask once, and a late answer to another filter stays out', () => {
  const { takeSent, answer } = openPane()
  show('member.join')
  pass(FILTER_DEBOUNCE_MS - 1)
  show('member.kick')
  pass(FILTER_DEBOUNCE_MS)
  expect(takeSent()).toEqual([{ ...ASK, action: 'member.kick' }])
  answer([KICK], { action: 'member.kick' })
  answer([KICK, JOIN])
  expect(lines()).toEqual(['Al removed a member Bea'])

  show('')
  expect(lines()).toEqual(['Al removed a member Bea', 'Bea joined the community'])
  show('member.kick')
  pass(FILTER_DEBOUNCE_MS)
  expect(takeSent()).toEqual([])
})

test('a first or an older page that doesn’t arrive can be asked for again', () => {
  const { takeSent, answer } = openPane()
  pass(SCHEDULE_LOAD_TIMEOUT_MS)
  press('Try again')
  expect(takeSent()).toEqual([ASK])
  answer([KICK], { more: true })

  press('Load older entries')
  press('Loading…')
  pass(SCHEDULE_LOAD_TIMEOUT_MS)
  screen.getByText('Couldn’t load older entries.')
  press('Try again')
  const older = { ...ASK, beforeTs: KICK.ts, beforeId: KICK.id }
  expect(takeSent()).toEqual([older, older])
  answer([{ id: 'new', ts: 1, action: 'x.y', targetKind: 'constructor' }], { beforeId: KICK.id, more: true })
  expect(lines()[1]).toBe('Deleted user took an action this version doesn’t recognise')
  screen.getByRole('button', { name: 'Load older entries' })
})

test('after an outage the log is asked for again, unless someone has gone on to older entries', () => {
  const { takeSent, answer, reconnect } = openPane()
  answer([KICK], { more: true })
  reconnect()
  expect(takeSent()).toContainEqual(ASK)

  press('Load older entries')
  answer([JOIN], { beforeId: KICK.id })
  takeSent()
  reconnect()
  expect(takeSent()).toEqual([])
  expect(lines()).toHaveLength(2)
})

test('only a company offers its time administration', () => {
  openPane('social', PERM.MANAGE_LEAVE)
  expect(['Changed the leave types', 'Changed the public holidays'].map(offers)).toEqual([false, true])
})

test('a filter goes with the right that it needs', () => {
  const { takeSent, withdrawRights } = openPane('company', PERM.APPROVE_LEAVE)
  expect(['Decided a leave request', 'Set a member’s leave entitlement'].map(offers)).toEqual([true, false])
  show('leave.decide')
  pass(FILTER_DEBOUNCE_MS)
  withdrawRights()
  pass(FILTER_DEBOUNCE_MS)
  expect(takeSent()).toEqual([{ ...ASK, action: 'leave.decide' }, ASK])
})
