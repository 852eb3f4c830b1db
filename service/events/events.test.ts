/*
 * Drives community events from end to end: devices send frames to a running service, and the tests
 * compare the frames that come back with what the service has stored. Each test builds its own
 * scene, so none depends on another. Time moves only when a test moves the scene's clock, which is
 * what makes seats, reminders and evictions fall due at exact moments. Taking a device's frames
 * before the step under test keeps older frames out of the comparison.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../shared/days.ts'
import type { ClientFrameOf, CommunityEvent } from '../../shared/frames/index.ts'
import { ALL_PERMS, PERM } from '../../shared/permissions.ts'
import { zonedDateParts } from '../../shared/time/zones.ts'
import { REFUSALS } from '../communities/refusals.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { must } from '../testing/controls/owner.ts'
import { openRoomClient } from '../testing/room-client.ts'

type Create = ClientFrameOf<'community-event-create'>

const zone = 'Europe/Amsterdam'
/**
 * Bits count from Sunday as bit 0, so 0b1010 is Monday (bit 1) and Wednesday (bit 3). Minute 540
 * is 09:00 and 3600 seconds make one hour.
 */
const MON_WED = { freq: 'weekly', daysOfWeek: 0b1010, startMinute: 540, durationSec: 3600, zone }

/** It is Monday 5 January 2026, 10:00 in Amsterdam. */
async function eventScene() {
  const s = await communityScene()
  const { service, communityId, ada, clock } = s
  // A complete frame to send from a device, so it passes the checks on incoming frames and on
  // rights. The given fields come last and replace the defaults.
  const create = (fields: Partial<Create>): Create => ({
    type: 'community-event-create',
    communityId,
    title: 'Sync',
    description: '',
    startsAt: clock.now() + DAY_MS,
    endsAt: clock.now() + DAY_MS + HOUR_MS,
    channelId: null,
    visibility: 'channel',
    ringing: false,
    ...fields,
  })
  // Goes straight to the service as Ada, without a device. The returned pair of ids can be spread
  // into any frame about this event; for a series it names a single sitting.
  const seed = (inMs: number, fields: Partial<Create> = {}) => {
    const event = service.createEvent(ada.id, communityId, { title: 'Sync', startsAt: clock.now() + inMs, ...fields })
    return { communityId, eventId: event.id }
  }
  return { ...s, create, seed, all: () => service.events(ada.id, communityId) }
}

test('nothing is made without the right or beyond the limits', async () => {
  const s = await eventScene()
  const [ada, ben] = [await s.device(s.ada), await s.device(s.ben)]
  expect(await errorOf(ben, s.create({}))).toBe(REFUSALS.noRight)
  // The 51 are added to the community first, so that the last case is refused for their number and
  // not because they aren't members.
  const crowd = s.service.addCrowd(s.communityId, 51)
  // Each case breaks one rule of an otherwise good draft. The times 5 and 5 give a length of zero,
  // 30 February doesn't exist, 128 lies just above the seven day bits, and Eve is no member here.
  const cases: [Partial<Create>, keyof typeof REFUSALS][] = [
    [{ title: ' ' }, 'badEventTitle'],
    [{ description: 'x'.repeat(601) }, 'badValue'],
    [{ channelId: 'elsewhere' }, 'noChannel'],
    [{ startsAt: 5, endsAt: 5 }, 'badEventTimes'],
    [{ startsAt: 0, endsAt: 31 * DAY_MS + 1 }, 'badEventTimes'],
    [{ allDay: true, startDay: '2026-02-30', endDay: '2026-03-01' }, 'badEventTimes'],
    [{ repeat: { ...MON_WED, daysOfWeek: 128 } }, 'badRepeat'],
    [{ repeat: { ...MON_WED, zone: 'Mars/Olympus' } }, 'badRepeat'],
    [{ repeat: MON_WED, visibility: 'invitees' }, 'badRepeat'],
    [{ visibility: 'invitees', inviteeIds: [s.eve.id] }, 'noMember'],
    [{ visibility: 'invitees', inviteeIds: crowd }, 'tooManyInvitees'],
  ]
  for (const [fields, refusal] of cases) expect(await errorOf(ada, s.create(fields))).toBe(REFUSALS[refusal])
  // A refusal must leave nothing behind, not even a part of a series.
  expect(s.all()).toEqual([])
})

