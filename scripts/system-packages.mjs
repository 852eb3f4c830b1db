/*
 * Looks commands up on the PATH and, for root where apt-get exists, installs packages with it; a
 * failed install is printed, not thrown.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run } from './commands.mjs'

export const isRoot = process.getuid?.() === 0

export const PATH_FOLDERS = (process.env.PATH ?? '').split(delimiter)

/**
 * Names are tried in order, each through all folders, so an earlier name wins even if its folder
 * stands later.
 */
export const findCommand = (names, folders = PATH_FOLDERS) =>
  names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync)

/** Does nothing where that isn't possible; the caller looks afterwards whether it has what it needs. */
export async function installWithApt(what, packages) {
  if (!isRoot || !findCommand(['apt-get'])) return
  console.log(`Installing ${what}…`)
  const options = { env: { DEBIAN_FRONTEND: 'noninteractive' }, quiet: true }
  await run(['apt-get', 'update'], options)
  const { ok, output } = await run(['apt-get', 'install', '-y', '--no-install-recommends', ...packages], options)
  if (!ok) console.error(output)
}
