/*
 * Asks a question in a message box of the operating system and reads the answer from the label of
 * the pressed button, not from its place. Both exported functions share one box function, and the
 * text passed in decides whether a middle button or a checkbox appears. Cancel, closing the box
 * and an abort all come back as false.
 */
import { type BrowserWindow, dialog, type MessageBoxOptions } from 'electron'
import { type DialogText, SECRET_SHOW_NUMBERS } from './texts.ts'

/** Aborting it closes the dialog, as a no. */
type Withdrawn = AbortSignal | undefined

async function showBox(parent: BrowserWindow | undefined, text: DialogText, signal: Withdrawn) {
  const { message, detail, ok, numbers, checkbox } = text
  const buttons = numbers ? ['Cancel', SECRET_SHOW_NUMBERS, ok] : ['Cancel', ok]
  const options: MessageBoxOptions = {
    type: 'question',
    message,
    detail,
    buttons,
    defaultId: 0,
    cancelId: 0,
    noLink: true,
    signal,
    ...(checkbox && { checkboxLabel: checkbox.label, checkboxChecked: checkbox.checked }),
  }
  const answer = await (parent ? dialog.showMessageBox(parent, options) : dialog.showMessageBox(options))
  // The abort can arrive after a button was pressed, so it overrules the answer: an undefined
  // label matches no yes.
  return { chosen: signal?.aborted ? undefined : buttons[answer.response], ticked: answer.checkboxChecked }
}

export async function ask(parent: BrowserWindow | undefined, text: DialogText, signal?: Withdrawn): Promise<boolean> {
  const { chosen } = await showBox(parent, text, signal)
  // The second box replaces the first and has its own yes.
  return text.numbers && chosen === SECRET_SHOW_NUMBERS ? ask(parent, text.numbers, signal) : chosen === text.ok
}

export async function askChoice(parent: BrowserWindow | undefined, text: DialogText, signal?: Withdrawn) {
  const { chosen, ticked } = await showBox(parent, text, signal)
  // Without a checkbox there is nothing to keep, so a yes means true.
  return chosen === text.ok && { removeOthers: text.checkbox ? ticked : true }
}
