import { expect, test } from 'vitest'
import { type ClusterItem, computeClusters, messageClusterItem } from './clusters.ts'

const at = (time: string, day = '2026-03-02') => new Date(`${day}T${time}`).getTime()
const row = (time: string, more?: Partial<ClusterItem>): ClusterItem => ({ ts: at(time), senderId: 'ilvo', ...more })
const sent = (time: string, more?: object) => messageClusterItem({ ts: at(time), fromUserId: 'ilvo', ...more })
const TODAY = at('00:00')

test.each([
  ['the gap itself still joins', [row('10:00:00'), row('10:05:00'), row('10:10:01')], [true, false, true]],
  ['the gap counts between neighbours', [row('10:00'), row('10:04'), row('10:08')], [true, false, false]],
  ['another sender', [row('10:00'), row('10:01', { senderId: 'noor' }), row('10:02')], [true, true, true]],
  ['midnight', [row('23:58', { ts: at('23:58', '2026-03-01') }), row('00:01')], [true, true]],
  ['a call stands alone', [sent('10:00'), sent('10:01', { kind: 'call' }), sent('10:02')], [true, true, true]],
  ['a boundary can be joined', [row('10:00'), row('10:01', { breakBefore: true }), row('10:02')], [true, true, false]],
  [
    'each AI tool groups by itself',
    [sent('10:00'), ...['a', 'a', 'b'].map((tokenName) => sent('10:01', { ai: { tokenName } })), sent('10:02')],
    [true, true, false, true, true],
  ],
])('groups: %s', (_, items, starts) => {
  expect(computeClusters(items, TODAY).map((cluster) => cluster.startsGroup)).toEqual(starts)
})

test('the first row of each day has a divider, which names only what tells the day apart', () => {
  const days = ['2025-12-30', '2026-02-23', '2026-02-24', '2026-03-01', '2026-03-02', '2026-03-02', '2026-03-03']
  const items = days.map((day) => ({ ts: at('23:30', day), senderId: 'ilvo' }))
  const written = (day: string, more?: Intl.DateTimeFormatOptions) =>
    new Date(at('12:00', day)).toLocaleDateString(undefined, { day: 'numeric', month: 'long', ...more })

  expect(computeClusters(items, TODAY).map((cluster) => cluster.dividerLabel)).toEqual([
    written('2025-12-30', { year: 'numeric' }),
    written('2026-02-23'),
    written('2026-02-24', { weekday: 'long' }),
    'Yesterday',
    'Today',
    null,
    'Today',
  ])
})
