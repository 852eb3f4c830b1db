/*
 * Compares the versions npm recorded as installed with those in `package-lock.json`, and runs `npm
 * ci` when a required one differs or is absent.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Failure, ROOT, run } from './commands.mjs'

export function packagesIn(lockFile) {
  // Without the file nothing counts as installed, as in a fresh checkout.
  const file = join(ROOT, lockFile)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {}
}

/** npm keeps a lock file of what it really installed; optional packages are mostly for other systems. */
function areInstalled() {
  const installed = packagesIn('node_modules/.package-lock.json')
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  )
}

export async function ensurePackages() {
  if (areInstalled()) return
  console.log('Installing the packages…')
  // On Windows `npm` is a command script, which needs a shell to start.
  const { ok } = await run(['npm', 'ci', '--include=dev', '--loglevel=error'], { shell: process.platform === 'win32' })
  if (!ok) throw new Failure("The packages couldn't be installed.")
}
