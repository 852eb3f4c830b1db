/*
 * Pins down the calendar's pure rules without rendering anything: how many lines and chips fit
 * into a month, how times read on a day, which events count as one's own and what is left to set
 * up. Each test calls the functions directly with small made-up data. The expected values spell
 * out the edge cases, so a change to a limit or to an order shows up here.
 */
import { expect, test } from 'vitest'
import { eventOf } from '../../domains/calendar/test-events.ts'
import { mergeMyEvents, myEventDecorator } from './mine/merge.ts'
import { countableItems, type SetupFacts, setupItems } from './setup/items.ts'
import { cellChips, chipFits, weekHeight } from './views/chip-fits.ts'
import { timeOnDay } from './views/words.ts'

test('a month of 600 pixels has room for 4, 2, 1 and 0 lines', () => {
  expect(chipFits(600, 6)).toEqual([4, 2, 1, 0])
})

test('weeks of the least height have exactly the lines that were asked for', () => {
  // weekHeight is asked for 3 and 2, so entry 3 must give exactly 2 lines when six weeks share six
  // times that height.
  expect(chipFits(6 * weekHeight(3, 2), 6)?.[3]).toBe(2)
  // Six pixels less over six weeks takes one pixel from each week, which is enough to lose a line.
  expect(chipFits(6 * weekHeight(3, 2) - 6, 6)?.[3]).toBe(1)
})

// In each row chips and more add up to the events plus the hidden bars. Even endless room gives at
// most two chips here, and a strip takes one of them. One event with one line and one hidden bar
// shows no chip, because the line is needed to say 2 more.
test.each([
  [3, Number.POSITIVE_INFINITY, 0, false, { chips: 2, more: 1 }],
  [3, Number.POSITIVE_INFINITY, 0, true, { chips: 1, more: 2 }],
  [1, 1, 0, false, { chips: 1, more: 0 }],
  [2, 1, 0, false, { chips: 0, more: 2 }],
  [1, 1, 1, false, { chips: 0, more: 2 }],
  [2, 0, 0, false, { chips: 0, more: 2 }],
])('%i events in %d lines, with %i hidden bars', (events, room, hiddenBars, hasStrip, expected) => {
  expect(cellChips(events, { room, hiddenBars, hasStrip })).toEqual(expected)
})

test('on its second day, an event over midnight shows when it ends', () => {
  // Months count from 0, so 2 is March. Hour 25 rolls over to 01:00 on 3 March, which gives an
  // event across midnight.
  const at = (hour: number) => new Date(2026, 2, 2, hour).getTime()
  const times = { startsAt: at(22), endsAt: at(25) }
  expect(['2026-03-02', '2026-03-03'].map((day) => timeOnDay(day, times))).toEqual(['22:00', '– 01:00'])
})

test('one’s own events are those made, or invited to and not declined; equal starts keep the rail’s order', () => {
  // Without an rsvp the invitation is unanswered, which still counts as one's own.
  const theirs = (id: string, rsvp?: 'no') => eventOf(id, { createdBy: 'bea', attendees: [{ userId: 'me', rsvp }] })
  // The event made by oneself is declined as well, to show that having made it outweighs the
  // answer.
  const lists = {
    yard: [eventOf('made', { attendees: [{ userId: 'me', rsvp: 'no' }] }), eventOf('open', { createdBy: 'bea' })],
    club: [theirs('invited'), theirs('declined', 'no')],
    left: [eventOf('elsewhere')],
  }
  // The rail puts club before yard, the reverse of the lists, and leaves out left, whose event
  // must not appear at all.
  const merged = (mineOnly: boolean) =>
    mergeMyEvents(lists, [{ id: 'club' }, { id: 'yard' }], { selfId: 'me', mineOnly })
  const decorate = myEventDecorator([{ id: 'yard', name: 'Yard', color: 'red' }], 'me')
  expect(merged(true).map(({ id }) => id)).toEqual(['invited', 'made'])
  expect(merged(false).map((event) => decorate(event)?.note)).toEqual([undefined, 'declined', undefined, 'open to all'])
})

/**
 * Counts as fully set up: an entitlement of 0 is an entitlement, while null is a missing one.
 */
const member = { userId: 'bea', hasContract: true, entitlementMinutes: 0, usedMinutes: 0, canEdit: true }

// The holiday calendars are at 0 in the first two cases, but they are listed as open only in the
// second, where an entitlement is missing too.
test.each<[string, Partial<SetupFacts>, string[]]>([
  ['only holidays', {}, []],
  [
    'an entitlement',
    { members: [member, { ...member, entitlementMinutes: null }] },
    ['1 of 2 have leave for 2026', 'Add your public holidays'],
  ],
  ['what hasn’t arrived', { typeCount: undefined, calendarCount: undefined }, ['Leave types']],
])('left to set up: %s', (_name, facts, open) => {
  const known = {
    typeCount: 1,
    members: [member],
    leaveYear: '2026',
    horizonDays: 90,
    holidaysOn: true,
    calendarCount: 0,
  }
  const counted = countableItems(setupItems({ ...known, ...facts }), true)
  // An item whose done is undefined passes as open here, which is how the leave types show up
  // before their count has arrived.
  expect(counted.flatMap(({ done, label }) => (done ? [] : label))).toEqual(open)
})
