/*
 * Checks how raw custom statuses are cleaned, labelled and compared. A fixed clock is passed to
 * the cleaning, so the expiry cases don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import {
  customStatusLabel,
  MAX_CUSTOM_STATUS_EXPIRY_MS,
  normaliseCustomStatus,
  sameCustomStatus,
} from './custom-status.ts'

const NOW = 1_000_000

// In the second row, 63 letters and an emoji of two UTF-16 units make 65, one over the limit of
// 64; the whole emoji goes, so 63 are left. In the last row the end equals NOW, and a status lasts
// only while its end is later than now.
test.each([
  ['invisible characters go before trimming', { text: '\u202e hi\u200b \n' }, { text: 'hi', expiresAt: null }],
  ['no character is cut in half', { text: `${'a'.repeat(63)}😀` }, { text: 'a'.repeat(63), expiresAt: null }],
  ['an emoji alone is a status, joiner and all', { emoji: '👩‍🚀' }, { emoji: '👩‍🚀', text: '', expiresAt: null }],
  ['nothing visible is none', { emoji: '', text: ' \u200b\ufeff ' }, null],
  ['a far end is capped', { text: 'a', expiresAt: 1e15 }, { text: 'a', expiresAt: NOW + MAX_CUSTOM_STATUS_EXPIRY_MS }],
  ['an end is a whole number', { text: 'a', expiresAt: NOW + 5.9 }, { text: 'a', expiresAt: NOW + 5 }],
  ['one that has ended is none, not endless', { text: 'a', expiresAt: NOW }, null],
])('cleaning a status: %s', (_, raw, cleaned) => {
  expect(normaliseCustomStatus(raw, NOW)).toStrictEqual(cleaned)
})

test('a label has no stray blank', () => {
  const statuses = [{ emoji: '⛵', text: 'Out' }, { emoji: '⛵', text: '' }, { text: 'Out' }]
  expect(statuses.map((status) => customStatusLabel({ ...status, expiresAt: null }))).toEqual(['⛵ Out', '⛵', 'Out'])
})

test('a status that ends at another time is another one', () => {
  const [endless, ending] = [null, NOW].map((expiresAt) => ({ text: 'Out', expiresAt }))
  expect(sameCustomStatus(endless, ending)).toBe(false)
})
