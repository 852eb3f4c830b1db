import { join } from 'node:path'

// Nothing that a file system reads as a separator, refuses in a name, or drops from its end.
const PLAIN_NAME = /^[^\p{Cc}<>:"/\\|?*]{1,100}(?<![. ])$/u

/** The user-data folder of a profile, or null when the name is not one plain folder name. */
export function userDataDirOf(defaultDir: string, profile: string): string | null {
  if (profile === '') return defaultDir
  return PLAIN_NAME.test(profile) ? join(defaultDir, `profile-${profile}`) : null
}
