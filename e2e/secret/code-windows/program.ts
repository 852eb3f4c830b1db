// A main process of nothing but the vault's windows and questions. A test calls them through its page's console.
import { app, BrowserWindow } from 'electron'
import { inputHeld } from '../../../main/secret/input-hold.ts'
import * as questions from '../../../main/secret/questions/index.ts'
import * as windows from '../../../main/secret/windows/index.ts'
import { loadPage, registerPageScheme, servePages } from '../../../main/shell/pages.ts'

const callsOver = (window: BrowserWindow) => ({
  inputHeld,
  confirm: questions.confirm,
  cancelQuestions: questions.cancelQuestions,
  answeredSecretQr: windows.answeredSecretQr,
  expireSecretQr: windows.expireSecretQr,
  showQr: (qr: string, numbers: string[], options?: windows.SecretQrOptions) =>
    windows.showSecretQr(qr, numbers, window.webContents, options),
  askCode: (error?: string, value?: string) => windows.askSecretRestoreCode(window, error, value),
})

export type Calls = ReturnType<typeof callsOver>

registerPageScheme()
void app.whenReady().then(() => {
  servePages()
  const window = new BrowserWindow({ width: 1180, height: 800 })
  const calls = callsOver(window)
  window.webContents.on('console-message', async ({ message }) => {
    const [id, name, args]: [string, keyof Calls, unknown[]] = JSON.parse(message)
    const result = await Reflect.apply(calls[name], undefined, args)
    await window.webContents.executeJavaScript(`window['${id}'](${JSON.stringify(result)})`)
  })
  loadPage(window, 'popout')
})
