// The text after a command's name: values by position or as `option:value`, in double quotes if they hold spaces.
import { hasChoices, validateCommandArgs } from '../../../shared/commands/arguments.ts'
import type { ArgValue, BotCommand, CommandArg, CommandOption } from '../../../shared/frames/index.ts'
import { coerceArg } from './coerce.ts'

/** Of the name of a command or an option. */
export const NAME_CHAR = '[A-Za-z0-9_-]'

const KEY_RE = new RegExp(`^(${NAME_CHAR}+):`)
const VALUE_RE = /^"([^"]*)"?|^\S*/

interface ArgToken {
  start: number
  valueStart: number
  end: number
  /** Only of a named token. */
  key?: string
  raw: string
}

export interface ArgSlot {
  option: CommandOption
  raw?: string
  value?: ArgValue
  error?: string
}

export interface SlashParse {
  slots: ArgSlot[]
  /** The name of the option under the caret, or of the next one to fill. */
  active: string | null
  /** What a choice replaces. */
  activeSpan: { start: number; end: number } | null
  activeQuery: string
  error?: string
  /** Only when there is no error. */
  args?: CommandArg[]
}

function tokensOf(options: readonly CommandOption[], text: string): ArgToken[] {
  const tokens: ArgToken[] = []
  for (let rest = text.trimStart(); rest; ) {
    const start = text.length - rest.length
    const word = KEY_RE.exec(rest)?.[1]?.toLowerCase()
    const key = options.find(({ name }) => name === word)?.name
    const valueStart = key ? start + key.length + 1 : start
    const [whole = '', quoted] = VALUE_RE.exec(text.slice(valueStart)) ?? []
    const end = valueStart + whole.length
    tokens.push({ start, valueStart, end, key, raw: quoted ?? whole })
    rest = text.slice(end).trimStart()
  }
  return tokens
}

/** A token and the option that it fills; none for a stray. */
type Placed = ArgToken & { name?: string }

/** Named tokens first, then the others in the options that are left. A last option of free text takes several. */
function placeTokens(options: readonly CommandOption[], text: string): Placed[] {
  const tokens = tokensOf(options, text)
  const placed: Placed[] = tokens.filter(({ key }) => key).map((token) => ({ ...token, name: token.key }))
  const free = options.filter((option) => !placed.some(({ name }) => name === option.name))
  const absorbs = (option?: CommandOption) =>
    option?.type === 'string' && option === options.at(-1) && !hasChoices(option)

  let absorbing: Placed | undefined
  for (const token of tokens) {
    if (token.key) absorbing = undefined
    else if (absorbing) Object.assign(absorbing, { end: token.end, raw: text.slice(absorbing.start, token.end) })
    else {
      const option = free.shift()
      placed.push({ ...token, name: option?.name })
      if (absorbs(option)) absorbing = placed.at(-1)
    }
  }
  return placed
}

function slotOf(option: CommandOption, placed: readonly Placed[]): ArgSlot {
  const raw = placed.findLast(({ name }) => name === option.name)?.raw
  if (raw === undefined) return { option }
  const checked = coerceArg(option, raw)
  return checked.ok ? { option, raw, value: checked.value } : { option, raw, error: checked.error }
}

function resultOf(command: BotCommand, placed: readonly Placed[], slots: readonly ArgSlot[]) {
  const stray = placed.find(({ name }) => name === undefined)
  if (stray) return { error: `/${command.name} ${slots.length ? `doesn't take "${stray.raw}"` : 'takes no options'}` }
  const repeated = placed.find(({ name }, at) => placed.findIndex((other) => other.name === name) < at)
  if (repeated) return { error: `${repeated.name} was given twice` }
  const bad = slots.find(({ error }) => error)
  if (bad) return { error: bad.error }
  const missing = slots.find(({ option, raw }) => option.required && raw === undefined)
  if (missing) return { error: `${missing.option.name} is required` }

  const given = slots.flatMap(({ option, value }) => (value === undefined ? [] : { name: option.name, value }))
  const checked = validateCommandArgs(command, given)
  return checked.ok ? { args: checked.args } : { error: checked.error }
}

const NOTHING_ACTIVE = { active: null, activeSpan: null, activeQuery: '' }

function activeAt(text: string, caret: number, placed: readonly Placed[], slots: readonly ArgSlot[]) {
  const token = placed.find(({ start, end }) => start <= caret && caret <= end)
  if (token) {
    if (token.name === undefined) return NOTHING_ACTIVE
    const activeQuery = text.slice(token.valueStart, caret).replace(/^"/, '')
    return { active: token.name, activeSpan: { start: token.valueStart, end: token.end }, activeQuery }
  }
  const next = slots.find(({ raw }) => raw === undefined)
  return next ? { active: next.option.name, activeSpan: { start: caret, end: caret }, activeQuery: '' } : NOTHING_ACTIVE
}

export function parseSlashArgs(command: BotCommand, text: string, caret = text.length): SlashParse {
  const { options = [] } = command
  const placed = placeTokens(options, text)
  const slots = options.map((option) => slotOf(option, placed))
  return { slots, ...activeAt(text, caret, placed, slots), ...resultOf(command, placed, slots) }
}
