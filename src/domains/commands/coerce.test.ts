import { expect, test } from 'vitest'
import { spellArgValue } from '../../../shared/commands/arguments.ts'
import type { BotCommand } from '../../../shared/frames/index.ts'
import { parseSlashArgs } from './parse.ts'

const choices = [
  { name: 'Record', value: '12" single' },
  { name: 'Padded', value: ' wide ' },
  { name: 'A', value: 'b' },
  { name: 'B', value: 'c' },
]
const ORDER: BotCommand = {
  name: 'order',
  description: '',
  options: [{ name: 'item', description: '', type: 'string', required: true, choices }],
}
const read = (text: string) => parseSlashArgs(ORDER, text).args?.[0]?.value

test.each(choices)('the picked choice $name is read back as its own value', ({ value }) => {
  expect(read(spellArgValue(value))).toBe(value)
})

test("a choice's exact name comes before another's value in a different case", () => {
  expect(read('B')).toBe('c')
})
