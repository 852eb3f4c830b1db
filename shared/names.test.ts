/*
 * Checks `communityInitials` on words, punctuation, accents and emoji: "R2-D2" is one word and
 * gives R2, while the hyphen in "x-men" leaves X alone.
 */
import { expect, test } from 'vitest'
import { communityInitials } from './names.ts'

test.each([
  [' design  team three', 'DT'],
  ['DESIGN', 'De'],
  ['#general chat', 'GC'],
  ['Rock & 🎸 roll', 'RR'],
  ['R2-D2', 'R2'],
  ['x-men', 'X'],
  ['q', 'Q'],
  ['e\u0301lan', 'E\u0301l'],
  ['ßeta', 'ße'],
  ['🎮 Game night', '🎮'],
  ['#\ufe0f\u20e3 Numbers', '#\ufe0f\u20e3'],
  ['!!!', '!'],
  ['   ', '?'],
])('the community %j has the initials %s', (name, initials) => {
  expect(communityInitials(name)).toBe(initials)
})
