// A field may go while somebody writes in it, as when a channel is deleted. The rest of that sentence goes on in the same
// conversation or nowhere, until its writer pauses. Only between conversations.
import { conversationAt, isConversationShown } from './conversation-mark.ts'
import { listen } from './events.ts'
import { isTextField, typesText } from './keys.ts'
import { cutOffConversation } from './last-input.ts'

let tellWriter = (): void => {}

/** `tell` is called for each key that goes nowhere: the writer may not have looked up. */
export function onLostWords(tell: () => void): () => void {
  tellWriter = tell
  return () => {
    tellWriter = () => {}
  }
}

function holdKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || isTextField(event.target)) return
  if (event.key !== 'Enter' && !typesText(event)) return // a correction, or an accent
  const conversation = cutOffConversation()
  if (conversation === null || isConversationShown(conversation)) return // its composer takes the focus
  event.preventDefault()
  event.stopImmediatePropagation()
  tellWriter()
}

/** Another conversation's composer takes the focus as it appears. */
function refuseFocus({ target }: Event): void {
  const conversation = cutOffConversation()
  if (conversation === null || !isTextField(target)) return
  const other = conversationAt(target)
  if (other === null || other === conversation) return
  target.blur()
  getSelection()?.removeAllRanges() // or an input method writes on there
}

/** Call it after `followInput`, which has to hear of each key first. */
export function holdCutOffSentences(): void {
  listen(window, 'keydown', holdKey, true)
  listen(window, 'focusin', refuseFocus, true)
}
