import { options } from '../options.ts'
import { serve } from '../serve.ts'
import { announce } from './announce.ts'

interface Dialog {
  kind: 'message' | 'error' | 'open' | 'save'
  title?: string
  message?: string
  detail?: string
  buttons?: string[]
  defaultPath?: string
}

/** A button's label or the chosen paths; `null` cancels. */
export type DialogAnswer = string | string[] | null

/** Those that wait for an answer, oldest first. */
export const openDialogs = new Map<Dialog, (answer: DialogAnswer) => void>()

/** Only a test can answer: without one, every dialog is cancelled. */
async function ask(kind: Dialog['kind'], { title, message, detail, buttons, defaultPath }: Omit<Dialog, 'kind'>) {
  announce(`Dialog, cancelled: ${[title, message, detail].filter(Boolean).join(' · ') || kind}`)
  if (!options.played) return []
  const dialog = { kind, title, message, detail, buttons, defaultPath }
  return [(await new Promise<DialogAnswer>((answer) => openDialogs.set(dialog, answer))) ?? []].flat()
}

/** Each of them may be given a window first. */
type Arguments<Options> = [Options] | [Electron.BaseWindow, Options]
const optionsOf = <Options>(args: Arguments<Options>) => (args.length === 2 ? args[1] : args[0])

export const dialog = serve<Electron.Dialog>('dialog', {
  async showMessageBox(...args: Arguments<Electron.MessageBoxOptions>) {
    const { buttons = ['OK'], cancelId = 0, ...texts } = optionsOf(args)
    const [label] = await ask('message', { ...texts, buttons })
    return { response: label ? buttons.indexOf(label) : cancelId, checkboxChecked: false }
  },
  async showOpenDialog(...args: Arguments<Electron.OpenDialogOptions>) {
    const filePaths = await ask('open', optionsOf(args))
    return { canceled: filePaths.length === 0, filePaths }
  },
  async showSaveDialog(...args: Arguments<Electron.SaveDialogOptions>) {
    const [filePath = ''] = await ask('save', optionsOf(args))
    return { canceled: filePath === '', filePath }
  },
  showErrorBox: (title, message) => void ask('error', { title, message }),
})
