// Working time for tests, written as people write it.
import type { DayBlock, ScheduleRecord } from '../frames/index.ts'
import { blocksBetween } from './hours/blocks.ts'

/** "9-12 13-17.5", in hours. */
export const blocks = (hours = ''): DayBlock[] =>
  hours
    .split(' ')
    .filter(Boolean)
    .flatMap((range) => {
      const [start = 0, end = 0] = range.split('-').map((hour) => Number(hour) * 60)
      return blocksBetween(start, end)
    })

/** Monday to Friday, nine to five. */
export const contract = (fields: Partial<ScheduleRecord> = {}): ScheduleRecord => ({
  id: 'contract',
  effectiveFrom: '2026-01-01',
  mode: 'fullDays',
  contractedWeeklyMinutes: 2400,
  zone: 'Europe/Amsterdam',
  blocks: ['', '9-17', '9-17', '9-17', '9-17', '9-17', ''].map((day) => blocks(day)),
  ...fields,
})
