import { readdirSync } from 'node:fs'
import type { Root } from 'mdast'
import { expect, test } from 'vitest'
import { GENERATED_EMOJI } from './catalogue.generated.js'
import { EMOJI_BY_CHAR, EMOJIS } from './catalogue.ts'
import { emojiOnlyCount, jumboTier } from './code-points.ts'
import { diceKindOf } from './dice.ts'
import { ANIMATED_EMOJI, animatedEmojiStopFrame, twemojiFilename } from './files.ts'
import { emojiSpan, remarkTwemoji } from './remark-twemoji.ts'
import { scoreEntry, searchEmoji } from './search.ts'
import { jumboEmoji, RGI_EMOJI, splitEmoji } from './sequences.ts'
import { detectEmojiQuery } from './shortcode.ts'
import { applySkinTone, SKIN_TONES, stripSkinTone } from './skin-tones.ts'

const EVERY_FORM = [...new Set(EMOJIS.flatMap(({ char }) => SKIN_TONES.map((_, tone) => applySkinTone(char, tone))))]

test.each([
  ['👍 \n👍\u200b', 2],
  ['👍'.repeat(30), 30],
  ['👍'.repeat(31), 0],
  ['👨‍👩‍👧‍👦👋🏽👨‍🦰', 3],
  ['\u{1f9b0}', 0],
  ['👨\u{1f9b0}', 0],
  ['🇳🇱', 1],
  ['🇳🇱🇳', 0],
  ['🇳 🇱', 0],
  ['1\ufe0f\u20e3#\u20e3©\ufe0f', 3],
  ['👍1', 0],
  ['© a', 0],
  ['👍a', 0],
  [' \u200d\u{1f3fb}', 0],
  ['', 0],
])('%j is %i emoji and nothing else', (text, count) => {
  expect(emojiOnlyCount(text)).toBe(count)
})

test('the size steps down after three emoji and after six', () => {
  expect([1, 3, 4, 6, 7, 8].map(jumboTier)).toEqual(['lg', 'lg', 'md', 'md', 'sm', 'sm'])
})

test.each([
  ['👍🏽 🇳🇱\n❤️', ['👍🏽', '🇳🇱', '❤️']],
  ['⚽\ufe0f', ['⚽']],
  ['👍'.repeat(9), null],
  ['👍\u2764', null],
  ['🐢\u200d'.repeat(200), null],
  ['hi 👍', null],
])('a body is drawn large only if all of it is then shown, case %#', (text, emoji) => {
  expect(jumboEmoji(text)).toEqual(emoji)
})

test('splitting finds what the standard matcher finds, and loses nothing', () => {
  const awkward = '12 #\u20e3 \u2764 ©\ufe0f1\ufe0f\u20e3 क्\u200dष 🇳🇱🇳 🐢\u200d🐢 ☝🏽☝ \u{1f3fb} 😀\ufe0f😀 \ud83d.'
  for (const text of [awkward, EVERY_FORM.join(''), EVERY_FORM.join('a')]) {
    const pieces = splitEmoji(text)
    expect(pieces.filter(({ isEmoji }) => isEmoji).map((piece) => piece.text)).toEqual(text.match(RGI_EMOJI()))
    expect(pieces.map((piece) => piece.text).join('')).toBe(text)
  }
})

test('emoji are marked in words at any depth, and not in code', () => {
  const text = (value: string) => ({ type: 'text' as const, value })
  const code = { type: 'inlineCode' as const, value: '👍' }
  const tree: Root = { type: 'root', children: [code, { type: 'strong', children: [text('a👍🏽🎉 b')] }] }
  remarkTwemoji()(tree)
  expect(tree.children).toEqual([
    code,
    { type: 'strong', children: [text('a'), emojiSpan('👍🏽'), emojiSpan('🎉'), text(' b')] },
  ])
})

