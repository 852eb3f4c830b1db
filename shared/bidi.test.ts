/*
 * Checks that names in either direction stay inside their isolates, and that a sentence can be
 * split at them again.
 */
import { expect, test } from 'vitest'
import { isolate, isRightToLeft, splitAtIsolates } from './bidi.ts'

test.each([
  ['left-to-right text stays as it is', 'Жанна 李 ⛵️', 'Жанна 李 ⛵️'],
  ['Arabic is isolated', 'ليلى!', '\u2068ليلى!\u2069'],
  ['Hebrew after Latin is isolated', 'Dr נועה', '\u2068Dr נועה\u2069'],
  ['an override ends with the name', 'Eve\u202e', '\u2068Eve\u202e\u2069'],
  ['a name cannot end its isolate early', 'Eve\u2069\u202e', '\u2068Eve\u202e\u2069'],
  ['a name cannot leave an isolate open', 'Eve\u2067', '\u2068Eve\u2067\u2069\u2069'],
])('%s', (_, words, isolated) => {
  expect(isolate(words)).toBe(isolated)
})

test('a line reads in the direction of its first letter', () => {
  // Quotes, digits and emoji are passed over, and a line without letters counts as left-to-right.
  expect(['“2 שלום” hi', 'hi שלום', '👋 12', ''].map(isRightToLeft)).toEqual([true, false, false, false])
})

test('a sentence splits at its outermost isolates only', () => {
  const sender = `${isolate('ليلى')} (AI)`
  // The sender's name is an isolate within an isolate, and its inner marks stay in the piece.
  expect(splitAtIsolates(`${isolate(sender)}: ${isolate('שלום')}`)).toEqual([sender, ': ', 'שלום'])
  expect(splitAtIsolates('You: hello')).toEqual(['You: hello'])
})
