import { readdirSync } from 'node:fs'
import { dirname } from 'node:path'

const UNINSTALLER = /^Uninstall .+\.exe$/i

/** Only the installer leaves an uninstaller beside the program. */
const looksLikeInstalledCopy = (names: string[]) => names.some((name) => UNINSTALLER.test(name))

/** An unlistable folder has the benefit of the doubt. */
export function isInstalledCopy(exe: string): { installed: boolean; certain: boolean } {
  try {
    return { installed: looksLikeInstalledCopy(readdirSync(dirname(exe))), certain: true }
  } catch {
    return { installed: true, certain: false }
  }
}
