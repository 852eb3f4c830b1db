/*
 * Carries out editing commands in a page over the DevTools protocol, and turns a right click into
 * the parameters of Electron's context menu. Copying and cutting also put the selection into the
 * shared `copied` record. A headless paste inserts the text from there, and the menu reads it to
 * decide whether to offer pasting.
 */
import type { RightClick } from '../bridge/messages.ts'
import type { DevTools } from '../chromium/pipe.ts'
import { options } from '../options.ts'
import { serve } from '../serve.ts'
import { copied } from '../system/shell.ts'

type WithPage = (act: (devTools: DevTools) => Promise<unknown>) => void

const command = (devTools: DevTools, name: string) =>
  devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [name] })

/**
 * Reads the selection before sending the command, because a cut removes it. An empty selection
 * leaves `copied` as it was.
 */
async function copySelection(devTools: DevTools, name: 'copy' | 'cut') {
  const { result } = await devTools.send('Runtime.evaluate', { expression: 'String(getSelection())' })
  if (result.value) Object.assign(copied, { text: result.value, image: null })
  await command(devTools, name)
}

async function copyImage(devTools: DevTools, x: number, y: number) {
  const { result } = await devTools.send('Runtime.evaluate', {
    expression: `document.elementFromPoint(${x}, ${y})?.currentSrc`,
  })
  // `currentSrc` is undefined where the point holds no element or one that isn't an image;
  // `copied` then keeps what it had. Otherwise text and image replace each other, so that only the
  // latest copy counts.
  if (result.value) Object.assign(copied, { text: '', image: result.value })
}

const paste = (devTools: DevTools) =>
  options.headless ? devTools.send('Input.insertText', { text: copied.text }) : command(devTools, 'paste')

export const editingCommands = (withPage: WithPage): Partial<Electron.WebContents> => ({
  undo: () => withPage((page) => command(page, 'undo')),
  redo: () => withPage((page) => command(page, 'redo')),
  selectAll: () => withPage((page) => command(page, 'selectAll')),
  copy: () => withPage((page) => copySelection(page, 'copy')),
  cut: () => withPage((page) => copySelection(page, 'cut')),
  paste: () => withPage(paste),
  copyImageAt: (x, y) => withPage((page) => copyImage(page, x, y)),
  replaceMisspelling: (text) => withPage((page) => page.send('Input.insertText', { text })),
})

/** There is no spell checker here, so nothing is ever misspelled. */
export function contextMenuParams(rightClick: RightClick) {
  const { image, isPassword, canEditRichly, canUndo, canRedo, canSelectAll, ...click } = rightClick
  const { isEditable } = click
  const selected = click.selectionText !== ''
  // With text selected in an editable password field, `canCopy` is false, and so is `canCut`,
  // while `canDelete` stays true.
  const canCopy = selected && !isPassword
  return serve<Electron.ContextMenuParams>('ContextMenuParams', {
    ...click,
    mediaType: image ? 'image' : 'none',
    srcURL: image?.url ?? '',
    hasImageContents: image?.loaded ?? false,
    misspelledWord: '',
    dictionarySuggestions: [],
    editFlags: {
      canCopy,
      canCut: isEditable && canCopy,
      canDelete: isEditable && selected,
      canPaste: isEditable && (copied.text !== '' || !options.headless),
      canUndo,
      canRedo,
      canSelectAll,
      canEditRichly,
    },
  })
}
