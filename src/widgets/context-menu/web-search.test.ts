import { expect, test } from 'vitest'
import { searchLabel, webSearchUrl } from './web-search.ts'

test('only a short selection is quoted', () => {
  expect(searchLabel(` a\n\n${'b'.repeat(22)} `)).toBe(`Search the web for “a ${'b'.repeat(22)}”`)
  expect(searchLabel('a'.repeat(25))).toBe('Search the web for this selection')
})

test.each([
  ['signs stay in the query', ' a&b=c\t#d ', 'a&b=c #d'],
  ['a long text is cut', 'a'.repeat(400), 'a'.repeat(300)],
  ['the cut splits no character', `${'a'.repeat(299)}🌊`, 'a'.repeat(299)],
  ['half a character is replaced', 'a\ud83c', 'a\ufffd'],
])('%s', (_, selection, query) => {
  expect(new URL(webSearchUrl(selection)).searchParams.get('q')).toBe(query)
})
