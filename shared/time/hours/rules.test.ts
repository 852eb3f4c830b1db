/*
 * Checks working rules from the definition of a set down to the decision on a member's own change.
 * One flexible set is the base: some cases override its fields to test the check of the set
 * itself, and its Monday, resolved by `dayRules`, feeds the placement, flexible-day and own-write
 * cases. Plans are written in hours, such as '11.5-17', and turned into blocks by `blocks`, while
 * the current time is a minute of the day, so 600 is 10:00. Refusal texts are compared word for
 * word in many cases, so a change of wording breaks them.
 */
import { expect, test } from 'vitest'
import type { WorkingRuleSet } from '../../frames/index.ts'
import { blocks, contract } from '../test-blocks.ts'
import { NO_OVERRIDES } from './contracts.ts'
import { flexRefusal, placementRefusal, planBreaksRules, planOwnWrite } from './placement.ts'
import { dayRules, describeDayRules, describeWorkingRules, rulesForContract, workingRulesRefusal } from './rule-sets.ts'

/**
 * Index 0 is Sunday. `day % 6` is 0 for 0 and 6 alone, so the weekend gets no blocks.
 */
const weekdays = (hours: string) => [0, 1, 2, 3, 4, 5, 6].map((day) => blocks(day % 6 ? hours : ''))
const SET: WorkingRuleSet = {
  id: 'flex',
  name: 'Flexible',
  flex: true,
  window: weekdays('7-20'),
  core: weekdays('10-12'),
  maxBlocksPerDay: 2,
  minBlockMinutes: 60,
}
const MONDAY = dayRules(SET, 1)

test.each([
  [{}, null],
  [{ window: NO_OVERRIDES(), core: weekdays('0-24'), maxBlocksPerDay: null, minBlockMinutes: null }, null],
  [{ core: [] }, 'A rule set needs all seven days.'],
  [{ core: SET.core.with(0, blocks('9-10')) }, 'Sunday: the core times must fall inside the allowed hours.'],
  [{ window: weekdays('1-2 3-4 5-6 7-8 9-10 11-12 1-3') }, "Monday's allowed hours: at most 6 time blocks."],
  [{ core: weekdays('9-11 10-12') }, "Monday's core times: two time blocks overlap."],
  [{ maxBlocksPerDay: 2.5 }, 'The most blocks in a day must be between 1 and 6.'],
  [{ minBlockMinutes: 0 }, 'The shortest block must be a whole number of minutes, at most a day.'],
])('check of a rule set, case %#', (fields, refusal) => {
  // The fields are laid over a valid set, so a refusal comes from the override. The seven blocks
  // of the 'at most 6' case also overlap (1-2 and 1-3), which fixes that the count is reported
  // ahead of the overlap.
  expect(workingRulesRefusal({ ...SET, ...fields })).toBe(refusal)
})

test('a contract whose set is gone follows none, not the default', () => {
  // A null id falls back to the default set; an id that matches no set gives null.
  const followed = [null, 'gone'].map((id) => rulesForContract(id, { sets: [SET], defaultId: 'flex' }))
  expect(followed).toEqual([SET, null])
})

test.each([
  ['', null, null],
  ['9-12 12-13 13-17', null, null],
  ['6-14', null, 'Your hours must fall within 07:00–20:00.'],
  ['6-14', 600, null],
  ['11.5-17', 660, 'You need to be working during your core time 11:00–11:30.'],
  ['7-8 10-12 14-16', 900, 'Your working rules allow at most 2 blocks in a day.'],
  ['8-8.5 10-12', 660, null],
  ['10-12 13-13.5', 660, 'Each block must be at least 1h long (13:00–13:30 is shorter).'],
  ['1-1.5', 1440, null],
])('placing "%s" at minute %s: %s', (plan, now, refusal) => {
  // Touching blocks count as one, so 9-12 12-13 13-17 passes a limit of two. What has passed is no
  // longer held against the window, the core time or the shortest length: at 660 the core
  // 10:00–12:00 is only asked for from 11:00, and a plan from 11:30 misses 11:00–11:30. The number
  // of blocks still counts the past ones, as at 900.
  expect(placementRefusal(blocks(plan), MONDAY, now)).toBe(refusal)
})

