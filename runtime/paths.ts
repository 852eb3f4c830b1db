/*
 * Answers where things lie for the program in the folder given as first argument, or the current
 * one. A path set by the program wins over the usual one. The usual ones build on each other
 * through getPath, so a new userData also moves logs and sessionData, unless those were set
 * themselves.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { NODE, options } from './options.ts'

interface Manifest {
  name: string
  productName?: string
  version: string
  main: string
}

export const appPath = resolve(process.argv[2] ?? '.')
export const manifest: Manifest = JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8'))

/**
 * The 3 covers the two dashes and the equals sign: --user-data-dir=/tmp/a gives /tmp/a.
 */
export const switchValue = (name: string) =>
  process.argv.find((argument) => argument.startsWith(`--${name}=`))?.slice(name.length + 3)

const chosen = new Map<string, string>()

/**
 * Functions, so that each path is worked out when asked for, after any setPath.
 */
const USUAL: Record<string, () => string> = {
  home: homedir,
  temp: tmpdir,
  exe: () => options.exe ?? NODE,
  appData: () => process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config'),
  userData: () => switchValue('user-data-dir') ?? join(getPath('appData'), manifest.productName ?? manifest.name),
  sessionData: () => getPath('userData'),
  userCache: () => join(homedir(), '.cache', manifest.productName ?? manifest.name),
  logs: () => join(getPath('userData'), 'logs'),
  desktop: () => join(homedir(), 'Desktop'),
  documents: () => join(homedir(), 'Documents'),
  downloads: () => join(homedir(), 'Downloads'),
  pictures: () => join(homedir(), 'Pictures'),
}

export function getPath(name: string): string {
  const path = chosen.get(name) ?? USUAL[name]?.()
  if (!path) throw new Error(`Failed to get '${name}' path`)
  return path
}

export const setPath = (name: string, path: string) => void chosen.set(name, path)

/** Where the runtime keeps what the platform would keep elsewhere. */
export function ownPath(name: string): string {
  const folder = join(getPath('userData'), 'stand-in')
  // Does nothing when the folder exists; a new one is open to its owner alone.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return join(folder, name)
}
