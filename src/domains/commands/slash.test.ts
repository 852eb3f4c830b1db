import { expect, test } from 'vitest'
import { validateCommandArgs } from '../../../shared/commands/arguments.ts'
import type { BotCommand, CommandOption } from '../../../shared/frames/index.ts'
import { coerceArg } from './coerce.ts'
import { rankSlashCommands, slashEntriesForChannel } from './entries.ts'
import { parseSlashArgs } from './parse.ts'
import { type SlashBinding, slashApplyChoice, slashView } from './view.ts'

const option = (name: string, type: CommandOption['type'], more?: Partial<CommandOption>): CommandOption => ({
  name,
  type,
  description: '',
  ...more,
})
const command = (name: string, ...options: CommandOption[]): BotCommand => ({ name, description: 'Of dice', options })

const ROLL = command('roll', option('sides', 'integer', { required: true, min: 2, max: 100 }), option('note', 'string'))
const CITIES = [
  { name: 'Oslo', value: 'no' },
  { name: 'New York', value: 'new york' },
]
const TIDE = command('tide', option('city', 'string', { required: true, choices: CITIES }), option('low', 'boolean'))

const entries = slashEntriesForChannel(
  [
    { botId: 'dice', name: 'Dicer', commands: [ROLL, command('enrol')], commandChannelIds: ['here'] },
    { botId: 'sea', name: 'Sea', commands: [TIDE, ROLL], commandChannelIds: ['here'] },
    { botId: 'far', name: 'Far', commands: [ROLL], commandChannelIds: ['there'] },
  ],
  'here',
)
const viewOf = (text: string, caret = text.length, binding: SlashBinding | null = null) =>
  slashView(text, caret, entries, [], binding)

test.each([
  ['6', { sides: 6 }],
  ['6 for  the "last" word', { sides: 6, note: 'for  the "last" word' }],
  ['6 "two words"', { sides: 6, note: 'two words' }],
  ['at 10:30 SIDES:+8', { sides: 8, note: 'at 10:30' }],
  ['note:"never closed 6', 'sides is required'],
  ['a sides:6 b', '/roll doesn\'t take "b"'],
  ['sides:6 sides:8', 'sides was given twice'],
  ['sides:', "sides can't be empty"],
  ['6.0', 'sides must be a whole number'],
  ['9007199254740992', 'sides must be a whole number'],
  ['101', 'sides must be at most 100'],
  [`6 ${'a'.repeat(1001)}`, 'note is too long (1000 characters at most)'],
])('/roll %s', (text, expected) => {
  const { args, error } = parseSlashArgs(ROLL, ` ${text}`)
  expect(error ?? Object.fromEntries(args?.map(({ name, value }) => [name, value]) ?? [])).toEqual(expected)
})

const SWAPPED = [
  { name: '2', value: 1 },
  { name: '1', value: 2 },
]

test.each([
  [option('n', 'number'), '+1.5E-2', 0.015],
  [option('n', 'number'), '1e999', 'n must be a number'],
  [option('n', 'number', { min: 1e-7 }), '0', 'n must be at least 0.0000001'],
  [option('b', 'boolean'), 'Y', true],
  [option('b', 'boolean'), 'off', false],
  [option('b', 'boolean'), 'maybe', 'b must be yes or no'],
  [option('c', 'string', { choices: CITIES }), 'OSLO', 'no'],
  [option('c', 'string', { choices: CITIES }), 'Rome', 'c must be one of: Oslo, New York'],
  [option('c', 'integer', { choices: SWAPPED }), '2', 2],
])('a value: case %#', (declared, raw, expected) => {
  const checked = coerceArg(declared, raw)
  expect(checked.ok ? checked.value : checked.error).toBe(expected)
})

test.each([
  [[{ name: 'x'.repeat(50), value: 1 }], `/roll has no option called ${'x'.repeat(40)}`],
  [[{ name: 'sides', value: '6' }], 'sides has the wrong type (whole number, 2–100)'],
  [[{ name: 'sides', value: null }], 'sides has the wrong type (whole number, 2–100)'],
  [[], 'sides is required'],
])('arguments from outside are refused: case %#', (args, error) => {
  expect(validateCommandArgs(ROLL, args)).toEqual({ ok: false, error })
})

test('commands rank by how they match, then by what was used here', () => {
  const ranked = (query: string, recents = [{ botId: 'sea', command: 'tide', lastUsedAt: 5 }]) =>
    rankSlashCommands(entries, recents, query).map(
      ({ entry, recent }) => entry.botId + entry.command.name + (recent ? '*' : ''),
    )
  expect(ranked('')).toEqual(['seatide*', 'searoll', 'diceenrol', 'diceroll'])
  expect(ranked('RO', [])).toEqual(['diceroll', 'searoll', 'diceenrol'])
})

test.each([
  ['/', 'pick'],
  ['/TIDE ', 'args'],
  ['/roll ', 'pick'],
  ['/tide, please', 'none'],
  ['/tide no\n', 'none'],
  ['/unknown ', 'none'],
  [`/${'a'.repeat(33)}`, 'none'],
])('%j gives the view %s', (text, mode) => {
  expect(viewOf(text).mode).toBe(mode)
})

test('of two bots with one command, the picked one is meant', () => {
  expect(viewOf('/roll 6', 7, { botId: 'sea', name: 'roll' })).toMatchObject({ mode: 'args', entry: { botId: 'sea' } })
})

test('choices show while they help, and replace a value with its quotes', () => {
  const labels = (text: string) => Object(viewOf(text)).choices.map(({ label }: { label: string }) => label)
  expect(['/tide ', '/tide n', '/tide oslo', '/tide no ', '/tide no t'].map(labels)).toEqual([
    ['Oslo', 'New York'],
    ['Oslo', 'New York'],
    [],
    [],
    ['Yes'],
  ])
  const text = '/tide "new y" yes'
  const view = viewOf(text, 12)
  if (view.mode !== 'args' || !view.choices[0]) throw new Error('No choices')
  expect(slashApplyChoice(text, view, view.choices[0])).toEqual({ text: '/tide "new york" yes', caret: 17 })
})
