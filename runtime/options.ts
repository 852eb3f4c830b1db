export type ColorScheme = 'dark' | 'light'

export interface LoginItem {
  path: string
  args: string[]
}

/** The machine that the program finds itself on. */
export interface Machine {
  /** `plain-text` is Linux without a keyring, which encrypts with a public password. `stalled` waits until changed. */
  secretStore?: 'working' | 'missing' | 'plain-text' | 'stalled'
  colorScheme?: ColorScheme
  /** Of the first window, in place of the size that the program asks for. */
  windowSize?: { width: number; height: number }
  /** Of the display, as the program is told; pages are drawn at 1. */
  scaleFactor?: number
  /** What `process.platform` says. */
  platform?: NodeJS.Platform
  /** In place of the version in the program's `package.json`. */
  version?: string
  /** Registered before the start. */
  loginItem?: LoginItem
  /** Where the main process's `net` arrives when it asks for a web origin. */
  routes?: Record<string, string>
  /** A test gets played native modules, unless it asks for the program's own. */
  nativeModules?: 'real'
  /** How long a page may stay silent before it counts as hanging. */
  hangAfterMs?: number
}

export interface RuntimeOptions extends Machine {
  chromium: string
  headless: boolean
  /** The main bundle, in place of the one that `package.json` names. */
  main?: string
  /** Makes the program a packaged one with this executable, and `resources/` beside it. */
  exe?: string
  /** A test plays the operating system over the process's message channel. */
  played?: boolean
}

if (!process.env.PALVORIN_RUNTIME) throw new Error('PALVORIN_RUNTIME is not set: start with `npm start`')

export const options: RuntimeOptions = JSON.parse(process.env.PALVORIN_RUNTIME)

export const playsNativeModules = options.played === true && options.nativeModules !== 'real'

/** The real executable: a packaged program sees another in `process.execPath`. */
export const NODE = process.execPath
