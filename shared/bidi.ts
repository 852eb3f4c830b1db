// Keeps right-to-left names and messages from reordering the sentence around them.

const ISOLATE = '\u2068'
const END_ISOLATE = '\u2069'
const ISOLATE_MARK = /([\u2066-\u2069])/
const ISOLATE_START = /^[\u2066-\u2068]$/
/** The blocks of the right-to-left scripts, and the characters that set a direction. */
const AFFECTS_ORDER =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]|\p{Bidi_Control}/u

/** Drops end marks without a start and adds the missing ones, so that no text can leave its isolate. */
function balanced(text: string): string {
  let depth = 0
  const kept = text.split(ISOLATE_MARK).filter((part) => {
    if (part === END_ISOLATE && depth === 0) return false
    if (part === END_ISOLATE) depth--
    else if (ISOLATE_START.test(part)) depth++
    return true
  })
  return kept.join('') + END_ISOLATE.repeat(depth)
}

/**
 * `<bdi>` for strings: wraps someone's words in invisible marks before they go into a sentence. Plain left-to-right
 * text is returned unchanged. For display only: never send, store or compare the result.
 */
export const isolate = (words: string): string =>
  AFFECTS_ORDER.test(words) ? ISOLATE + balanced(words) + END_ISOLATE : words

/** Whether a line of its own reads from right to left, as browsers decide it: by its first letter. */
export const isRightToLeft = (line: string): boolean => AFFECTS_ORDER.test(/\p{L}/u.exec(line)?.[0] ?? '')

export const endsInIsolate = (sentence: string): boolean => sentence.endsWith(END_ISOLATE)

/** Splits a sentence before and after each outermost isolate, and removes the marks of those. */
export function splitAtIsolates(sentence: string): string[] {
  const pieces = ['']
  let depth = 0
  for (const part of balanced(sentence).split(ISOLATE_MARK)) {
    const isOutermostMark = part === END_ISOLATE ? --depth === 0 : ISOLATE_START.test(part) && depth++ === 0
    if (isOutermostMark) pieces.push('')
    else pieces[pieces.length - 1] += part
  }
  return pieces.filter(Boolean)
}
