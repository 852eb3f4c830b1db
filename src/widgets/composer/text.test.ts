// The composer's rules that need no editor.
import { expect, test } from 'vitest'
import { shortcutOf } from './keys.ts'
import { mapIslandsThroughEdit } from './model/islands.ts'
import { buildDesiredWithIslands } from './model/pieces.ts'
import { detectMentionQuery, searchMentions } from './suggestions/mentions.ts'
import { textBudget } from './text-budget.ts'

const bea = (start: number) => ({ start, end: start + 4, name: 'Bea', userId: 'bea' })

const drawn = (text: string, islands = [bea(text.indexOf('@Bea'))]) =>
  buildDesiredWithIslands(text, islands)
    .map((piece) => (piece.kind === 'text' ? `${piece.style}(${piece.text})` : piece.kind))
    .join(' ')

test.each([
  ['**a*', 'plain(*) italic(*a*)'],
  ['***a***', 'plain(*) bold(**a**) plain(*)'],
  ['*a * * a*', 'italic(*a *) plain( * a*)'],
  ['**a _b_****c**', 'bold(**a _b_****c**)'],
  ['__a__~~b~~____', 'underline(__a__) strikethrough(~~b~~) plain(____)'],
  ['||a||b||', 'spoiler(||a||) plain(b||)'],
  ['*a\n\nb*', 'plain(*a) br br plain(b*)'],
  ['x```y```z```\n*a* 🔥', 'plain(x) code(```y```) plain(z) code(```) br code(*a* 🔥)'],
  ['**👋🏽**', 'bold(**) emoji bold(**)'],
  ['**@Bea**', 'plain(**) mention plain(**)'],
])('%j is drawn as %s', (text, pieces) => {
  expect(drawn(text)).toBe(pieces)
})

test('a pill needs its name in the text, and a place of its own', () => {
  expect(drawn('@Bea @Bee', [bea(5), bea(0), bea(0), bea(8)])).toBe('mention plain( @Bee)')
})

test('an edit keeps the pills before it, moves those after it, and drops those within', () => {
  expect(mapIslandsThroughEdit('@Bea @Bea @Bea', '@Bea *@Bea* @Bea', [bea(0), bea(5), bea(10)])).toEqual([
    bea(0),
    bea(12),
  ])
})

test.each([
  ['@', ''],
  ['hi @Bea de V', 'Bea de V'],
  [`@${'a'.repeat(32)}`, 'a'.repeat(32)],
  [`@${'a'.repeat(33)}`, undefined],
  [`mail@${'a'.repeat(32)}`, undefined],
  ['@a\n', undefined],
])('the mention being typed in %j', (text, query) => {
  expect(detectMentionQuery(text, text.length, [])?.query).toBe(query)
})

test('names that start with the query come first, and the shorter of those', () => {
  const people = ['Hanna', 'Anneke', 'Ann', 'Bob'].map((name) => ({ name, userId: name }))
  const found = (query: string) => searchMentions(people, query).map(({ name }) => name)
  expect([found('AN'), found(''), found(' ')]).toEqual([
    ['Ann', 'Anneke', 'Hanna'],
    ['Ann', 'Anneke', 'Bob', 'Hanna'],
    [],
  ])
})

test('what fits never ends in half a character', () => {
  expect(textBudget(' abc🔥 ', 4)).toMatchObject({ length: 5, over: 1, fitsAt: 4 })
})

test.each([
  ['B on a Cyrillic layout', { key: 'и', code: 'KeyB' }, 'bold'],
  ['X in the place of B', { key: 'x', code: 'KeyB' }, undefined],
  ['Shift+X on an Arabic layout', { key: 'ْ', code: 'KeyX', shiftKey: true }, 'strike'],
  ['a capital Ź, typed with AltGr', { key: 'Ź', code: 'KeyX', shiftKey: true, altKey: true }, undefined],
  ['a full stop in the place of E', { key: '>', code: 'KeyE', shiftKey: true }, 'quote'],
])('Ctrl with %s: %s', (_, press, action) => {
  expect(shortcutOf({ ctrlKey: true, metaKey: false, shiftKey: false, altKey: false, ...press })).toBe(action)
})
