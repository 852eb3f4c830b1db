/*
 * Checks which names count as imitating a #tag, and how cleaning treats invisible characters.
 */
import { expect, test } from 'vitest'
import { cleanDisplayName, fakesTagAsNewName } from './display-name.ts'

// At most three visible characters may stand between the sign and the digit, so "abc1" matches and
// "abcd1" doesn't. Joiners and combining marks are dropped before the match and don't use up that
// gap.
test.each([
  ['a full-width sign and a digit', 'Ada＃1234', true],
  ['a sharp and a superscript', 'Ada♯²', true],
  ['blanks that draw as nothing between them', 'Ada＃\u200B\u3164 7', true],
  ['joiners that pad the gap', 'Ada＃a\u200Db\u200Cc\u200D1', true],
  ['three signs between them', 'Ada＃abc1', true],
  ['marks that pad the gap', 'Ada＃\u0301\u0301\uFE0F\uFE0F1', true],
  ['a mathematical digit', 'Ada⌗𝟙', true],
  ['four signs between them', 'Ada＃abcd1', false],
  ['a sharp without a number', 'Sonata in C♯', false],
  ['a plain "#", which the service refuses', 'Ada#1234', false],
])('%s', (_, name, fakes) => {
  expect(fakesTagAsNewName(name)).toBe(fakes)
})

test('the name that an account already has is let through, but no other like it', () => {
  expect(fakesTagAsNewName(' Ada＃1 ', 'Ada＃1')).toBe(false)
  expect(fakesTagAsNewName('Ada＃2', 'Ada＃1')).toBe(true)
})

test('a name keeps the joiners within its words, and no other invisible character', () => {
  expect(cleanDisplayName(' \u200D👨\u200D💻  Devs\u200B \u200C\n')).toBe('👨\u200D💻 Devs')
  // The last joiner has nothing after it to join, so it becomes a blank and is trimmed.
  expect(cleanDisplayName('می\u200Cخواهم\u200D')).toBe('می\u200Cخواهم')
})
