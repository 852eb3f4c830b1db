import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { Failure } from './commands.mjs'
import { findCommand, installWithApt, isRoot, PATH_FOLDERS } from './system-packages.mjs'

const { env, platform } = process

/** Starts faster and takes less memory, but can't show a window. */
const HEADLESS_SHELL = 'chromium-headless-shell'

/** The first name that is there, in these folders or on the PATH, is taken. */
const BROWSERS = {
  linux: {
    // Debian's commands are wrappers that add switches of their own, so the real binaries come first.
    folders: ['/usr/lib/chromium'],
    names: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
  },
  darwin: {
    folders: ['/Applications', join(homedir(), 'Applications')],
    names: ['Chromium', 'Google Chrome', 'Microsoft Edge'].map((name) => `${name}.app/Contents/MacOS/${name}`),
  },
  win32: {
    folders: [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter(Boolean),
    names: [
      'Chromium/Application/chrome.exe',
      'Google/Chrome/Application/chrome.exe',
      'Microsoft/Edge/Application/msedge.exe',
    ],
  },
}

/** @returns {string | undefined} */
export function findChromium({ headless }) {
  const { folders, names } = BROWSERS[platform] ?? BROWSERS.linux
  const find = (wanted) => findCommand(wanted, [...folders, ...PATH_FOLDERS])
  const { CHROMIUM } = env
  if (CHROMIUM) return existsSync(CHROMIUM) ? CHROMIUM : find([CHROMIUM])
  return find(headless ? [HEADLESS_SHELL, ...names] : names)
}

/** For Playwright. Chromium's sandbox doesn't run as root. */
export const launchOptions = () => ({ executablePath: findChromium({ headless: true }), chromiumSandbox: !isRoot })

export async function ensureChromium({ headless }) {
  if (findChromium({ headless })) return
  if (env.CHROMIUM) throw new Failure(`CHROMIUM names ${env.CHROMIUM}, which isn't there.`)
  await installWithApt('Chromium', ['chromium', HEADLESS_SHELL, 'fonts-liberation', 'fonts-noto-color-emoji'])
  if (findChromium({ headless })) return
  throw new Failure(
    'Chromium is missing: install it (on Debian: sudo apt-get install chromium), Chrome or Edge, or set CHROMIUM to its path.',
  )
}