test.each([
  ['👍', 3, '👍🏽'],
  ['👍🏿', 1, '👍🏻'],
  ['✌🏿', 0, '✌️'],
  ['🏃‍♀️', 1, '🏃🏻‍♀️'],
  ['🧑‍🤝‍🧑', 5, '🧑🏿‍🤝‍🧑🏿'],
  ['🎉', 3, '🎉'],
  ['👍🏽', 9, '👍'],
])('%s in tone %i is %s', (emoji, tone, toned) => {
  expect(applySkinTone(emoji, tone)).toBe(toned)
})

test('every emoji of the catalogue is listed, counts as one in each tone, and finds its way back to its entry', () => {
  expect(EMOJIS).toHaveLength(GENERATED_EMOJI.length)
  expect(EVERY_FORM.filter((form) => emojiOnlyCount(form) !== 1 || !EMOJI_BY_CHAR.has(stripSkinTone(form)))).toEqual([])
})

test('file names keep the selector only in a joined sequence', () => {
  const names = ['❤️', '❤️‍🔥', '7\ufe0f\u20e3', '🇳🇱'].map(twemojiFilename)
  expect(names).toEqual(['2764', '2764-fe0f-200d-1f525', '37-20e3', '1f1f3-1f1f1'])
})

test('the animated emoji are exactly those whose document ships', () => {
  const files = readdirSync(new URL('../../resources/emoji-anim', import.meta.url))
  expect([...ANIMATED_EMOJI]).toEqual(files.map((file) => file.replace('.json', '')).sort())
})

const resting = (tm: unknown, more = {}) => ({ op: 90, markers: [null, { cm: ' Rest ', tm }], ...more })

test.each([
  [resting(30), 30],
  [resting(20), 0],
  [resting(20, { fr: 30 }), 20],
  [resting(90), 0],
  [resting(900, { op: undefined }), 900],
  [resting('30'), 0],
  [{ markers: 'rest' }, 0],
  [null, 0],
])('a single play of %j stops at %i', (animation, frame) => {
  expect(animatedEmojiStopFrame(animation)).toBe(frame)
})

test.each([
  ['hello :Sm', 9, { query: 'sm', start: 6 }],
  [':+1 and more', 3, { query: '+1', start: 0 }],
  ['at 10:30', 8, null],
  ['so :s', 5, null],
  [':smile ', 7, null],
  ['see you :-D', 11, null],
  ['see you :DD', 11, null],
  ['no :-1', 6, { query: '-1', start: 3 }],
])('the shortcode in %j at %i', (text, caret, found) => {
  expect(detectEmojiQuery(text, caret)).toEqual(found)
})

test('an entry is scored by its best term: names before keywords, beginnings first, then the shorter', () => {
  const entry = { char: '⛵', names: ['sailboat', 'sail'], keywords: ['boat', 'sea', 'yacht'] } as const
  const fits = ['sa', 'boat', 'sea', 'cht', 'car'].map((query) => scoreEntry(entry, query))
  expect(fits.map((fit) => fit && [fit.score, fit.length])).toEqual([[0, 4], [1, 8], [2, 3], [3, 5], undefined])
})

test('search puts the closest name first, and finds an emoji by what it is called in words', () => {
  const found = (query: string, limit?: number) => searchEmoji(query, limit).map(({ char }) => char)
  expect(found(' SMILE ', 2)).toEqual(['😄', '😃'])
  expect(found('netherlands', 1)).toEqual(['🇳🇱'])
  expect(found('thumbs up')).toEqual(['👍'])
  expect(found('a')).toHaveLength(8)
  expect(found('  ')).toEqual([])
})

test('only a body that is exactly a game emoji asks for a roll', () => {
  const kinds = ['🎲', '⚽\ufe0f', '🎲🎲', '🎲 ', '👍'].map(diceKindOf)
  expect(kinds).toEqual(['die', 'soccer', undefined, undefined, undefined])
})
