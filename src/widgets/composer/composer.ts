import {
  BEFORE_INPUT_COMMAND,
  COMMAND_PRIORITY_HIGH,
  COMPOSITION_START_COMMAND,
  KEY_DOWN_COMMAND,
  type LexicalEditor,
  mergeRegister,
} from 'lexical'
import { systemClock } from '../../../shared/clock.ts'
import { isComposing, OPEN_POPOVER_TRIGGER } from '../../ground/ui/overlay/index.ts'
import { createField } from './field.ts'
import { $takeKey } from './keys.ts'
import { $collectMentions, getMarkdown, registerMarkdownHighlight } from './model/document.ts'
import { createMarks } from './model/marks.ts'
import { $escapeNodeSelection, $keepPlace } from './model/selection.ts'
import { createSuggestions } from './suggestions/suggestions.ts'
import { textBudget } from './text-budget.ts'
import { isPreparing, isSendable } from './tray/sendable.ts'
import type { MessageComposerProps } from './types.ts'
import { createTypingSignal } from './typing-signal.ts'

/** The composer without React: what happens after an edit, on a key and on a submit. */
export function createComposer(editor: LexicalEditor, props: () => MessageComposerProps) {
  const field = createField(editor)
  const marks = createMarks(editor)
  const suggestions = createSuggestions(field, props)
  const typing = createTypingSignal(systemClock, (isTyping) => props().onTypingChange?.(isTyping))
  /** The host knows this text: it came from there, or was reported. */
  let knownText = props().value

  function drawMarks() {
    const { over, fitsAt } = textBudget(getMarkdown(editor), props().maxLength)
    field.read(() => marks.$draw(over > 0 ? fitsAt : null))
  }

  function afterUpdate() {
    const text = getMarkdown(editor)
    drawMarks()
    if (text !== knownText) {
      knownText = text
      props().onChange(text)
    }
    typing.edited(text)
    suggestions.restart()
  }

  function setValue(value: string) {
    if (value === knownText) return
    knownText = value
    field.load(value, props().seedMentions)
  }

  function submit() {
    if (suggestions.takeSubmit()) return
    const { length, over } = textBudget(getMarkdown(editor), props().maxLength)
    const { media } = props()
    if (over > 0 || !(isSendable(length, media) || isPreparing(media))) return // the host says what isn't ready yet
    const mentions = field.read($collectMentions)
    props().onSubmit(mentions.length > 0 ? { mentions } : {})
    typing.stop()
  }

  function cancel(): boolean {
    const { onCancel } = props()
    const isPickerOpen = editor.getRootElement()?.closest('.composer')?.querySelector(OPEN_POPOVER_TRIGGER)
    if (!onCancel || isPickerOpen) return false
    onCancel()
    return true
  }

  const keyActions = { submit, cancel, editLast: () => props().onEditLast?.() ?? false }

  function $onKeyDown(event: KeyboardEvent): boolean {
    // Also keeps the key from the editor's defaults: Enter picks the input method's candidate, and nothing else.
    if (isComposing(event)) {
      $escapeNodeSelection(true) // the input method writes at the caret
      return true
    }
    const isTaken = suggestions.takeKey(event) || $takeKey(event, keyActions)
    if (isTaken) event.preventDefault()
    return isTaken
  }

  /** Returns the function that ends all of it. */
  const start = () =>
    mergeRegister(
      registerMarkdownHighlight(editor),
      editor.registerUpdateListener(afterUpdate),
      editor.registerCommand(KEY_DOWN_COMMAND, $onKeyDown, COMMAND_PRIORITY_HIGH),
      editor.registerCommand(BEFORE_INPUT_COMMAND, $keepPlace, COMMAND_PRIORITY_HIGH),
      editor.registerCommand(COMPOSITION_START_COMMAND, $keepPlace, COMMAND_PRIORITY_HIGH),
      marks.clear,
      typing.stop,
      () => props().onClose?.(field.read($collectMentions)),
    )

  return { field, suggestions, start, setValue, submit, drawMarks }
}
