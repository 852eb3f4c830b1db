import { type CheckedValue, checkTyped, hasChoices, notAChoice, refuse } from '../../../shared/commands/arguments.ts'
import type { CommandChoice, CommandOption } from '../../../shared/frames/index.ts'

const TRUE_WORDS = ['true', 'yes', 'on', 'y', '1']
const FALSE_WORDS = ['false', 'no', 'off', 'n', '0']
const INTEGER_RE = /^[+-]?\d+$/
const NUMBER_RE = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i

/** What is read back of a picked value: its double quotes were written as single ones, and its ends are trimmed. */
const asPicked = (value: CommandChoice['value']) => String(value).replaceAll('"', "'").trim()

/** Values come before names: picking a choice writes its value, which may be the name of another. */
function findChoice(choices: readonly CommandChoice[], text: string): CommandChoice | undefined {
  const isTyped = (word: unknown) => String(word).toLowerCase() === text.toLowerCase()
  return (
    choices.find(({ value }) => String(value) === text) ??
    choices.find(({ value }) => asPicked(value) === text) ??
    choices.find(({ name }) => name === text) ??
    choices.find(({ value }) => isTyped(value)) ??
    choices.find(({ name }) => isTyped(name))
  )
}

const COERCE: Record<CommandOption['type'], (option: CommandOption, text: string) => CheckedValue> = {
  string: checkTyped,
  integer: (option, text) =>
    INTEGER_RE.test(text) && Number.isSafeInteger(Number(text))
      ? checkTyped(option, Number(text))
      : refuse(`${option.name} must be a whole number`),
  number: (option, text) =>
    NUMBER_RE.test(text) && Number.isFinite(Number(text))
      ? checkTyped(option, Number(text))
      : refuse(`${option.name} must be a number`),
  boolean(option, text) {
    const value = TRUE_WORDS.includes(text.toLowerCase())
    return value || FALSE_WORDS.includes(text.toLowerCase())
      ? { ok: true, value }
      : refuse(`${option.name} must be yes or no`)
  },
}

/** Turns what was typed for an option into its value. */
export function coerceArg(option: CommandOption, raw: string): CheckedValue {
  const text = raw.trim()
  if (!text) return refuse(`${option.name} can't be empty`)
  if (!hasChoices(option)) return COERCE[option.type](option, text)
  const choice = findChoice(option.choices ?? [], text)
  return choice ? checkTyped(option, choice.value) : notAChoice(option)
}
