// The composer's side of slash commands: which view shows, what a pick writes, and when a command runs.
import type { CommandArg } from '../../../../shared/frames/index.ts'
import {
  type ArgsView,
  type PickView,
  SLASH_NONE,
  type SlashBinding,
  type SlashEntry,
  type SlashView,
  slashApplyChoice,
  slashPicksOnSubmit,
  slashPickText,
  slashView,
} from '../../../domains/commands/index.ts'
import type { MarkupSelection } from '../../../domains/markup/index.ts'
import type { Field } from '../field.ts'
import type { SlashHost } from '../types.ts'
import type { SuggestionList } from './list.ts'

const bindingOf = ({ botId, command }: SlashEntry): SlashBinding => ({ botId, name: command.name })

export function createSlash(field: Field, host: () => SlashHost | undefined) {
  let binding: SlashBinding | null = null
  /** The texts at which a list was closed with Escape. */
  const dismissed: { commands?: string; choices?: string } = {}
  let opened = false
  /** A command on its way back through the host. Its bot is bound again when its text arrives. */
  let returning: { text: string; entry: SlashEntry } | null = null
  /** The text of a command that came back, until it is changed. */
  let returned: string | null = null

  function parse(text: string, caret: number): SlashView {
    const slash = host()
    return slash ? slashView(text, caret, slash.entries, slash.recents, binding) : SLASH_NONE
  }

  const isDismissed = (view: SlashView, text: string) => view.mode === 'pick' && text === dismissed.commands

  /** Called after every change of the text or the caret. */
  function viewAt({ text, start, end }: MarkupSelection): SlashView {
    if (text === returning?.text) {
      binding = bindingOf(returning.entry)
      returned = text
      returning = null
    }
    if (text !== returned) returned = null
    const view = start === end ? parse(text, start) : SLASH_NONE
    if (!text.startsWith('/')) {
      binding = null
      dismissed.commands = undefined
    }
    if (text !== dismissed.choices) dismissed.choices = undefined
    if (isDismissed(view, text)) return SLASH_NONE
    const opens = !opened && view.mode !== 'none'
    opened = view.mode !== 'none'
    if (opens) host()?.onOpen()
    return view.mode === 'args' && text === dismissed.choices ? { ...view, choices: [] } : view
  }

  /** Also while something is selected: a command must never go out as a message. */
  function viewForSubmit({ text, end }: MarkupSelection): SlashView {
    const view = parse(text, end)
    return isDismissed(view, text) ? SLASH_NONE : view
  }

  async function invoke(text: string, entry: SlashEntry, args: CommandArg[]) {
    const slash = host()
    binding = null
    const [outcome] = await Promise.all([slash?.onInvoke(entry, args), field.clear()])
    if (outcome !== 'offline') return
    returning = { text, entry }
    if (!slash?.onPutBack(text)) returning = null
  }

  function pickCommand(text: string, { token }: PickView, entry: SlashEntry) {
    const { name, options = [] } = entry.command
    if (options.length === 0 && text.trim() === `/${name}`) return void invoke(text, entry, [])
    binding = bindingOf(entry)
    const head = slashPickText(entry)
    field.replace(head + text.slice(token.nameEnd).trimStart(), head.length)
  }

  const commandList = (text: string, view: PickView): SuggestionList => ({
    kind: 'commands',
    label: 'Bot commands',
    rows: view.rows,
    pick(index) {
      const row = view.rows[index]
      if (row) pickCommand(text, view, row.entry)
    },
    picksOnEnter(index, navigated) {
      const row = view.rows[index]
      return row !== undefined && slashPicksOnSubmit(row, view.token, navigated)
    },
    dismiss() {
      dismissed.commands = text
    },
  })

  const choiceList = (text: string, view: ArgsView): SuggestionList => ({
    kind: 'choices',
    label: `Choices for ${view.parse.active ?? 'this option'}`,
    rows: view.choices,
    pick(index) {
      const row = view.choices[index]
      if (!row) return
      const next = slashApplyChoice(text, view, row)
      field.replace(next.text, next.caret)
    },
    dismiss() {
      dismissed.choices = text
    },
  })

  function listOf(text: string, view: SlashView): SuggestionList | null {
    if (view.mode === 'pick') return commandList(text, view)
    return view.mode === 'args' && view.choices.length > 0 ? choiceList(text, view) : null
  }

  return { viewAt, viewForSubmit, listOf, invoke, isReturned: () => returned !== null }
}
