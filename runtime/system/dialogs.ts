import { options } from '../options.ts'
import { serve } from '../serve.ts'
import { announce } from './announce.ts'
import { type Box, showMessageWindow } from './message-window.ts'
import { askWhereToSave } from './save-window.ts'

interface Dialog extends Box {
  kind: 'message' | 'error' | 'open' | 'save'
  defaultPath?: string
}

/** A button's label or the chosen paths; `null` cancels. */
export type DialogAnswer = string | string[] | null

type Settle = (answer: DialogAnswer, checkboxChecked?: boolean) => void

/** Those that wait for an answer, oldest first. */
export const openDialogs = new Map<Dialog, Settle>()

/** A test can answer every dialog, and a person at a display a message box; any other is cancelled. */
function ask(kind: Dialog['kind'], wanted: Omit<Dialog, 'kind'>, signal?: AbortSignal) {
  const { title, message, detail, buttons, defaultId, checkbox, defaultPath } = wanted
  const dialog = { kind, title, message, detail, buttons, defaultId, checkbox, defaultPath }
  const onDisplay = kind === 'message' && !options.headless
  return new Promise<{ chosen: string[]; checked: boolean }>((resolve) => {
    let takeDown: (() => void) | undefined
    const settle: Settle = (answer, checked = checkbox?.checked ?? false) => {
      if (!openDialogs.delete(dialog)) return
      takeDown?.()
      resolve({ chosen: [answer ?? []].flat(), checked })
    }
    openDialogs.set(dialog, settle)
    signal?.addEventListener('abort', () => settle(null))
    if (onDisplay) takeDown = showMessageWindow(dialog, ({ button, checked }) => settle(button ?? null, checked))
    if (onDisplay || options.played) return
    announce(`Dialog, cancelled: ${[title, message, detail].filter(Boolean).join(' · ') || kind}`)
    settle(null)
  })
}

/** Each of them may be given a window first. */
type Arguments<Options> = [Options] | [Electron.BaseWindow, Options]
const optionsOf = <Options>(args: Arguments<Options>) => (args.length === 2 ? args[1] : args[0])

export const dialog = serve<Electron.Dialog>('dialog', {
  async showMessageBox(...args: Arguments<Electron.MessageBoxOptions>) {
    const { buttons = ['OK'], cancelId = 0, checkboxLabel, checkboxChecked = false, signal, ...texts } = optionsOf(args)
    const checkbox = checkboxLabel ? { label: checkboxLabel, checked: checkboxChecked } : undefined
    const { chosen, checked } = await ask('message', { ...texts, buttons, checkbox }, signal)
    return { response: chosen[0] ? buttons.indexOf(chosen[0]) : cancelId, checkboxChecked: checked }
  },
  async showOpenDialog(...args: Arguments<Electron.OpenDialogOptions>) {
    const { chosen: filePaths } = await ask('open', optionsOf(args))
    return { canceled: filePaths.length === 0, filePaths }
  },
  async showSaveDialog(...args: Arguments<Electron.SaveDialogOptions>) {
    const wanted = optionsOf(args)
    const byPerson = !options.headless && !options.played
    const [filePath = ''] = byPerson ? [await askWhereToSave(wanted.defaultPath)] : (await ask('save', wanted)).chosen
    return { canceled: filePath === '', filePath }
  },
  showErrorBox: (title, message) => void ask('error', { title, message }),
})
