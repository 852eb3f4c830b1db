// Starting with the system, hidden in the tray.
import { join } from 'node:path'
import { app, shell } from 'electron'
import { errorText } from '../shared/errors.ts'
import { log } from './log.ts'
import { giveUpLoginItem, LOGIN_ITEM_ARGS } from './shell/login-item-rules.ts'
import { copyKind } from './update/index.ts'

const START_MENU = join('Microsoft', 'Windows', 'Start Menu', 'Programs')

export const canControlLoginItem = (): boolean => copyKind() !== 'stray'

export const opensAtLogin = (): boolean => app.getLoginItemSettings({ args: LOGIN_ITEM_ARGS }).openAtLogin

export function setOpenAtLogin(openAtLogin: boolean): void {
  // It would start the bare runtime, without the program.
  if (copyKind() === 'development') return
  if (openAtLogin && !canControlLoginItem()) {
    log('warn', 'refused to register the login item: this is not the installed copy')
    return
  }
  app.setLoginItemSettings({ openAtLogin, args: LOGIN_ITEM_ARGS })
}

/** Never fails: the program starts either way. */
export function repairLoginItem(): void {
  if (process.platform !== 'win32' || copyKind() !== 'stray') return
  try {
    giveUpLoginItem({
      exe: process.execPath,
      ownsLoginItem: opensAtLogin(),
      shortcutFolders: [join(app.getPath('appData'), START_MENU), app.getPath('desktop')],
      readShortcut: (path) => shell.readShortcutLink(path).target,
      pointLoginItemAt: (path) =>
        path ? app.setLoginItemSettings({ openAtLogin: true, path, args: LOGIN_ITEM_ARGS }) : setOpenAtLogin(false),
    })
  } catch (error) {
    log('warn', `login item repair failed: ${errorText(error)}`)
  }
}
