import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { type LoginItem, options } from '../options.ts'
import { getPath, ownPath } from '../paths.ts'
import { serve } from '../serve.ts'

const file = () => ownPath('login-item.json')

export const loginItem = (): LoginItem | null =>
  existsSync(file()) ? JSON.parse(readFileSync(file(), 'utf8')) : (options.loginItem ?? null)

const itemOf = ({ path = getPath('exe'), args = [] }: Partial<LoginItem>): LoginItem => ({ path, args })

/** As on Windows, the entry is only recognised by its whole command line. */
export const getLoginItemSettings: Electron.App['getLoginItemSettings'] = (asked = {}) =>
  serve<Electron.LoginItemSettings>('LoginItemSettings', { openAtLogin: isDeepStrictEqual(loginItem(), itemOf(asked)) })

export const setLoginItemSettings: Electron.App['setLoginItemSettings'] = (settings) =>
  writeFileSync(file(), JSON.stringify(settings.openAtLogin ? itemOf(settings) : null))
