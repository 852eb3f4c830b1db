export const FAKE_TAG_NAME_PROBLEM =
  'A name can’t have a “#”-like sign followed by a number — it would look like a #tag.'

// Includes the Hangul fillers and the blank braille pattern, which count as letters or signs but are invisible.
const BLANKS = /[\s\p{Cc}\p{Cf}\u115F\u1160\u3164\uFFA0\u2800]+/gu

const INVISIBLE_MARKS = [
  [0x0300, 0x036f],
  [0x0483, 0x0489],
  [0x0591, 0x05c7],
  [0x0610, 0x061a],
  [0x064b, 0x065f],
  [0x17b4, 0x17b5],
  [0x180b, 0x180f],
  [0x1ab0, 0x1aff],
  [0x1dc0, 0x1dff],
  [0x200c, 0x200d],
  [0x2065, 0x2065],
  [0x20d0, 0x20ff],
  [0xfe00, 0xfe0f],
  [0xfe20, 0xfe2f],
  [0xfff0, 0xfff8],
  [0x16fe4, 0x16fe4],
  [0x1bc9d, 0x1bc9e],
  [0xe0000, 0xe0fff],
] as const

// The plain "#" is not among them: the service refuses it with a text of its own.
const HASH_LIKE = /[\uFF03\uFE5F\u266F\u2317\u22D5\u256A-\u256C\u29E3-\u29E5\u2A68\u2A69\u2AF2\u2AF3]/u
const DIGIT_LIKE =
  /[0-9\u00B2\u00B3\u00B9\u2070-\u2079\u2080-\u2089\uFF10-\uFF19\u{1D7CE}-\u{1D7FF}\u{1FBF0}-\u{1FBF9}]/u
const FAKE_TAG = new RegExp(`${HASH_LIKE.source}\\s*\\S{0,3}?${DIGIT_LIKE.source}`, 'u')

const JOINER = /^[\u200C\u200D]$/

/** One line, with single spaces and no invisible characters but those that join an emoji or part a Persian word. */
export function cleanDisplayName(name: string): string {
  const isWithin = (at: number) => at > 0 && at < name.length - 1
  return name.replace(BLANKS, (run, at: number) => (JOINER.test(run) && isWithin(at) ? run : ' ')).trim()
}

/** Whether the service stores two typed names alike. */
export const isSameName = (one: string, other: string): boolean => cleanDisplayName(one) === cleanDisplayName(other)

function isVisible(character: string): boolean {
  const code = character.codePointAt(0) ?? 0
  return !INVISIBLE_MARKS.some(([first, last]) => code >= first && code <= last)
}

/** Whether a name imitates the "#1234" that follows every name. The name that an account already has never does. */
export function fakesTagAsNewName(draft: string, current?: string): boolean {
  const name = cleanDisplayName(draft)
  if (current !== undefined && isSameName(draft, current)) return false
  return FAKE_TAG.test([...name].filter(isVisible).join(''))
}
