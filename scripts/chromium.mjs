import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { Failure, run } from './commands.mjs'

const WITH_WINDOWS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
/** Starts faster and takes less memory, but can't show a window. */
const HEADLESS_SHELL = 'chromium-headless-shell'

/** Debian's commands are wrappers that add switches of their own, so the real binaries come first. */
const FOLDERS = ['/usr/lib/chromium', ...(process.env.PATH ?? '').split(delimiter)]

const isRoot = process.getuid?.() === 0

const find = (names) => names.flatMap((name) => FOLDERS.map((folder) => join(folder, name))).find(existsSync)

/** @returns {string | undefined} */
export function findChromium({ headless }) {
  const { CHROMIUM } = process.env
  if (CHROMIUM) return existsSync(CHROMIUM) ? CHROMIUM : find([CHROMIUM])
  return find(headless ? [HEADLESS_SHELL, ...WITH_WINDOWS] : WITH_WINDOWS)
}

/** For Playwright. Chromium's sandbox doesn't run as root. */
export const launchOptions = () => ({ executablePath: findChromium({ headless: true }), chromiumSandbox: !isRoot })

async function installWithApt() {
  console.log('Installing Chromium…')
  const options = { env: { DEBIAN_FRONTEND: 'noninteractive' }, quiet: true }
  const packages = ['chromium', HEADLESS_SHELL, 'fonts-liberation', 'fonts-noto-color-emoji']
  await run(['apt-get', 'update'], options)
  const { ok, output } = await run(['apt-get', 'install', '-y', '--no-install-recommends', ...packages], options)
  if (!ok) console.error(output)
}

export async function ensureChromium({ headless }) {
  if (findChromium({ headless })) return
  if (process.env.CHROMIUM) throw new Failure(`CHROMIUM names ${process.env.CHROMIUM}, which isn't there.`)
  if (isRoot && find(['apt-get'])) await installWithApt()
  if (findChromium({ headless })) return
  throw new Failure(
    'Chromium is missing: install it (on Debian: sudo apt-get install chromium), or set CHROMIUM to its path.',
  )
}
