// What the service accepts as a name, a handle, an address, a password, an emoji and a version.
import { cleanDisplayName, fakesTagAsNewName } from '../shared/display-name.ts'
import { MAX_DISPLAY_NAME_LEN, MIN_DISPLAY_NAME_LEN, MIN_PASSWORD_LEN } from '../shared/limits.ts'

const MAX_EMAIL_LEN = 254
const EMOJI = /^(?=.*\P{ASCII})[\p{Extended_Pictographic}\p{Emoji_Component}]{1,16}$/u

/** The name as it is kept; none when it can't be one. */
export function displayNameOf(typed: string): string | undefined {
  const name = cleanDisplayName(typed)
  if (name.length < MIN_DISPLAY_NAME_LEN || name.length > MAX_DISPLAY_NAME_LEN) return undefined
  return name.includes('#') || fakesTagAsNewName(name) ? undefined : name
}

export const isEmail = (text: string): boolean =>
  text.length <= MAX_EMAIL_LEN && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

export const isPassword = (text: string): boolean => text.length >= MIN_PASSWORD_LEN

export const isEmoji = (value: unknown): value is string => typeof value === 'string' && EMOJI.test(value)
