import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '../../shared/days.ts'
import type { ProfileRecord, ServerFrameOf } from '../../shared/frames/index.ts'
import { friend } from '../widgets/forwarding/test-forwards.ts'
import {
  ProfileCard,
  type ProfileTarget,
  type ProfileViewer,
  ReportModal,
  useProfileViewer,
} from '../widgets/people/index.ts'
import { ProfileViewerHost } from './ProfileViewerHost.tsx'
import { playDomains } from './test-domains.tsx'

const KIT = friend('Kit')
const MENTIONED = { userId: 'kit', displayName: 'Kit' }

beforeAll(() => Promise.all([ProfileCard.preload(), ReportModal.preload()]).then(() => {}))
afterEach(() => vi.useRealTimers())

let viewer: ProfileViewer

function Opener() {
  viewer = useProfileViewer()
  return null
}

function openCard(target: ProfileTarget) {
  const server = playDomains()
  const onMessage = vi.fn()
  render(
    <ProfileViewerHost selfId="me" openSecret={vi.fn()} onMessage={onMessage}>
      <Opener />
    </ProfileViewerHost>,
    { wrapper: server.wrapper },
  )
  const open = (next: ProfileTarget) => act(() => viewer.openProfile(next))
  open(target)
  return {
    ...server,
    onMessage,
    open,
    list: (lists: Partial<ServerFrameOf<'friend-list'>>) =>
      server.hear({ type: 'friend-list', friends: [], incoming: [], outgoing: [], ...lists }),
    answer: (fields?: Partial<ProfileRecord>) => server.hear({ type: 'profile-data', profile: { ...KIT, ...fields } }),
  }
}

const button = (name: string) => screen.queryByRole('button', { name })
const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }))
const cardText = () => screen.getByRole('dialog', { name: /^Profile of/ }).textContent

test('a stranger can be added once the profile brings a handle, and the buttons follow the lists', () => {
  const { takeSent, answer, list } = openCard({ ...MENTIONED, status: 'online' })
  expect(cardText()).toContain('Not in your friends')
  press('Add friend')
  expect(takeSent()).toEqual([{ type: 'profile-request', userId: 'kit' }])

  answer()
  press('Add friend')
  expect(takeSent()).toEqual([{ type: 'friend-request', username: 'Kit#1234' }])
  list({ outgoing: [KIT] })
  expect(cardText()).toContain('Request sent')
  list({ incoming: [KIT] })
  press('Decline')
  expect(takeSent()).toEqual([{ type: 'friend-respond', userId: 'kit', accept: false }])
  list({ friends: [KIT], blocked: [KIT] })
  expect(button('Message')).not.toBeNull()
})

test('the own card has no actions', () => {
  openCard({ userId: 'me', displayName: 'Me' })
  expect(screen.getAllByRole('button')).toEqual([button('Close')])
})

test('what the profile lacks is gone, and no presence shows while it cannot be trusted', () => {
  const customStatus = { text: 'Baking', expiresAt: null }
  const { list, answer, play } = openCard({ ...KIT, customStatus, avatarUrl: '/avatars/kit.png' })
  list({ friends: [KIT] })
  expect([cardText(), button("View Kit's profile picture") !== null]).toEqual([
    expect.stringContaining('OnlineBaking'),
    true,
  ])

  answer({ mutualCount: 7, mutuals: ['Ada', 'Bea', 'Cy'].map(friend) })
  expect([cardText().includes('Baking'), button("View Kit's profile picture")]).toEqual([false, null])
  expect(cardText()).toContain('ABC+47 mutual friends · Ada, Bea +5')

  play({ connection: { presenceLive: false } })
  expect(cardText()).not.toContain('Online')
})

test('dismissing returns to the opener; "Message" opens the conversation instead', () => {
  const onReturn = vi.fn()
  const { list, open, onMessage } = openCard({ ...KIT, onReturn })
  list({ friends: [KIT] })
  press('Message')
  expect([onMessage.mock.calls, onReturn.mock.calls, screen.queryByRole('dialog')]).toEqual([[['kit']], [], null])

  open({ ...KIT, onReturn })
  press('Close')
  expect(onReturn).toHaveBeenCalledOnce()
})

test('work lines show only for the community that the card was opened from, with a running clock', () => {
  const now = Date.UTC(2030, 0, 7, 10, 0)
  vi.useFakeTimers({ now })
  const { answer, open } = openCard({ ...KIT, communityId: 'yard' })
  answer({
    workingHoursCommunityId: 'yard',
    workingHours: { zone: 'Asia/Tokyo', working: true, transitions: [{ at: now + HOUR_MS, working: false }] },
    absentUntil: { startsAt: now + HOUR_MS, endsAt: now + 50 * HOUR_MS, lastDay: '2030-01-09' },
  })
  act(() => vi.advanceTimersByTime(MINUTE_MS))
  expect(cardText()).toMatch(/Working now until .* · it’s 19:01 there/)
  expect(cardText()).not.toContain('On leave')
  act(() => vi.advanceTimersByTime(HOUR_MS))
  expect(cardText()).toMatch(/On leave until .*Outside working hours it’s 20:01 there/)

  for (const communityId of [undefined, 'club']) {
    open({ ...KIT, communityId })
    expect(cardText()).not.toMatch(/leave|working/i)
  }
})

test.each([
  [true, 'has been sent'],
  [false, 'is waiting for the connection'],
])('a report that left at once: %s says that it %s, and leaves the card open', (left, thanks) => {
  const { play } = openCard(KIT)
  const reportUser = vi.fn(() => left)
  play({ friends: { reportUser } })
  press('More options')
  press('Report', 'menuitem')
  fireEvent.change(screen.getByLabelText('Report reason'), { target: { value: ' spam ' } })
  press('Submit report')
  expect(reportUser).toHaveBeenCalledExactlyOnceWith('kit', 'spam')
  expect(screen.getByRole('dialog', { name: 'Report Kit' }).textContent).toContain(thanks)
  press('Done')
  expect(cardText()).toContain('Kit')
})
