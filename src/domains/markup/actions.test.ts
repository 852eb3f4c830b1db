/*
 * Checks the formatting actions and the fence test on strings that carry their own selection
 * marks. The marks are taken out to make the input, then put back around the resulting selection,
 * so one string compares both text and range.
 */
import { expect, test } from 'vitest'
import { inFencedBlock, MARKUP_ACTIONS } from './actions.ts'

// The selection stands between « and ».
test.each([
  ['bold', 'a «b» c', 'a **«b»** c'],
  ['italic', '«»', '*«»*'],
  ['quote', 'a\nb«c\nd\n»e', 'a\n«> bc\n> d\n> »e'],
  ['quote', '«»\na', '«> »\na'],
  ['link', 'a «»', 'a [text](«url»)'],
  ['link', '«a» b', '[a](«url») b'],
  ['codeblock', '«»', '```\n«»\n```'],
  ['codeblock', 'a\n«b»\nc', 'a\n```\n«b»\n```\nc'],
  ['codeblock', 'a «b» c', 'a \n```\n«b»\n```\n c'],
] as const)('%s on %j', (id, before, after) => {
  // The closing mark's index drops by one because the opening mark before it is gone: in 'a «b» c'
  // the marks stand at 2 and 4, giving the range 2 to 3.
  const selection = { text: before.replace(/[«»]/g, ''), start: before.indexOf('«'), end: before.indexOf('»') - 1 }
  const { text, start, end } = MARKUP_ACTIONS[id](selection)
  expect(`${text.slice(0, start)}«${text.slice(start, end)}»${text.slice(end)}`).toBe(after)
})

test.each([
  ['```js\na|\n```', true],
  ['```\na\n```\n|', false],
  ['a ```\n|', false],
])('the caret of %j is in a fenced block: %s', (text, inside) => {
  expect(inFencedBlock(text, text.indexOf('|'))).toBe(inside)
})
