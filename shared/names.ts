// Made at first use: loading the language data costs the start some 20 ms.
let graphemes: Intl.Segmenter | undefined

/** The first character as a reader sees it: a letter with its accents, a whole flag, a whole family of emoji. */
function firstCluster(text: string): string {
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return graphemes.segment(text).containing(0)?.segment ?? ''
}

export const avatarInitial = (name: string): string => firstCluster(name.trim()).toUpperCase() || '?'

const SYMBOL = /^[\u2000-\u2bff\u{1f000}-\u{10ffff}]|\ufe0f|\u20e3/u // the last two make an emoji of a digit
const LEAD_PUNCT = /^[!-/:-@[-`{-~]+/

const isSymbolCluster = (cluster: string) => SYMBOL.test(cluster)

const labelChar = (cluster: string) => cluster !== '' && !isSymbolCluster(cluster) && !LEAD_PUNCT.test(cluster)

/** ß stays ß: as SS it would fill both letters. */
function upperCluster(cluster: string): string {
  const upper = cluster.toUpperCase()
  return [...upper].length === [...cluster].length ? upper : cluster
}

/** For a community without a picture: "Design Team" gives DT, "design" De, and a leading emoji stands alone. */
export function communityInitials(name: string): string {
  const words = name.split(/\s+/).map((word) => word.replace(LEAD_PUNCT, ''))
  const [first, second] = words.filter((word) => labelChar(firstCluster(word)))
  if (!first || isSymbolCluster(firstCluster(name.trim()))) return avatarInitial(name)

  const initial = firstCluster(first)
  if (second) return upperCluster(initial) + upperCluster(firstCluster(second))
  const next = firstCluster(first.slice(initial.length))
  return upperCluster(initial) + (labelChar(next) ? next.toLowerCase() : '')
}
