import { existsSync } from 'node:fs'
import { Failure } from './commands.mjs'
import { findCommand, installWithApt, isRoot, PATH_FOLDERS } from './system-packages.mjs'

const WITH_WINDOWS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
/** Starts faster and takes less memory, but can't show a window. */
const HEADLESS_SHELL = 'chromium-headless-shell'

/** Debian's commands are wrappers that add switches of their own, so the real binaries come first. */
const FOLDERS = ['/usr/lib/chromium', ...PATH_FOLDERS]

const find = (names) => findCommand(names, FOLDERS)

/** @returns {string | undefined} */
export function findChromium({ headless }) {
  const { CHROMIUM } = process.env
  if (CHROMIUM) return existsSync(CHROMIUM) ? CHROMIUM : find([CHROMIUM])
  return find(headless ? [HEADLESS_SHELL, ...WITH_WINDOWS] : WITH_WINDOWS)
}

/** For Playwright. Chromium's sandbox doesn't run as root. */
export const launchOptions = () => ({ executablePath: findChromium({ headless: true }), chromiumSandbox: !isRoot })

export async function ensureChromium({ headless }) {
  if (findChromium({ headless })) return
  if (process.env.CHROMIUM) throw new Failure(`CHROMIUM names ${process.env.CHROMIUM}, which isn't there.`)
  await installWithApt('Chromium', ['chromium', HEADLESS_SHELL, 'fonts-liberation', 'fonts-noto-color-emoji'])
  if (findChromium({ headless })) return
  throw new Failure(
    'Chromium is missing: install it (on Debian: sudo apt-get install chromium), or set CHROMIUM to its path.',
  )
}