test('an invite-only event is in no frame of an uninvited administrator, and a removed invitee loses it', async () => {
  const s = await eventScene()
  const { communityId } = s
  // Cy gets every permission, yet is neither creator nor invitee, and for an invite-only event
  // canSee asks for nothing else.
  s.roleFor([s.cy], ALL_PERMS)
  const [ada, ben, cy] = [await s.device(s.ada), await s.device(s.ben), await s.device(s.cy)]
  const on = s.seed(MINUTE_MS, {
    title: 'Hush',
    visibility: 'invitees',
    inviteeIds: [s.ben.id],
    channelId: s.privateChannel(),
  })
  // Ben is invited but can't see the private channel, so his copy of the event has null in its
  // place.
  expect(await ben.takeOnly('community-event-upsert')).toMatchObject([{ event: { title: 'Hush', channelId: null } }])
  // The join makes the service announce a running call. As Ada doesn't enter the room, the minute
  // that follows also ends that call and brings the start reminder, so Cy could be told by several
  // routes.
  await answersTo(ada, { type: 'community-event-join', ...on })
  s.clock.advance(MINUTE_MS)
  cy.send({ type: 'community-events-req', communityId })
  cy.send({ type: 'my-events-req', reqId: 'me1' })
  // Searches the raw text of all frames, so a leak in any field would show, whichever type of
  // frame carries it.
  expect(JSON.stringify(await cy.take())).not.toMatch(new RegExp(`Hush|${on.eventId}`))
  for (const frame of [
    { type: 'community-event-update', ...on, visibility: 'channel' },
    { type: 'community-event-invite', ...on, add: [s.cy.id], remove: [] },
    { type: 'community-event-rsvp', ...on, rsvp: 'yes' },
    { type: 'community-event-delete', ...on },
    { type: 'community-event-join', ...on },
  ] as const) {
    // The refusal is the one for an event that doesn't exist, so Cy can't learn from it that there
    // is something to hide.
    const refusal = { type: 'community-error', error: REFUSALS.noEvent, for: frame.type, ref: on.eventId }
    expect(await answersTo(cy, frame)).toEqual([refusal])
  }
  // Empties Ben's queue, so that the removal is the only frame left to compare.
  await ben.take()
  await answersTo(ada, { type: 'community-event-invite', ...on, add: [], remove: [s.ben.id] })
  expect(await ben.take()).toEqual([{ type: 'community-event-removed', ...on }])
})

test("an event follows its channel's audience, and deleting the channel never widens it", async () => {
  const s = await eventScene()
  const [vault, open] = [s.privateChannel(), s.service.createChannel(s.communityId, 'open').id]
  const hidden = s.seed(DAY_MS, { channelId: vault })
  // A series in the private channel has to vanish with it as well, and not just the single event.
  s.seed(DAY_MS, { channelId: vault, repeat: MON_WED })
  const kept = s.seed(DAY_MS, { channelId: open })
  const [ada, ben] = [await s.device(s.ada), await s.device(s.ben)]
  const role = s.roleFor([s.ben])
  s.service.setOverride(vault, role, { allow: PERM.VIEW })
  // Gaining sight of a channel brings the whole list again, while losing it, two lines on, brings
  // a removal for each event lost.
  expect(JSON.stringify(await ben.takeOnly('community-events'))).toContain(hidden.eventId)
  s.service.setOverride(open, role, { deny: PERM.VIEW })
  expect(await ben.takeOnly('community-event-removed')).toMatchObject([kept])
  // Lifts the denial before the deletion, so that the channel is open to all members again when it
  // goes.
  s.service.setOverride(open, role, {})
  for (const channelId of [vault, open])
    await answersTo(ada, { type: 'channel-delete', communityId: s.communityId, channelId })
  // An event with a null channel is visible to every member. The one from the open channel may
  // therefore stay with null, but those from the private channel must go, or deletion would show
  // them to everybody.
  expect(s.all()).toMatchObject([{ id: kept.eventId, channelId: null }])
})

