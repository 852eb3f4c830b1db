// What the composer shows for a text that starts with a slash, and what picking from its lists writes.
import { hasChoices, spellArgValue } from '../../../shared/commands/arguments.ts'
import { MAX_BOT_COMMAND_NAME_LEN } from '../../../shared/commands/limits.ts'
import type { CommandOption, CommandRecent } from '../../../shared/frames/index.ts'
import { type PickerRow, rankSlashCommands, type SlashEntry } from './entries.ts'
import { NAME_CHAR, parseSlashArgs, type SlashParse } from './parse.ts'

const COMMAND_RE = new RegExp(`^/(${NAME_CHAR}{0,${MAX_BOT_COMMAND_NAME_LEN}})(?!\\S)`)

interface SlashToken {
  name: string
  nameEnd: number
  /** The caret is in the name, or right after it. */
  inName: boolean
}

export interface ChoiceRow {
  label: string
  insert: string
}

/** The command that was picked last. It tells which bot is meant when two have a command of that name. */
export interface SlashBinding {
  botId: string
  name: string
}

export type PickView = { mode: 'pick'; token: SlashToken; rows: PickerRow[] }
export type ArgsView = { mode: 'args'; token: SlashToken; entry: SlashEntry; parse: SlashParse; choices: ChoiceRow[] }
export type SlashView = { mode: 'none' } | PickView | ArgsView

export const SLASH_NONE: SlashView = { mode: 'none' }

function detectSlashToken(text: string, caret: number): SlashToken | null {
  const name = COMMAND_RE.exec(text)?.[1]
  if (name === undefined || text.includes('\n')) return null
  const nameEnd = name.length + 1
  return { name: name.toLowerCase(), nameEnd, inName: caret <= nameEnd }
}

const YES_AND_NO: ChoiceRow[] = [
  { label: 'Yes', insert: 'true' },
  { label: 'No', insert: 'false' },
]

const wordsOf = ({ label, insert }: ChoiceRow) => [label.toLowerCase(), insert.toLowerCase()]

function everyChoice(option: CommandOption): ChoiceRow[] {
  if (option.type === 'boolean' && !hasChoices(option)) return YES_AND_NO
  return (option.choices ?? []).map(({ name, value }) => ({ label: name, insert: spellArgValue(value) }))
}

const slashChoiceRows = (option: CommandOption, query: string): ChoiceRow[] =>
  everyChoice(option).filter((row) => wordsOf(row).some((word) => word.startsWith(query.trim().toLowerCase())))

function choicesFor({ slots, active, activeQuery }: SlashParse): ChoiceRow[] {
  const option = slots.find((slot) => slot.option.name === active)?.option
  const query = activeQuery.trim().toLowerCase()
  if (!option || !(option.required || query)) return []
  const rows = slashChoiceRows(option, query)
  return rows.some((row) => wordsOf(row).includes(query)) ? [] : rows
}

export function slashView(
  text: string,
  caret: number,
  entries: readonly SlashEntry[],
  recents: readonly CommandRecent[],
  binding: SlashBinding | null,
): SlashView {
  const token = detectSlashToken(text, caret)
  if (!token) return SLASH_NONE
  const pickFrom = (offered: readonly SlashEntry[]): SlashView => {
    const rows = rankSlashCommands(offered, recents, token.name)
    return rows.length > 0 ? { mode: 'pick', token, rows } : SLASH_NONE
  }
  if (token.inName) return pickFrom(entries)

  const named = entries.filter(({ command }) => command.name === token.name)
  const bound = named.find(({ botId }) => binding?.name === token.name && binding.botId === botId)
  const entry = bound ?? (named.length === 1 ? named[0] : undefined)
  if (!entry) return pickFrom(named)
  const parse = parseSlashArgs(entry.command, text.slice(token.nameEnd), caret - token.nameEnd)
  return { mode: 'args', token, entry, parse, choices: choicesFor(parse) }
}

export function slashApplyChoice(text: string, { token, parse }: ArgsView, row: ChoiceRow) {
  if (!parse.activeSpan) return { text, caret: text.length }
  const head = `${text.slice(0, token.nameEnd + parse.activeSpan.start)}${row.insert} `
  const tail = text.slice(token.nameEnd + parse.activeSpan.end).replace(/^ /, '')
  return { text: head + tail, caret: head.length }
}

/** Enter doesn't pick a row that matched only by other words than its name, unless the person moved to it. */
export const slashPicksOnSubmit = (row: PickerRow, token: SlashToken, chosen = false): boolean =>
  chosen || row.entry.command.name.startsWith(token.name)

export const slashPickText = (entry: SlashEntry): string => `/${entry.command.name} `
