import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { canConnect, ROOT, run, tool } from './commands.mjs'
import { isRoot } from './system-packages.mjs'

const isLinux = process.platform === 'linux'

/** Its sandbox doesn't run as root. */
export const ELECTRON_SWITCHES = isRoot ? ['--no-sandbox'] : []

/** Looked for by hand: importing `electron` without its binary starts a download. */
function findElectron() {
  const folder = join(ROOT, 'node_modules/electron')
  if (!existsSync(join(folder, 'path.txt'))) return undefined
  const binary = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8'))
  return existsSync(binary) ? binary : undefined
}

/** The installer may wait long for a network that isn't there. On Linux, Chromium is at hand and nobody need wait. */
async function mayDownload() {
  const { hostname, port } = new URL(process.env.ELECTRON_MIRROR || 'https://github.com')
  return !isLinux || canConnect(Number(port) || 443, hostname)
}

/** The package comes without its binary, but with an installer. Returns what went wrong. */
async function installElectron() {
  if (!(await mayDownload())) return 'no network'
  console.log('Installing Electron…')
  const { ok, output } = await run(tool('electron', 'install-electron'), { quiet: true })
  return ok ? undefined : output.split('\n', 1)[0]
}

/** A Linux system may lack its libraries, or refuse it the sandbox. */
const starts = async (electron) =>
  !isLinux || (await run([electron, ...ELECTRON_SWITCHES, '--version'], { quiet: true })).ok

/**
 * Returns the binary, or says why there is none.
 * @returns {Promise<string | undefined>}
 */
export async function ensureElectron() {
  const failure = findElectron() ? undefined : await installElectron()
  const electron = findElectron()
  if (electron && (await starts(electron))) return electron
  const problem = electron ? "doesn't start on this system" : `couldn't be installed (${failure})`
  console.log(`Electron ${problem}, so the client runs in a browser's window.`)
}
