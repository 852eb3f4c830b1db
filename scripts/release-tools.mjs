/*
 * Gives the release commands the version from `package.json` and the TypeScript module of
 * `packaging/`, run through Vite.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildDefines } from './build-settings.mjs'
import { ROOT } from './commands.mjs'
import { ensurePackages } from './packages.mjs'

export const VERSION = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')).version

/** `packaging/` shares the client's own checks, which are TypeScript. */
export async function loadPackaging() {
  await ensurePackages()
  // Imported here because Vite may only just have been installed by the step before.
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(join(ROOT, 'packaging/index.ts'), { root: ROOT, define: buildDefines() })
  return module
}
