// What the service accepts as a name, an email address and a password.
import { cleanDisplayName, fakesTagAsNewName } from '../../shared/display-name.ts'
import { MAX_DISPLAY_NAME_LEN, MIN_DISPLAY_NAME_LEN, MIN_PASSWORD_LEN } from '../../shared/limits.ts'

const MAX_EMAIL_LEN = 254

/** Returns the name as it is stored, or undefined if it isn't allowed. */
export function displayNameOf(typed: string): string | undefined {
  const name = cleanDisplayName(typed)
  if (name.length < MIN_DISPLAY_NAME_LEN || name.length > MAX_DISPLAY_NAME_LEN) return undefined
  return name.includes('#') || fakesTagAsNewName(name) ? undefined : name
}

export const isEmail = (text: string): boolean =>
  text.length <= MAX_EMAIL_LEN && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

export const isPassword = (text: string): boolean => text.length >= MIN_PASSWORD_LEN
