import { readdirSync } from 'node:fs'
import { dirname } from 'node:path'

const UNINSTALLER = /^Uninstall .+\.exe$/i

/** Only the installer leaves an uninstaller beside the program. An unlistable folder has the benefit of the doubt. */
export function isInstalledCopy(exe: string): { installed: boolean; certain: boolean } {
  try {
    return { installed: readdirSync(dirname(exe)).some((name) => UNINSTALLER.test(name)), certain: true }
  } catch {
    return { installed: true, certain: false }
  }
}
