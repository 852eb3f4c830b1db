// The composer's own keys. An open list of suggestions gets a key first, and the editor's defaults get it last.
import { $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { inFencedBlock, type MarkupActionId, type MarkupSelection } from '../../domains/markup/index.ts'
import { hasCommandModifier } from '../../ground/ui/controls/index.ts'
import { letterOf } from '../../ground/ui/overlay/index.ts'
import { $insertText } from './field.ts'
import { $applyMarkdown } from './model/document.ts'
import { $escapeNodeSelection, $isLineRightToLeft, $removeNodeSelection, $selectionOffsets } from './model/selection.ts'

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

const isFieldRightToLeft = ({ target }: KeyboardEvent) =>
  target instanceof Element && getComputedStyle(target.firstElementChild ?? target).direction === 'rtl'

function $moveByArrow(event: KeyboardEvent, isLeft: boolean): boolean {
  const isRightToLeft = $isLineRightToLeft()
  const forward = isLeft === isRightToLeft
  if ($escapeNodeSelection(forward)) return true
  // The editor's own keys go by the direction of the whole field. On another line they would never get past a pill.
  const selection = $getSelection()
  if (isRightToLeft === isFieldRightToLeft(event) || hasCommandModifier(event) || !$isRangeSelection(selection))
    return false
  selection.modify(event.shiftKey ? 'extend' : 'move', !forward, 'character')
  return true
}

type KeyHandler = (event: KeyboardEvent, actions: KeyActions) => boolean

const HANDLERS: Record<string, KeyHandler> = {
  Enter({ shiftKey, repeat }, actions) {
    $escapeNodeSelection(true)
    const selection = $getSelection()
    if (!shiftKey && !$fencedSelection()) {
      if (!repeat) actions.submit() // the press that picked a suggestion doesn't send it too
    } else if ($isRangeSelection(selection)) selection.insertLineBreak()
    return true
  },
  Tab({ shiftKey }) {
    const selection = $fencedSelection()
    if (!selection) return false
    if (shiftKey) $outdent(selection)
    else $insertText(INDENT)
    return true
  },
  ArrowLeft: (event) => $moveByArrow(event, true),
  ArrowRight: (event) => $moveByArrow(event, false),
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

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

export function shortcutOf(event: KeyPress): MarkupActionId | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined
  const shift = event.shiftKey ? 'shift+' : ''
  return SHORTCUTS[shift + event.key] ?? SHORTCUTS[shift + letterOf(event)]
}
