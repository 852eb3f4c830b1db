import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { communityOf, memberOf } from '../../../shared/communities/test-records.ts'
import type { CommunityEvent } from '../../../shared/frames/index.ts'
import { ALL_PERMS, PERM } from '../../../shared/permissions.ts'
import { playDomains } from '../../app/test-domains.tsx'
import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import { eventOf } from '../../domains/calendar/test-events.ts'
import { ConfirmProvider, ToastProvider } from '../../ground/ui/feedback/index.ts'
import { EventCard, UpcomingEventStrip, useEventActions } from './index.ts'

const yard = (mask = ALL_PERMS) => communityOf('yard', { myPerms: { community: mask, channels: {} } })
const later = Date.now() + 7_200_000
const on = { communityId: 'yard', eventId: 'Sync' }
const PRIVATE = eventOf('Sync', { startsAt: later, visibility: 'invitees', attendees: [{ userId: 'ben' }] })
const SITTING = eventOf('Sync', {
  startsAt: later,
  seriesId: 's',
  recurrence: 'weekly',
  repeat: { freq: 'weekly', daysOfWeek: 127, startMinute: 7, durationSec: 60, zone: 'UTC' },
})

function Calendar() {
  const { events, cardActions, form, dialogs } = useEventActions({ community: yard(), selfId: 'me' })
  return (
    <>
      {events?.map((event) => (
        <EventCard key={event.id} event={event} {...cardActions(event)} />
      ))}
      {form}
      {dialogs}
    </>
  )
}

function show(events: CommunityEvent[], screenful = <Calendar />, mask?: number) {
  const played = playDomains({ connection: { features: { eventRepeatFreqs: ['weekly'] } } })
  const members = ['me', 'ben', 'cy'].map((id) => ({ ...memberOf(id), displayName: id }))
  played.hear(
    { type: 'community-list', communities: [yard(mask)] },
    { type: 'community-roster', communityId: 'yard', members },
    { type: 'community-events', communityId: 'yard', events },
  )
  played.takeSent()
  render(
    <ToastProvider>
      <ConfirmProvider>{screenful}</ConfirmProvider>
    </ToastProvider>,
    { wrapper: played.wrapper },
  )
  return played
}

const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }))

test('the arrow keys answer at once', () => {
  const { takeSent } = show([PRIVATE])
  fireEvent.keyDown(screen.getByRole('radio', { name: 'Going' }), { key: 'ArrowLeft' })
  expect(takeSent()).toEqual([{ type: 'community-event-rsvp', ...on, rsvp: 'no' }])
  expect(document.activeElement?.textContent).toBe("Can't")
})

test('changed invitees go out before the update', () => {
  const { takeSent } = show([PRIVATE])
  press('Edit Sync')
  press('Remove ben from the invitees')
  expect(document.activeElement).toBe(screen.getByLabelText('Search members to invite'))
  press('cy', 'checkbox')
  press('Save this event')
  expect(takeSent()).toEqual([
    { type: 'community-event-invite', ...on, add: ['cy'], remove: ['ben'] },
    { type: 'community-event-update', ...on, ringing: false },
  ])
  expect(screen.queryByLabelText('Title')).toBeNull()
})

test.each([
  ['This event', ['startsAt', 'endsAt', 'ringing']],
  ['All events', ['ringing', 'repeat', 'scope']],
])('a new end sends the times of %s, and nothing that wasn’t touched', (scope, names) => {
  const { takeSent } = show([SITTING])
  press('Edit Sync')
  press(scope)
  const ends = screen.getByLabelText<HTMLInputElement>('Ends')
  const anHourLater = new Date(Date.parse(`${ends.value}Z`) + 3_600_000).toISOString().slice(0, 16)
  fireEvent.change(ends, { target: { value: anHourLater } })
  press(`Save ${scope.toLowerCase()}`)
  const any = Object.fromEntries(names.map((name) => [name, expect.anything()]))
  expect(takeSent()).toEqual([{ type: 'community-event-update', ...on, ...any }])
})

test('an event is shown to everyone only after a yes, and only if it still exists', async () => {
  const { takeSent, hear } = show([PRIVATE])
  const widen = () => {
    press('Everyone with access', 'radio')
    press('Save this event')
  }
  press('Edit Sync')
  widen()
  press('Keep it private')
  await screen.findByRole('radio', { name: 'Invite only', checked: true })
  widen()
  hear({ type: 'community-event-removed', ...on })
  press('Make it visible')
  await screen.findAllByText(/cancelled while you were deciding/)
  expect(takeSent()).toEqual([])
})

test('an event that was moved and made invite-only under an open form stays so', () => {
  const { takeSent, hear } = show([eventOf('Sync', { startsAt: later + 3_600_000 })])
  press('Edit Sync')
  hear({ type: 'community-event-upsert', communityId: 'yard', event: PRIVATE })
  fireEvent.change(screen.getByLabelText('Title'), { target: { value: 'Standup' } })
  press('Save this event')
  expect(takeSent()).toEqual([{ type: 'community-event-update', ...on, title: 'Standup', ringing: false }])
})

test('a sitting asks what is meant, and all events are cancelled only after a second question', () => {
  const { takeSent } = show([SITTING])
  press('Cancel Sync')
  press('All events')
  expect(takeSent()).toEqual([])
  press('Keep them')
  press('Cancel Sync')
  press('This event')
  expect(takeSent()).toEqual([{ type: 'community-event-delete', ...on, scope: 'occurrence' }])
})

const NOW = eventOf('Now', { startsAt: Date.now() })
const PAST = eventOf('Past', { startsAt: 0 })

test.each<[CommunityEvent[], ActiveEventCall | null, number, RegExp]>([
  [[PAST, { ...NOW, allDay: true }, PRIVATE], null, ALL_PERMS, /^Syncstarts (in \dh|tomorrow)$/],
  [[NOW], null, ALL_PERMS, /^Nowends in \d+mJoin$/],
  [[NOW], null, PERM.VIEW, /Voice calls are off$/],
  [[{ ...NOW, live: true }], { eventId: 'Now', moved: true }, ALL_PERMS, /in progressRejoin$/],
  [[PAST, NOW], { eventId: 'Past', moved: true }, ALL_PERMS, /^Past.*You’re in this call$/],
])('the strip, case %#', (events, call, mask, text) => {
  show(events, <UpcomingEventStrip communityId="yard" activeEventCall={call} />, mask)
  expect(screen.getByRole('region', { name: 'Upcoming event' }).textContent).toMatch(text)
})
