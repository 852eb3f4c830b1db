// The rule for a command's arguments. The page applies it before it sends them, and the service when they arrive.
import type { ArgValue, BotCommand, CommandArg, CommandOption } from '../frames/index.ts'
import { cutText } from '../text.ts'
import { MAX_COMMAND_ARG_TEXT_LEN } from './limits.ts'

/**
 * Only for names repeated in a refusal; they are compared in full.
 */
const SHOWN_NAME_LEN = 40

type Refusal = { ok: false; error: string }
export type CheckedValue = { ok: true; value: ArgValue } | Refusal

export const refuse = (error: string): Refusal => ({ ok: false, error })

export const hasChoices = (option: CommandOption): boolean => (option.choices?.length ?? 0) > 0

export const choiceNames = ({ choices = [] }: CommandOption): string => choices.map(({ name }) => name).join(', ')

/**
 * Lists the choices by name, while the check itself compares their values.
 */
export const notAChoice = (option: CommandOption) => refuse(`${option.name} must be one of: ${choiceNames(option)}`)

/** Never with an exponent. */
const decimal = (bound: number) => bound.toLocaleString('en-US', { useGrouping: false, maximumSignificantDigits: 21 })

/**
 * Starts with a comma, to follow a type's name: a `min` of 1 gives ", at least 1", and with a
 * `max` of 10 ", 1–10".
 */
function rangeLabel({ min, max }: CommandOption): string {
  if (min === undefined) return max === undefined ? '' : `, at most ${decimal(max)}`
  return max === undefined ? `, at least ${decimal(min)}` : `, ${decimal(min)}–${decimal(max)}`
}

export function optionTypeLabel(option: CommandOption): string {
  // Comes first because with choices the type and range no longer help the person.
  if (hasChoices(option)) return 'one of the choices'
  const range = rangeLabel(option)
  return { string: 'text', boolean: 'yes or no', integer: `whole number${range}`, number: `number${range}` }[
    option.type
  ]
}

/**
 * Nothing is converted: the text "5" is no integer. Nor are 1.5 or 2 ** 53, and NaN and Infinity
 * are no numbers.
 */
const IS_OF_TYPE: Record<CommandOption['type'], (value: unknown) => boolean> = {
  string: (value) => typeof value === 'string',
  integer: Number.isSafeInteger,
  number: Number.isFinite,
  boolean: (value) => typeof value === 'boolean',
}

const ofType = (option: CommandOption, value: unknown): value is ArgValue => IS_OF_TYPE[option.type](value)

/**
 * Expects a value already known to be of the option's type: a text given for a number would skip
 * the range checks.
 */
export function checkTyped(option: CommandOption, value: ArgValue): CheckedValue {
  // A missing bound becomes infinite, so its comparison below can't refuse anything.
  const { name, min = -Infinity, max = Infinity } = option
  if (typeof value === 'number' && value < min) return refuse(`${name} must be at least ${decimal(min)}`)
  if (typeof value === 'number' && value > max) return refuse(`${name} must be at most ${decimal(max)}`)
  // Trimmed for this test only; the value is passed on with its spaces.
  if (typeof value === 'string' && !value.trim()) return refuse(`${name} can't be empty`)
  if (typeof value === 'string' && value.length > MAX_COMMAND_ARG_TEXT_LEN) {
    return refuse(`${name} is too long (${MAX_COMMAND_ARG_TEXT_LEN} characters at most)`)
  }
  if (hasChoices(option) && !option.choices?.some((choice) => choice.value === value)) return notAChoice(option)
  return { ok: true, value }
}

/** Returns the arguments in the order of the command's options, or the first fault. */
export function validateCommandArgs(
  { name: command, options = [] }: BotCommand,
  given: readonly { name: string; value: unknown }[],
): { ok: true; args: CommandArg[] } | Refusal {
  const values = new Map<string, unknown>()
  // Names are checked before any value, so an unknown or repeated option is reported ahead of a
  // missing or wrong one.
  for (const { name, value } of given) {
    const shown = cutText(name, SHOWN_NAME_LEN)
    if (!options.some((option) => option.name === name)) return refuse(`/${command} has no option called ${shown}`)
    if (values.has(name)) return refuse(`${shown} was given twice`)
    values.set(name, value)
  }

  const args: CommandArg[] = []
  for (const option of options) {
    const { name } = option
    // Asks for the name and not the value: an option given as undefined counts as given, and fails
    // the type check below.
    if (!values.has(name)) {
      if (option.required) return refuse(`${name} is required`)
      // An optional argument that wasn't given is left out of the result, not filled in.
      continue
    }
    const value = values.get(name)
    // Must come before `checkTyped`, and narrows the value for it.
    if (!ofType(option, value)) return refuse(`${name} has the wrong type (${optionTypeLabel(option)})`)
    const checked = checkTyped(option, value)
    if (!checked.ok) return checked
    args.push({ name, value })
  }
  return { ok: true, args }
}

/** As it would be typed. Quotes can't be escaped, so those inside become single ones. */
export function spellArgValue(value: ArgValue): string {
  const text = String(value)
  // An empty text is spelled "" so that it isn't lost, and say "hi" becomes "say 'hi'". A value
  // without spaces or quotes, such as 5 or true, stays bare.
  return /^$|[\s"]/.test(text) ? `"${text.replaceAll('"', "'")}"` : text
}
