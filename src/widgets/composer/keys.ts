// The composer's own keys. An open list of suggestions gets a key first, and the editor's defaults get it last.
import { $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { inFencedBlock, type MarkupActionId, type MarkupSelection } from '../../domains/markup/index.ts'
import { hasCommandModifier } from '../../ground/ui/controls/index.ts'
import { $insertText } from './field.ts'
import { $applyMarkdown } from './model/document.ts'
import { $escapeNodeSelection, $removeNodeSelection, $selectionOffsets } from './model/selection.ts'

const INDENT = '  '

interface KeyActions {
  submit(): void
  /** Both return whether they did something. */
  editLast(): boolean
  cancel(): boolean
}

function $fencedSelection(): MarkupSelection | null {
  const selection = $selectionOffsets()
  return selection && inFencedBlock(selection.text, selection.start) ? selection : null
}

function $outdent({ text, start }: MarkupSelection) {
  const lineStart = text.slice(0, start).lastIndexOf('\n') + 1
  const outdented = text.slice(0, lineStart) + text.slice(lineStart).replace(/^ {1,2}/, '')
  const caret = Math.max(lineStart, start - (text.length - outdented.length))
  $applyMarkdown(outdented, [caret, caret])
}

const isRightToLeft = ({ target }: KeyboardEvent) =>
  target instanceof Element && getComputedStyle(target.firstElementChild ?? target).direction === 'rtl'

type KeyHandler = (event: KeyboardEvent, actions: KeyActions) => boolean

const HANDLERS: Record<string, KeyHandler> = {
  Enter({ shiftKey }, actions) {
    $escapeNodeSelection(true)
    const selection = $getSelection()
    if (!shiftKey && !$fencedSelection()) actions.submit()
    else if ($isRangeSelection(selection)) selection.insertLineBreak()
    return true
  },
  Tab({ shiftKey }) {
    const selection = $fencedSelection()
    if (!selection) return false
    if (shiftKey) $outdent(selection)
    else $insertText(INDENT)
    return true
  },
  ArrowLeft: (event) => $escapeNodeSelection(isRightToLeft(event)),
  ArrowRight: (event) => $escapeNodeSelection(!isRightToLeft(event)),
  ArrowUp: (event, actions) =>
    !event.shiftKey && !hasCommandModifier(event) && $getRoot().getTextContent() === '' && actions.editLast(),
  Backspace: $removeNodeSelection,
  Delete: $removeNodeSelection,
  Escape: (_, actions) => actions.cancel(),
}

/** Returns whether the composer took the key. */
export function $takeKey(event: KeyboardEvent, actions: KeyActions): boolean {
  if (HANDLERS[event.key]?.(event, actions)) return true
  // While a pill or an emoji is selected there is no caret, and what is typed would be lost.
  $escapeNodeSelection(true)
  return false
}

const SHORTCUTS: Record<string, MarkupActionId> = {
  b: 'bold',
  i: 'italic',
  u: 'underline',
  'shift+x': 'strike',
  'shift+.': 'quote',
  'shift+>': 'quote',
}

export const shortcutOf = (event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey'>) =>
  event.ctrlKey || event.metaKey ? SHORTCUTS[(event.shiftKey ? 'shift+' : '') + event.key.toLowerCase()] : undefined
