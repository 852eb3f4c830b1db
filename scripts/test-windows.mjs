// npm run test:windows: the native modules in Windows Node, under Wine, on a virtual screen and sound card.
import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { Failure, main, run, tool } from './commands.mjs'
import { aloneIn } from './folder-lock.mjs'
import { ensurePackages } from './packages.mjs'
import { findCommand, installWithApt } from './system-packages.mjs'
import { ensureWindowsBinaries, WINDOWS_FOLDER } from './windows-binaries.mjs'

const PACKAGES = ['wine', 'wine64', 'xvfb', 'xauth', 'xdotool', 'pulseaudio']
const COMMANDS = ['wine', 'wineserver', 'xvfb-run', 'xauth', 'xdotool', 'pulseaudio']

/** Outside the project: Wine's folder links to /, and a search for test files would follow that. */
const CACHE = process.env.PALVORIN_WINE_CACHE ?? join(homedir(), '.cache', 'palvorin-wine')
const PREFIX = join(CACHE, 'windows')
const env = { WINEPREFIX: PREFIX, WINEDEBUG: '-all', WINEDLLOVERRIDES: 'mscoree,mshtml=;winedbg.exe=d' }

const hasTools = () => COMMANDS.every((name) => findCommand([name]))

async function ensureTools() {
  if (!hasTools()) await installWithApt('Wine and Xvfb', PACKAGES)
  if (!hasTools()) throw new Failure(`Tools are missing (on Debian: sudo apt-get install ${PACKAGES.join(' ')}).`)
}

/** Wine's server belongs to one screen, and ends with it. This ends the processes of our own prefix only. */
async function onVirtualScreen(command) {
  const screen = ['xvfb-run', '--auto-servernum', '--server-args=-screen 0 1024x768x24 -noreset']
  const stopServer = 'wineserver --kill; wineserver --wait'
  return run([...screen, 'sh', '-c', `${stopServer}; "$@"; status=$?; ${stopServer}; exit $status`, 'sh', ...command], {
    env,
  })
}

/** The mark is written last, so a set-up that was interrupted is done again. */
async function ensurePrefix() {
  const mark = join(PREFIX, '.ready')
  if (existsSync(mark)) return
  console.log('Setting up Wine…')
  rmSync(PREFIX, { recursive: true, force: true })
  const { ok } = await onVirtualScreen(['sh', '-c', 'wine winecfg -v win10 && wineserver --wait'])
  if (!ok) throw new Failure("Wine couldn't be set up.")
  writeFileSync(mark, '')
}

async function buildGuest() {
  const command = [...tool('rolldown'), '--config', 'native/testing/rolldown.config.ts']
  const { ok, output } = await run(command, { env: { PALVORIN_OUT: join(WINDOWS_FOLDER, 'out') }, quiet: true })
  if (!ok) throw new Failure(`The modules couldn't be built:\n${output}`)
}

await main(async () => {
  if (process.platform !== 'linux' || process.arch !== 'x64') throw new Failure('These tests need Linux on x64.')
  await Promise.all([ensurePackages(), ensureTools(), ensureWindowsBinaries()])
  await aloneIn(CACHE, async () => {
    await Promise.all([ensurePrefix(), buildGuest()])
    const tests = [...tool('vitest'), 'run', '--config', 'native/testing/vitest.config.ts', ...process.argv.slice(2)]
    if (!(await onVirtualScreen(tests)).ok) process.exitCode = 1
  })
})