test('a series stays at its hour over both clock changes, and goes on as time passes', async () => {
  const s = await eventScene()
  const answers = await answersTo(await s.device(s.ada), s.create({ repeat: MON_WED }))
  // The sittings of a first series arrive as one list instead of 105 separate frames.
  expect(answers.map(({ type }) => type)).toEqual(['community-events'])
  // Reads each start in Amsterdam time. A series that kept a fixed distance in UTC would show a
  // second hour after a clock change, and the set would grow.
  const clocks = (events: CommunityEvent[]) =>
    new Set(
      events.map(({ startsAt }) => zonedDateParts(startsAt, zone)).map(({ weekday, hour }) => `${weekday} ${hour}`),
    )
  const first = s.all()
  // The default start is Tuesday 6 January 2026, so the first sitting is on Wednesday the 7th.
  // That one and 52 weeks of two make 105, the last on 6 January 2027.
  expect([first.length, clocks(first)]).toEqual([105, new Set(['1 9', '3 9'])])
  s.service.setClock(s.clock.now() + 200 * DAY_MS)
  // Asking for the list is what makes the missing sittings, so the request has to come before the
  // second reading.
  await answersTo(await s.device(s.ada), { type: 'community-events-req', communityId: s.communityId })
  const then = s.all()
  // The clock now stands at 24 July 2026. Sittings before 27 April are gone, and new ones reach to
  // 21 July 2027.
  expect([then[0]?.seriesSlot, then.at(-1)?.seriesSlot]).toEqual(['20260427', '20270721'])
  // The last sitting of the first reading is still there with the same id and fields: going on
  // adds rows and doesn't remake them.
  expect(then).toContainEqual(first.at(-1))
})

test('a further series brings its own sittings, not the whole calendar again', async () => {
  const s = await eventScene()
  const owner = await s.device(s.ada)
  await answersTo(owner, s.create({ repeat: MON_WED }))
  const answers = await answersTo(owner, s.create({ title: 'Retro', repeat: MON_WED }))
  // The count is the same 105, now as one upsert for each new sitting. The sittings of the first
  // series aren't sent again.
  expect(answers).toHaveLength(105)
  for (const answer of answers)
    expect(answer).toMatchObject({ type: 'community-event-upsert', event: { title: 'Retro' } })
})

test('a sitting whose hour the clocks skip keeps its day, so a change of all events neither moves nor doubles it', async () => {
  const s = await eventScene()
  // Minute 1410 is 23:30, which doesn't exist on that day, so the start falls on the 29th. A slot
  // taken from the start and not from the planned day would clash with the sitting of the 29th.
  const nightly = { ...MON_WED, daysOfWeek: 127, startMinute: 1410, zone: 'America/Nuuk' } // 28 March ends at 23:00
  const on = s.seed(0, { repeat: nightly })
  const sittings = () => s.all().map(({ id, seriesSlot, startsAt }) => ({ id, seriesSlot, startsAt }))
  const before = sittings()
  await answersTo(await s.device(s.ada), { type: 'community-event-update', ...on, title: 'Watch', scope: 'series' })
  expect(sittings()).toEqual(before)
  // As many different slots as sittings means that no day was made twice.
  expect(new Set(before.map(({ seriesSlot }) => seriesSlot)).size).toBe(before.length)
})

test('one sitting is changed, then all, then it is put back: ids and answers stay, and a cancelled day stays empty', async () => {
  const s = await eventScene()
  const { communityId } = s
  s.seed(0, { repeat: MON_WED })
  const ada = await s.device(s.ada)
  // Finds a sitting by its slot, the planned day, which stays the same when the start moves. The
  // text holds the year and month, so '12' means 12 January 2026.
  const at = (day: string) => s.all().find(({ seriesSlot }) => seriesSlot === `202601${day}`)
  const on = (day: string) => ({ communityId, eventId: must(at(day), 'sitting').id })
  const type = 'community-event-update'
  // The answers are given before any change, to show later that they survive both the change of
  // the series and the return to it.
  for (const day of ['12', '19']) s.service.answerEvent(s.ben.id, on(day).eventId, 'yes')
  const [begun, moved, follows] = [at('05'), at('12'), at('19')]
  await answersTo(
    ada,
    { type, ...on('12'), title: 'Own' },
    { type, ...on('14'), title: 'Own' },
    { type: 'community-event-delete', ...on('26'), scope: 'occurrence' },
    { type, ...on('19'), scope: 'series', title: 'All', repeat: { ...MON_WED, daysOfWeek: 0b10010, startMinute: 600 } },
  )
  // The sitting of the 5th began at 09:00, before the clock's 10:00, so the change of the series
  // passes it by.
  expect(at('05')).toMatchObject({ title: 'Sync', startsAt: begun?.startsAt })
  // A sitting with a title of its own is detached and keeps its title and hour when the rest of
  // the series changes.
  expect(at('12')).toMatchObject({ title: 'Own', detached: true, startsAt: moved?.startsAt })
  expect(at('19')).toMatchObject({
    id: follows?.id,
    title: 'All',
    attendees: follows?.attendees,
    startsAt: Date.UTC(2026, 0, 19, 9),
  })
  // The 7th was a Wednesday and is gone, and the 8th is a new Thursday. The 26th is a Monday and
  // would fit the new rule, but it was cancelled and isn't made again.
  expect([at('07'), at('26'), at('08')?.title]).toEqual([undefined, undefined, 'All'])

  // The 14th is a Wednesday, a day the rule no longer has, so there is no place in the series to
  // go back to.
  expect(await errorOf(ada, { type, ...on('14'), reattach: true })).toBe(REFUSALS.offSchedule)
  await answersTo(ada, { type, ...on('12'), reattach: true })
  expect(at('12')).toMatchObject({
    id: moved?.id,
    title: 'All',
    attendees: moved?.attendees,
    startsAt: Date.UTC(2026, 0, 12, 9),
  })
  expect(at('12')?.detached).toBeUndefined()
  await answersTo(ada, { type: 'community-event-delete', ...on('12'), scope: 'series' })
  // Deleting the series also takes the sitting that had begun and the detached one of the 14th.
  expect(s.all()).toEqual([])
})

