// What becomes of settings whose connection dies just after they were written, on the real slices and service.
import { expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryService } from '../../service/index.ts'
import { HOUR_MS } from '../../shared/days.ts'
import type { ClientFrame, TimeClientFrame } from '../../shared/frames/index.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { PERM } from '../../shared/permissions.ts'
import { blocks } from '../../shared/time/test-blocks.ts'
import { startClient } from './client.ts'
import { seededDice } from './dice.ts'
import { createNetwork } from './network.ts'
import { passTime } from './time.ts'

type InCompany<Frame> = Frame extends { communityId: string } ? Omit<Frame, 'communityId'> : never
type Change = InCompany<ClientFrame>

const DAYS = { fromDay: '2026-01-12', toDay: '2026-01-16' }
const MONDAY = { fromDay: '2026-01-12', toDay: '2026-01-12' }
const HOME = { kind: 'home' } as const
const WEEKLY = { freq: 'weekly', daysOfWeek: 0b10, startMinute: 600, durationSec: 3600, zone: 'UTC' }

/** Ada owns a company and has opened its panes on her laptop. Bea is off sick. */
async function startLaptop() {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const [clock, dice] = [manualClock(), seededDice(1)]
  const service = createMemoryService({ clock, random: dice.random, log: () => {} })
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  const { communityId } = service.createCompany(ada.id, { memberIds: [bea.id] })
  service.sendTimeFrame(ada.id, { type: 'sick-report', communityId, userId: bea.id, fromDay: '2025-12-24' })
  const startsAt = clock.now() + 24 * HOUR_MS
  const ids = {
    userId: bea.id,
    roleId: service.createRole(communityId, { name: 'Crew' }).id,
    channelId: service.createChannel(communityId, 'plans').id,
    reportId: service.sickReports(communityId, bea.id)[0]?.id ?? '',
    dinner: { eventId: service.createEvent(ada.id, communityId, { title: 'Dinner', startsAt }).id },
    watch: { eventId: service.createEvent(ada.id, communityId, { title: 'Watch', startsAt, repeat: WEEKLY }).id },
  }

  const told: string[] = []
  const network = createNetwork({ service, clock, dice, tap: { onArrived() {}, onSent: () => () => {} } })
  const laptop = startClient({
    clock,
    random: dice.random,
    disk: { token: service.signIn(ada.id).token, outbox: '[]' },
    openSocket: network.openSocket,
    notices: {
      onOutboxDrop: (entries) => void told.push(...entries.flatMap(({ msg, lost }) => lost ?? msg.type)),
      onUnconfirmed: (what) => void told.push(what),
      onCommunityError: (error) => void told.push(error),
    },
  })
  onTestFinished(() => {
    laptop.stop()
    vi.restoreAllMocks()
  })
  const send = (changes: readonly Change[]) => {
    for (const change of changes) laptop.send({ ...change, communityId })
  }
  const settle = async () => {
    for (let wait = 0; wait < 5; wait++) await passTime(clock, 4000)
  }
  await settle()
  send([
    { type: 'community-events-req' },
    { type: 'community-overrides-req' },
    { type: 'work-locations-req', ...DAYS },
    { type: 'work-patterns-req' },
    { type: 'schedule-deviation-list-req', userId: bea.id, ...DAYS },
    { type: 'sick-reports-req', scope: 'open' },
  ])
  await settle()

  return {
    ids,
    told,
    send,
    onPhone: (change: InCompany<TimeClientFrame>) => service.sendTimeFrame(ada.id, { ...change, communityId }),
    /** Until `reconnect`, the service reads what is sent, and its answers are lost. */
    loseAnswers: () => network.silence('down'),
    async goOffline() {
      await passTime(clock, 100)
      network.cut()
      network.heal()
      network.change({ offline: true })
      await passTime(clock, 100)
    },
    reconnect() {
      network.heal()
      return settle()
    },
  }
}

type Ids = Awaited<ReturnType<typeof startLaptop>>['ids']

const rename = { type: 'community-event-update', ringing: false } as const
const hours = (userId: string, when: string) =>
  ({ type: 'schedule-deviation-set', userId, changes: [{ dayKey: MONDAY.fromDay, blocks: blocks(when) }] }) as const
const mark = { type: 'work-location-set', nonce: 'n', location: HOME } as const

test.each<[string, (ids: Ids) => Change[]]>([
  ['the time of an event', ({ dinner }) => [{ ...rename, ...dinner, startsAt: Date.UTC(2026, 0, 6), allDay: false }]],
  ['an answer to an event', ({ dinner }) => [{ type: 'community-event-rsvp', ...dinner, rsvp: 'yes' }]],
  [
    'a series, and one of its sittings',
    ({ watch }) => [
      { ...rename, ...watch, title: 'Night watch', scope: 'series' },
      { ...rename, ...watch, title: 'Long watch' },
    ],
  ],
  [
    'a week at home, and a morning in it',
    () => [
      { ...mark, ...DAYS, part: 'day' },
      { ...mark, ...MONDAY, part: 'am', location: { kind: 'office' } },
    ],
  ],
  [
    'a usual week',
    () => [{ type: 'work-pattern-set', nonce: 'n', days: [{ weekday: 5, part: 'day', location: HOME }] }],
  ],
  ['planned hours', ({ userId }) => [hours(userId, '9-12')]],
  ['a follow-up step', ({ reportId }) => [{ type: 'sick-step-set', reportId, week: 1, done: true }]],
  [
    'the rights of a role, twice',
    ({ roleId }) => [
      { type: 'community-role-update', roleId, permissions: PERM.BAN },
      { type: 'community-role-update', roleId, permissions: PERM.BAN | PERM.KICK },
    ],
  ],
  [
    'who sees a channel',
    ({ roleId, channelId }) => [{ type: 'channel-set-override', roleId, channelId, allow: 0, deny: PERM.VIEW }],
  ],
])('%s: nobody hears that it wasn’t saved when only the answer was lost', async (_, changesOf) => {
  const { ids, told, send, loseAnswers, goOffline, reconnect } = await startLaptop()
  const [first, ...others] = changesOf(ids)
  if (!first) return
  loseAnswers()
  send([first])
  await goOffline()
  send(others)
  await reconnect()
  expect(told).toEqual([])
})

test('planned hours that waited give way to newer ones from the phone', async () => {
  const { ids, told, send, onPhone, goOffline, reconnect } = await startLaptop()
  await goOffline()
  send([hours(ids.userId, '9-12')])
  onPhone(hours(ids.userId, '13-17'))
  await reconnect()
  expect(told).toEqual(['Hours on Mon, Jan 12'])
})
