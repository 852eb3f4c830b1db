const DIGITS = /^\d+$/

function partsOf(version: string) {
  const [release = '', ...label] = version.split('-')
  return {
    numbers: release.split('.').map((part) => (DIGITS.test(part) ? Number(part) : 0)),
    words: label.length > 0 ? label.join('-').split('.') : [],
  }
}

/** Numeric parts compare by value and sort before text parts. A label that is the start of another is the earlier. */
function cmpWord(a: string | undefined, b: string | undefined): number {
  if (a === undefined || b === undefined) return a === undefined ? -1 : 1
  const [aIsNumber, bIsNumber] = [DIGITS.test(a), DIGITS.test(b)]
  if (aIsNumber && bIsNumber) return Number(a) - Number(b)
  if (aIsNumber !== bIsNumber) return aIsNumber ? -1 : 1
  return Number(a > b) - Number(a < b)
}

function cmpLists<Item>(a: Item[], b: Item[], cmp: (a: Item | undefined, b: Item | undefined) => number): number {
  const gaps = Array.from({ length: Math.max(a.length, b.length) }, (_, place) => cmp(a[place], b[place]))
  return gaps.find((gap) => gap !== 0) ?? 0
}

/**
 * Positive when `a` is the later version. A part that is missing or no number counts as 0, and a version with a label
 * (1.4.0-beta.2) comes before its release.
 */
export function cmpVersion(a: string, b: string): number {
  const [ours, theirs] = [partsOf(a), partsOf(b)]
  return (
    cmpLists(ours.numbers, theirs.numbers, (x = 0, y = 0) => x - y) ||
    Number(ours.words.length === 0) - Number(theirs.words.length === 0) ||
    cmpLists(ours.words, theirs.words, cmpWord)
  )
}
