/*
 * Checks how marks on days fold, split and join, and how writes, usual weeks and company limits
 * are judged. The fixtures build spans and day lookups in March 2026, where the 16th is a Monday,
 * so weekdays in the expectations follow from the dates. The limit tests compare a week before and
 * after a change, because only growth counts.
 */
import { expect, test } from 'vitest'
import { placeTimeIfDifferent } from '../work-location.ts'
import { applyWorkLocationToDay, EMPTY_WORK_DAY } from './days.ts'
import { normalizeWorkPattern, workPatternRefusal } from './patterns.ts'
import { normalizeWorkLimit, workLimitIssues, workLimitSummary, workPatternChangeIssues, workWeekOf } from './policy.ts'
import { replaceWorkLocationRange, workLocationOn, workLocationRefusal } from './spans.ts'

const [HOME, OFFICE, AWAY] = [{ kind: 'home' }, { kind: 'office' }, { kind: 'away', place: 'Lisbon' }] as const
/**
 * The day goes into the key without padding, so it needs two digits. One argument gives a single
 * day.
 */
const march = (from: number, to = from) => ({ fromDay: `2026-03-${from}`, toDay: `2026-03-${to}` })
const atHome = (from: number, to?: number) => ({ ...march(from, to), part: 'day', location: HOME }) as const
/**
 * A lookup by day, in the form that the limit checks take for "before", "after" and "usual".
 */
const homeOn = (from: number, to?: number) => (day: string) => workLocationOn([atHome(from, to)], day)

test('halves split a day, fold back into it, and lie over the usual week', () => {
  const split = applyWorkLocationToDay({ ...EMPTY_WORK_DAY, day: OFFICE }, 'am', HOME)
  expect(split).toEqual({ day: null, am: HOME, pm: OFFICE })
  expect(applyWorkLocationToDay(split, 'am', OFFICE)).toEqual({ day: OFFICE, am: null, pm: null })
  const usual = [{ weekday: 1, part: 'day', location: OFFICE }] as const
  // The 16th is a Monday, so the usual office day fills the afternoon that the home morning leaves
  // open.
  expect(workLocationOn([{ ...atHome(16), part: 'am' }], '2026-03-16', usual)).toEqual(split)
})

test('replacing a range keeps what lies outside it, and joins what touches', () => {
  const cleared = replaceWorkLocationRange([atHome(10, 20)], '2026-03-13', '2026-03-15', [])
  expect(cleared).toEqual([atHome(10, 12), atHome(16, 20)])
  // The incoming 11 to 25 is cut to 13 to 15, which closes the gap between 12 and 16.
  expect(replaceWorkLocationRange(cleared, '2026-03-13', '2026-03-15', [atHome(11, 25)])).toEqual([atHome(10, 20)])
})

test('a usual week starts on Monday, folds equal halves, and knows no place away', () => {
  const week = [
    { weekday: 0, part: 'am', location: HOME },
    { weekday: 0, part: 'pm', location: HOME },
    { weekday: 1, part: 'am', location: OFFICE },
    { weekday: 1, part: 'day', location: AWAY },
  ] as const
  // The away mark goes before folding. Otherwise, as the later mark for Monday, it would replace
  // the office morning.
  expect(normalizeWorkPattern(week)).toEqual([week[2], { weekday: 0, part: 'day', location: HOME }])
  expect(workPatternRefusal(week)).toBe('A usual week can only say home or an office.')
})

// Each row spoils a write that is valid for the 16th. 16 March to 16 June is 93 days, one too
// many, and also beyond the window, so the row also fixes that length is checked first.
test.each([
  [{ toDay: '2026-03-15' }, 'The last day is before the first.'],
  [{ toDay: '2026-06-16' }, 'Mark at most 92 days at a time.'],
  [{ ...march(10, 11), part: 'am' }, 'A morning or an afternoon is one day.'],
  [march(10), 'You can only mark days from last week on.'],
  [march(21), 'That is further ahead than your company plans.'],
  [{ location: { ...AWAY, place: ' ' } }, 'Say where you will be.'],
  [{ location: { ...AWAY, zone: '+01:00' } }, 'That time zone is not one we know.'],
] as const)('the write %j is refused', (fields, refusal) =>
  expect(workLocationRefusal({ ...atHome(16), ...fields }, march(11, 20))).toBe(refusal),
)

test('a limit minds only what a change makes worse', () => {
  const limit = { maxRemoteDays: 2, officeWeekdays: [4], block: true }
  const week = workWeekOf('2026-03-18')
  // Three remote days before and three after: over the limit of 2, but no worse, and Thursday is
  // freed.
  expect(workLimitIssues(limit, week, homeOn(17, 19), homeOn(16, 18))).toEqual([])
  // Clearing Monday's mark brings back a usual week of three remote days, which is not held
  // against the change.
  expect(workLimitIssues(limit, week, homeOn(16), homeOn(17, 19), homeOn(17, 19))).toEqual([])
  expect(workLimitIssues(limit, week, homeOn(16, 18), homeOn(16, 19))).toEqual([
    'Thursday is an office day at your company.',
    'That makes 4 remote days in the week of Mon, Mar 16 — your company asks for at most 2.',
  ])
  const friday = [{ weekday: 5, part: 'am', location: HOME }] as const
  // Two own days and the new half Friday make 2½. The usual week alone has only ½, so it adds no
  // issue.
  expect(workPatternChangeIssues(limit, [], friday, [week], homeOn(16, 17))).toEqual([
    expect.stringContaining('2½ remote days'),
  ])
  // 7 is above the maximum of 6 and 9 is no weekday, so nothing is left to limit, whatever `block`
  // says.
  expect(normalizeWorkLimit({ ...limit, maxRemoteDays: 7, officeWeekdays: [9] })).toBeNull()
  expect(workLimitSummary(limit)).toBe('At most 2 remote days a week · Thursday at the office')
})

test('a place tells its time only where its clock differs', () => {
  const from = (zone: string) =>
    placeTimeIfDifferent(Date.UTC(2026, 0, 5, 9), { ...AWAY, zone: 'Europe/Lisbon' }, [], zone)
  expect(['Europe/London', 'Europe/Amsterdam'].map(from)).toEqual([null, '09:00 in Lisbon'])
})
