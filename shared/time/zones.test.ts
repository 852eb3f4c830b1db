/*
 * Checks the zone list, the canonical names and the reading of midnight.
 */
import { expect, test } from 'vitest'
import { canonicalTimeZone, listTimeZones, zonedDateParts } from './zones.ts'

// Riga is already in the platform's list, so choosing it adds nothing.
test('the list holds UTC and the chosen zone once each, even one that nobody knows', () => {
  const zones = listTimeZones('Mars/Olympus')
  expect(zones.filter((zone) => ['UTC', 'Mars/Olympus', 'Europe/Riga'].includes(zone))).toEqual([
    'Europe/Riga',
    'Mars/Olympus',
    'UTC',
  ])
  expect(listTimeZones('Europe/Riga')).toEqual(listTimeZones())
})

// Case is corrected; unknown and empty names give undefined.
test.each([
  ['europe/riga', 'Europe/Riga'],
  ['Mars/Olympus', undefined],
  ['', undefined],
])('"%s" is %s', (name, canonical) => {
  expect(canonicalTimeZone(name)).toBe(canonical)
})

// 15:00 UTC is midnight in Tokyo, on Monday 5 January, hence weekday 1.
test('midnight is hour 0 of the new day', () => {
  const parts = zonedDateParts(Date.UTC(2026, 0, 4, 15), 'Asia/Tokyo')
  expect(parts).toEqual({ year: 2026, month: 1, day: 5, hour: 0, minute: 0, second: 0, weekday: 1 })
})
