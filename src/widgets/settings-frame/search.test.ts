import { expect, test } from 'vitest'
import { normalize, type SettingsIndexEntry, searchSettings } from './search.ts'

test.each([
  ['Réglages', 'reglages'],
  ['Show / hide window', 'show hide window'],
  [' What’s  new? ', 'what s new'],
  ['настройки', ''],
])('%s is searched as "%s"', (text, normal) => expect(normalize(text)).toBe(normal))

const entry = (id: string, fields: Partial<SettingsIndexEntry>) => ({
  id,
  tab: 'x',
  label: 'Other',
  keywords: [],
  ...fields,
})

const INDEX = [
  entry('inside the hint', { hint: 'It unmutes you.' }),
  entry('hint', { hint: 'It mutes you.' }),
  entry('inside a keyword', { keywords: ['unmute'] }),
  entry('section', { section: 'Muted people' }),
  entry('word of a keyword', { keywords: ['hold to mute'] }),
  entry('inside the label', { label: 'Unmute' }),
  entry('later word', { label: 'Toggle mute' }),
  entry('keyword', { label: 'Push to mute', keywords: ['Mute'] }),
  entry('start', { label: 'Mute all' }),
  entry('whole', { label: 'Mute' }),
]

const found = (query: string) =>
  searchSettings(query, INDEX, () => 'Calls').map(({ entry, score }) => [entry.id, score])

test('hits are ordered by where the word stands, and equal ones as in the index', () => {
  expect(found('MUTE')).toEqual([
    ['whole', 12],
    ['start', 8],
    ['keyword', 7],
    ['later word', 6],
    ['inside the label', 3],
    ['section', 2],
    ['word of a keyword', 2],
    ['inside a keyword', 1],
    ['hint', 0.5],
  ])
})

test('every word must match, the tab’s name included, and their scores add up', () => {
  expect(found('toggle mute calls')).toEqual([['later word', 16]])
  expect(found('toggle camera')).toEqual([])
  expect(found('?!')).toEqual([])
})