test.each([
  ['9-17.5', null, /^That is 30m more than your 8h/],
  ['9-16', null, /^That leaves 1h of your 8h unplaced/],
  ['10-18', 570, /already passed/],
])('a flexible day of 9-17 cannot become %s at minute %s', (after, now, refusal) => {
  // 10-18 keeps the 8h total, but at 570 (09:30) it would drop the half hour from 09:00 that is
  // already over.
  expect(flexRefusal(blocks('9-17'), blocks(after), MONDAY, now)).toMatch(refusal)
})

const [YESTERDAY, TODAY, TOMORROW, FIXED] = ['2026-03-02', '2026-03-03', '2026-03-04', '2026-03-05']

test.each<[string, Record<string, string>, boolean, boolean, string[]]>([
  ['nothing', {}, true, false, []],
  ['a move within a flexible day', { [TOMORROW]: '8-16' }, false, true, []],
  ['a move out of the allowed hours', { [TOMORROW]: '5-13' }, false, true, [TOMORROW]],
  ['a move of what is left of today', { [TODAY]: '9-13 14-18' }, false, true, []],
  ["a move of today's past", { [TODAY]: '8-16' }, true, false, []],
  ['a day that has passed', { [YESTERDAY]: '1-9' }, true, false, []],
  ['a flexible day that grows', { [TOMORROW]: '9-21' }, true, false, [TOMORROW]],
  ['a fixed day, without the right', { [TOMORROW]: '8-16', [FIXED]: '1-9' }, false, false, []],
  ['a fixed day, with the right', { [TOMORROW]: '8-16', [FIXED]: '1-9' }, true, true, []],
])('whether %s is written directly', (_, days, canManageOwn, direct, refused) => {
  const changes = Object.entries(days).map(([dayKey, to]) => ({ dayKey, from: blocks('9-17'), to: blocks(to) }))
  const rulesFor = (day: string) => ({ ...MONDAY, flex: day !== FIXED })
  // `direct` and `refusals` are separate answers: the move to 5-13 is direct and still refused. At
  // 10:00, 9-13 14-18 leaves today's 9:00–10:00 as it was, while 8-16 adds an hour that is over,
  // so it isn't direct even with the right to manage one's own hours.
  const plan = planOwnWrite({ changes, rulesFor, canManageOwn, today: TODAY, nowMinute: 600 })
  expect([plan.direct, plan.refusals.map(({ dayKey }) => dayKey)]).toEqual([direct, refused])
})

test("an empty override takes a weekday's core time away", () => {
  const week = contract().blocks.with(0, blocks('9-12')).with(1, blocks('13-17')).with(2, blocks('13-17'))
  // Monday and Tuesday hold the same 13-17, but Monday's empty override replaces the core time
  // with none, whereas a day without an override keeps that of the set.
  expect(planBreaksRules(week, SET, NO_OVERRIDES().with(1, []))).toEqual([
    { weekday: 0, reason: 'Your working rules allow no hours on this day.' },
    { weekday: 2, reason: 'You need to be working during your core time 10:00–12:00.' },
  ])
})

test('rules in words: equal days run together, and a day that is left out ends the run', () => {
  // Wednesday and Friday have no core time, so Thursday stands alone although its text equals that
  // of Monday and Tuesday.
  expect(describeWorkingRules({ ...SET, core: SET.core.with(3, []).with(5, []) }).details).toEqual([
    'Hours Mon–Fri 07:00–20:00 · Sat–Sun no hours',
    'Core time Mon–Tue 10:00–12:00 · Thu 10:00–12:00',
    'at most 2 blocks a day, each 1h or more',
  ])
  expect(describeDayRules(MONDAY, 480)).toBe(
    'Flexible: 8h this day · within 07:00–20:00 · core time 10:00–12:00 · at most 2 blocks · blocks of 1h or more',
  )
  expect(
    describeDayRules({ flex: false, window: null, core: [], maxBlocksPerDay: null, minBlockMinutes: null }),
  ).toBeNull()
})