test('a join is refused too early, for a marker, as the seventh and without the right', async () => {
  const s = await eventScene()
  const ben = await s.device(s.ben)
  // Sixteen minutes before the start is one minute too early. After the clock moves by a minute
  // the same frame is accepted.
  const join = { type: 'community-event-join', ...s.seed(16 * MINUTE_MS) } as const
  expect(await errorOf(ben, join)).toBe(REFUSALS.callClosed)
  // This event has already started, so the time isn't what closes its call: lasting two days makes
  // it a marker.
  expect(await errorOf(ben, { ...join, ...s.seed(0, { endsAt: s.clock.now() + 2 * DAY_MS }) })).toBe(
    REFUSALS.callClosed,
  )
  s.clock.advance(MINUTE_MS)
  // Six joins take all the seats, although none of the guests opens a connection to the room. A
  // seat counts from the join on.
  for (let count = 0; count < 6; count++) {
    const guest = s.service.createAccount(`Guest${count}`)
    s.service.addMember(s.communityId, guest.id)
    expect(await errorOf(await s.device(guest), join)).toBeUndefined()
  }
  expect(await errorOf(ben, join)).toBe(REFUSALS.callFull)
  // Seats are held for 30 seconds. With the last of them the call ends, so the event is no longer
  // live.
  s.clock.advance(30_000) // nobody came
  expect(s.all().some(({ live }) => live)).toBe(false)
  // Leaves members with the right to view alone, so the join now fails on the right before the
  // state of the call matters.
  s.service.updateRole(s.everyone.id, { permissions: PERM.VIEW })
  expect(await errorOf(ben, join)).toBe(REFUSALS.noRight)
})

test('a room admits only who joined; a lost one lets them back in, while the call goes on in a new one', async () => {
  const s = await eventScene()
  const on = s.seed(0)
  const [ada, ben, cy] = [await s.device(s.ada), await s.device(s.ben), await s.device(s.cy)]
  const enter = async ({ sessionId }: typeof ada, room: string) =>
    (await openRoomClient(s.service.url, { room, sessionId })).id !== ''
  await answersTo(ben, { type: 'community-event-join', ...on })
  const first = s.service.eventRoom(on.eventId)
  // Cy could join this event but hasn't, and knowing the room's id isn't enough to enter.
  await expect(enter(cy, first).catch(() => false)).resolves.toBe(false)
  expect(await enter(ben, first)).toBe(true)
  s.service.loseRoom(first)
  // Ben returns to the lost room, whose row is still stored. This doesn't bring its call back, so
  // Ada's join opens another room.
  expect(await enter(ben, first)).toBe(true)
  await answersTo(ada, { type: 'community-event-join', ...on })
  expect(s.service.eventRoom(on.eventId)).not.toBe(first)
  // Live at Ben's join, over when the room is lost, and live again at Ada's join. Ben's return to
  // the old room in between announces nothing.
  expect((await cy.takeOnly('community-event-upsert')).map(({ event }) => event.live)).toEqual([true, false, true])
  s.service.ban(s.communityId, s.ben.id)
  // Eviction waits one second to let the client leave by itself.
  s.clock.advance(1000)
  expect(s.service.roomMembers(first)).toEqual([])
})

