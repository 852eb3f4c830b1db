// The window is on the screen before its page, so it opens in the colour that the page last announced.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { app, type BrowserWindow, nativeTheme } from 'electron'
import { errorText } from '../../shared/errors.ts'
import { log } from '../log.ts'
import { writeStateFile } from '../state-file.ts'

const GROUND = { dark: '#0b0d12', light: '#dbe0e9' }
const COLOUR = /^#[0-9a-f]{6}$/i

const colourFile = () => join(app.getPath('userData'), 'window-colour')

function storedColour(): string | undefined {
  try {
    return readFileSync(colourFile(), 'utf8').match(COLOUR)?.[0]
  } catch {
    return undefined
  }
}

/** Until the person picks a theme, the page follows the system's. */
export const openingColour = (): string => storedColour() ?? GROUND[nativeTheme.shouldUseDarkColors ? 'dark' : 'light']

/** The page announces its colour in its `theme-color` meta element. */
export function followPageColour(window: BrowserWindow): void {
  let saving = Promise.resolve()
  window.webContents.on('did-change-theme-color', (_event, colour) => {
    if (!colour || !COLOUR.test(colour)) return
    window.setBackgroundColor(colour)
    saving = saving
      .then(() => (colour === storedColour() ? undefined : writeStateFile(colourFile(), colour)))
      .catch((error) => log('warn', `the window's colour was not saved: ${errorText(error)}`))
  })
}
