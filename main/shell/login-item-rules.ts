import { existsSync, readdirSync } from 'node:fs'
import { basename, dirname, join, normalize } from 'node:path'
import { log } from '../log.ts'
import { isInstalledCopy } from '../update/installed-copy.ts'

/** The system recognises our entry by its whole command line, so every call must name exactly these. */
export const LOGIN_ITEM_ARGS = ['--hidden']

export const launchedHidden = (argv: readonly string[]): boolean =>
  LOGIN_ITEM_ARGS.every((argument) => argv.includes(argument))

interface StrayCopy {
  exe: string
  ownsLoginItem: boolean
  /** Where an installer puts shortcuts, in the order they are searched. */
  shortcutFolders: string[]
  readShortcut(path: string): string
  /** Null removes the entry. */
  pointLoginItemAt(exe: string | null): void
}

/** A failed read counts as an empty list. */
function orNone<Item>(read: () => Item[]): Item[] {
  try {
    return read()
  } catch {
    return []
  }
}

function shortcutFiles(folder: string, levelsBelow = 1): string[] {
  return orNone(() => readdirSync(folder, { withFileTypes: true })).flatMap((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return levelsBelow > 0 ? shortcutFiles(path, levelsBelow - 1) : []
    return /\.lnk$/i.test(entry.name) ? [path] : []
  })
}

const shortcutTargets = (shortcuts: string[], readShortcut: StrayCopy['readShortcut']) =>
  shortcuts.flatMap((shortcut) => orNone(() => [readShortcut(shortcut)]))

function targetIsInstalled(exe: string): boolean {
  const { installed, certain } = isInstalledCopy(exe)
  return installed && certain && existsSync(exe)
}

function pickInstallTarget(candidates: string[], exe: string): string | undefined {
  const own = normalize(exe).toLowerCase()
  const isAnotherCopy = (path: string) => path !== own && basename(path) === basename(own)
  return candidates.map(normalize).find((path) => isAnotherCopy(path.toLowerCase()) && targetIsInstalled(path))
}

/** A stray copy would start at every sign-in and never update: the installed one gets the entry, or nobody. */
export function giveUpLoginItem({ exe, ownsLoginItem, shortcutFolders, readShortcut, pointLoginItemAt }: StrayCopy) {
  if (!ownsLoginItem) return
  const shortcuts = shortcutFolders.flatMap((folder) => shortcutFiles(folder))
  const target = pickInstallTarget(shortcutTargets(shortcuts, readShortcut), exe)
  pointLoginItemAt(target ?? null)
  const outcome = target
    ? `— handed it to the install at ${dirname(target)}`
    : 'and no installed copy was found — removed it'
  log('warn', `login item pointed at this non-installed copy (${dirname(exe)}) ${outcome}`)
}