test('someone who was taken off an invite-only event stays out of its call after it is cancelled', async () => {
  const s = await eventScene()
  const on = s.seed(0, { visibility: 'invitees', inviteeIds: [s.ben.id, s.cy.id] })
  const [ada, ben, cy] = [await s.device(s.ada), await s.device(s.ben), await s.device(s.cy)]
  for (const device of [ben, cy]) await answersTo(device, { type: 'community-event-join', ...on })
  const room = s.service.eventRoom(on.eventId)
  // The order matters: Ben has to be struck off the guests while the event still exists, because
  // after the deletion no list of invitees is left to judge him by.
  await answersTo(
    ada,
    { type: 'community-event-invite', ...on, add: [], remove: [s.ben.id] },
    { type: 'community-event-delete', ...on },
  )
  // One of the two connections is refused and throws, which is swallowed here; the count below is
  // what decides.
  for (const { sessionId } of [ben, cy]) await openRoomClient(s.service.url, { room, sessionId }).catch(() => {})
  expect(s.service.roomMembers(room)).toHaveLength(1)
})

test('saving an invite-only event neither locks the editor out nor clears a channel hidden from them', async () => {
  const s = await eventScene()
  s.roleFor([s.ben], PERM.MANAGE_EVENTS)
  const channelId = s.privateChannel()
  const open = s.seed(HOUR_MS)
  const hush = s.seed(DAY_MS, { channelId, visibility: 'invitees', inviteeIds: [s.ben.id] })
  const ben = await s.device(s.ben)
  // Ben sees null for the hidden channel and sends it back, as an editor saving the whole form
  // would.
  for (const on of [open, hush])
    await answersTo(ben, {
      type: 'community-event-update',
      ...on,
      title: 'New',
      channelId: null,
      visibility: 'invitees',
    })
  // Ben named no invitees and didn't create the first event, so he could see it no longer unless
  // saving made him an attendee. In the second, the stored channel outlasts his null.
  const saved = { title: 'New', visibility: 'invitees', attendees: [{ userId: s.ben.id }] }
  expect(s.all()).toMatchObject([saved, { ...saved, channelId }])
})

test('each reminder comes once, also across a reconnect, and never for a marker or after a "no"', async () => {
  const s = await eventScene()
  const [ben, cy] = [await s.device(s.ben), await s.device(s.cy)]
  const { eventId } = s.seed(HOUR_MS)
  // The marker starts at the same moment, so a reminder for it would show up as a double in the
  // counts below.
  s.seed(HOUR_MS, { endsAt: s.clock.now() + 2 * DAY_MS })
  s.service.answerEvent(s.cy.id, eventId, 'no')
  const kinds = (frames: { type: string; kind?: string }[]) =>
    frames.flatMap(({ type, kind }) => (type === 'community-event-reminder' ? [kind] : []))
  // The minutes add up: 11 before the start nothing is due, 10 before it comes "soon", and at the
  // start comes "start".
  for (const [minutes, due] of [
    [49, []],
    [1, ['soon']],
    [10, ['start']],
  ] as const) {
    s.clock.advance(minutes * MINUTE_MS)
    expect(kinds(await ben.take())).toEqual(due)
  }
  await ben.close()
  const [again, late] = [await s.device(s.ben), await s.device(s.ada)]
  // Ben's reminder is on record, so his new connection gets none. Ada connects for the first time
  // and hears of the start alone, as "soon" has passed. Cy answered "no" and hears nothing.
  expect([again.greeting, late.greeting, await cy.take()].map(kinds)).toEqual([[], ['start'], []])
})

test('the read of all events names what it skipped, and holds nothing of other communities', async () => {
  const s = await eventScene()
  const { id: second } = s.service.createCommunity(s.ben.id)
  const { id: foreign } = s.service.createCommunity(s.eve.id)
  s.service.withholdEvents(second)
  const communityIds = [s.communityId, second, foreign]
  // Ben isn't a member of Eve's community. It is missing from the skipped ones too, so the answer
  // doesn't tell him whether it exists.
  expect(await answersTo(await s.device(s.ben), { type: 'my-events-req', reqId: 'me1', communityIds })).toEqual([
    { type: 'community-events', communityId: s.communityId, events: [] },
    { type: 'my-events-done', reqId: 'me1', skipped: [second] },
  ])
})
