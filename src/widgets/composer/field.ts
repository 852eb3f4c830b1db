import { $getRoot, $getSelection, $isRangeSelection, $setSelection, type LexicalEditor } from 'lexical'
import type { MentionEntry } from '../../../shared/frames/index.ts'
import { MARKUP_ACTIONS, type MarkupActionId, type MarkupSelection } from '../../domains/markup/index.ts'
import { $applyMarkdown, $collectMentions, getMarkdown } from './model/document.ts'
import { type MentionIsland, seedIslands } from './model/islands.ts'
import { $escapeNodeSelection, $selectionOffsets } from './model/selection.ts'

/**
 * Takes a text from the host. What it adds at one end leaves the caret and the pills to whoever is typing. Without the
 * focus there is no caret, since placing one would take the focus.
 */
export function $load(text: string, seed: readonly MentionEntry[] | undefined, hasFocus: boolean): void {
  const typed = $getRoot().getTextContent()
  const shift = text.startsWith(typed) ? 0 : text.length - typed.length
  const isAdded = typed !== '' && text.startsWith(typed, shift)
  const caret = isAdded ? $selectionOffsets() : null
  const islands = seedIslands(text, isAdded ? [...$collectMentions(), ...(seed ?? [])] : seed)
  if (islands?.length) $getRoot().clear()
  $applyMarkdown(text, caret ? [caret.start + shift, caret.end + shift] : undefined, islands)
  if (!hasFocus) $setSelection(null)
}

export function $insertText(text: string): void {
  $escapeNodeSelection(true)
  const selection = $getSelection()
  const range = $isRangeSelection(selection) ? selection : $getRoot().selectEnd()
  range.insertText(text)
}

/** It keeps the focus, or what is typed there would go to the person whose conversation lies behind it. */
const dialogInFront = () => document.querySelector<HTMLElement>('[aria-modal="true"]')

export type Field = ReturnType<typeof createField>

/** The editor as a field of plain text, for code that runs outside its updates. */
export function createField(editor: LexicalEditor) {
  const read = <Value>($read: () => Value): Value => editor.getEditorState().read($read)

  /** At once, so that a key that is on its way lands here. */
  function focus() {
    if (dialogInFront()) return
    const root = editor.getRootElement()
    // The editor places its caret later, which takes the focus from a dialog that has opened meanwhile.
    editor.focus(() => root === document.activeElement && dialogInFront()?.focus())
    root?.focus({ preventScroll: true })
  }

  function edit($change: () => void) {
    editor.update($change)
    focus()
  }

  return {
    read,
    focus,
    /** Without a selection, the caret counts as being at the end. */
    selection(): MarkupSelection {
      const text = getMarkdown(editor)
      return read($selectionOffsets) ?? { text, start: text.length, end: text.length }
    },
    load(text: string, seed?: readonly MentionEntry[]) {
      editor.update(() => $load(text, seed, editor.getRootElement() === document.activeElement))
    },
    replace(text: string, caret = text.length, newIslands?: readonly MentionIsland[]) {
      edit(() => $applyMarkdown(text, [caret, caret], newIslands))
    },
    /** Settles when the host has heard of it. */
    clear: () => new Promise<void>((onUpdate) => editor.update(() => $applyMarkdown(''), { onUpdate })),
    insert: (text: string) => edit(() => $insertText(text)),
    format(id: MarkupActionId) {
      focus() // first, since it places a caret where there is none
      editor.update(() => {
        const selection = $selectionOffsets()
        if (!selection) return
        const { text, start, end } = MARKUP_ACTIONS[id](selection)
        $applyMarkdown(text, [start, end])
      })
    },
  }
}
