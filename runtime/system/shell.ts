import { existsSync, readFileSync } from 'node:fs'
import { serve } from '../serve.ts'
import { concealedWindows } from '../windows/concealed.ts'
import { announce } from './announce.ts'

/** The addresses and paths handed to other programs, in order. */
export const opened: string[] = []
/** `image` is the address of a copied picture. */
export const copied = { text: '', image: null as string | null }
export const shortcuts = new Map<string, () => void>()

function open(what: string) {
  opened.push(what)
  announce(`Open: ${what}`)
}

export const shell = serve<Electron.Shell>('shell', {
  openExternal: async (url) => open(url),
  showItemInFolder: open,
  async openPath(path) {
    if (!existsSync(path)) return 'Failed to open path'
    open(path)
    return ''
  },
  // Here a shortcut is a text file that holds its target's path.
  readShortcutLink: (path) => ({ target: readFileSync(path, 'utf8').trim() }),
})

let concealedText: string | undefined

/** Whether the clipboard holds what was copied while a concealed window was open. */
export const copiedIsConcealed = () => copied.text === concealedText

function copy(text: string) {
  concealedText = text && concealedWindows.size > 0 ? text : undefined
  Object.assign(copied, { text, image: null })
}

export const clipboard = serve<Electron.Clipboard>('clipboard', {
  readText: async () => copied.text,
  writeText: async (text) => copy(text),
  clear: () => copy(''),
})

export const globalShortcut = serve<Electron.GlobalShortcut>('globalShortcut', {
  register(accelerator, onPress) {
    if (shortcuts.has(accelerator)) return false
    shortcuts.set(accelerator, onPress)
    return true
  },
  isRegistered: (accelerator) => shortcuts.has(accelerator),
  unregister: (accelerator) => void shortcuts.delete(accelerator),
  unregisterAll: () => shortcuts.clear(),
})
