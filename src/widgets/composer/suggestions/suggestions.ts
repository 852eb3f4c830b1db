import { SLASH_NONE, type SlashView } from '../../../domains/commands/index.ts'
import { patched } from '../../../ground/state/records.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { Field } from '../field.ts'
import type { MessageComposerProps } from '../types.ts'
import { keysOf, type SuggestionList } from './list.ts'
import { createSlash } from './slash.ts'
import { createWordLists } from './words.ts'

interface SuggestionState {
  view: SlashView
  /** The command couldn't be sent, and is back as it was typed. */
  isReturned: boolean
  list: SuggestionList | null
  /** The highlighted row. */
  index: number
  /** The person moved the highlight by key. */
  navigated: boolean
  /** They submitted a command whose options don't parse. */
  tried: boolean
}

const UNTOUCHED = { index: 0, navigated: false, tried: false }

/** Where the highlighted entry stands in the new list. */
function indexIn(list: SuggestionList | null, { list: held, index }: SuggestionState): number {
  if (!list || !held) return 0
  const moved = keysOf(list).indexOf(keysOf(held)[index] ?? '')
  return moved < 0 ? Math.min(index, list.rows.length - 1) : moved
}

/** What the composer offers at the caret: one list at a time, and the bar of a command. */
export function createSuggestions(field: Field, props: () => MessageComposerProps) {
  const state = createStore<SuggestionState>({ view: SLASH_NONE, isReturned: false, list: null, ...UNTOUCHED })
  const change = (changes: Partial<SuggestionState>) => state.update((held) => patched(held, changes))
  const slash = createSlash(field, () => props().slash)
  const wordListAt = createWordLists({
    field,
    candidates: () => props().mentionCandidates ?? [],
    onLoaded: () => refresh(),
  })

  function refresh(changes: Partial<SuggestionState> = {}) {
    const selection = field.selection()
    const view = slash.viewAt(selection)
    const slashList = slash.listOf(selection.text, view)
    const list = wordListAt(slashList ? null : selection) ?? slashList
    change({ view, isReturned: slash.isReturned(), list, index: indexIn(list, state.get()), ...changes })
  }

  /** Returns whether the open list took the key. */
  function takeKey(event: KeyboardEvent): boolean {
    const { list, index, navigated } = state.get()
    if (!list) return false
    const { key, shiftKey } = event
    const count = list.rows.length
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      change({ index: (index + count + (key === 'ArrowDown' ? 1 : -1)) % count, navigated: true })
    } else if (key === 'Escape') {
      event.stopPropagation()
      list.dismiss()
      refresh({ index: 0 })
    } else if (!shiftKey && (key === 'Tab' || (key === 'Enter' && (list.picksOnEnter?.(index, navigated) ?? true)))) {
      list.pick(index)
    } else return false
    return true
  }

  /** Runs or completes the command that is typed. Returns false when the text is a message. */
  function takeSubmit(): boolean {
    const selection = field.selection()
    const view = slash.viewForSubmit(selection)
    if (view.mode === 'args') {
      if (view.parse.args) void slash.invoke(selection.text, view.entry, view.parse.args)
      else change({ view, tried: true })
      return true
    }
    const list = slash.listOf(selection.text, view)
    const { navigated, index } = state.get()
    const row = navigated ? index : 0
    if (!list?.picksOnEnter?.(row, navigated)) return false
    list.pick(row)
    return true
  }

  return {
    state,
    takeKey,
    takeSubmit,
    /** The text or the caret changed. */
    restart: () => refresh(UNTOUCHED),
    /** The host's commands changed. */
    refresh: () => refresh(),
    highlight: (index: number) => change({ index }),
  }
}
