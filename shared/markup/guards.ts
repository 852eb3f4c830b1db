// Which bodies are shown as they were written, and which are dear to parse. Nothing here needs the parser.

const MAX_QUOTE_DEPTH = 25
const MAX_INLINE_DELIMITER_RUNS = 3000

const LINE_END = /\r\n|\r|\n/
const OUTER_SPACE_OR_BREAK = /^\s|\s$|[\r\n]/
const MD_INLINE = /[*_~`[\]<>|\\@]/
const MD_BLOCK_START = /^(?:[-+]|\d{1,9}[.)]|#{1,6})(?:[ \t]|$)/
const MD_THEMATIC = /^(?:-[ \t]*){3,}$/
const HTML_ENTITY = /&(?:#\d+|#x[\da-fA-F]+|[a-zA-Z][a-zA-Z\d]*);/
const URL_LITERAL = /https?:\/\/|www\./i
const MARKUP_SIGNS = [OUTER_SPACE_OR_BREAK, MD_INLINE, MD_BLOCK_START, MD_THEMATIC, HTML_ENTITY, URL_LITERAL]

/** One line in which the parser would find nothing. */
export const isPlainText = (body: string, hasMentions: boolean, hasEmoji?: (body: string) => boolean): boolean =>
  body !== '' && !hasMentions && !MARKUP_SIGNS.some((sign) => sign.test(body)) && !hasEmoji?.(body)

/** What opens a quote, a list item or a footnote. */
const CONTAINER = String.raw`[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t]|\[\^[^\]\s]{1,999}\]:)`
const TOO_MANY_CONTAINERS = new RegExp(`^(?:${CONTAINER}){${MAX_QUOTE_DEPTH + 1}}`)
/** A long "- - - -" is a rule, not lists within lists. */
const SPACED_RULE = /^ {0,3}([-*])(?:[ \t]|\1)*$/

const tooDeeplyNested = (body: string): boolean =>
  body.split(LINE_END).some((line) => TOO_MANY_CONTAINERS.test(line) && !SPACED_RULE.test(line))

function isEmptyCodeFence(body: string): boolean {
  const trimmed = body.trim()
  if (!trimmed.startsWith('```')) return false
  const afterOpening = trimmed.replace(/^[^\n]*\n?/, '')
  return afterOpening.replace(/```$/, '').trim() === ''
}

const FENCE_OPENING = /^(?:`{3,}(?=[^`]*$)|~{3,})/
const FENCE_CLOSING = /^(`+|~+)[ \t]*$/
const DELIMITER_RUN = /\*+|_+|~+|\[/g

function* linesOutsideFences(body: string) {
  let fence: string | undefined
  for (const line of body.split(LINE_END)) {
    if (fence) {
      if (FENCE_CLOSING.exec(line)?.[1]?.startsWith(fence)) fence = undefined
    } else {
      fence = FENCE_OPENING.exec(line)?.[0]
      if (!fence) yield line
    }
  }
}

function tooManyDelimiters(body: string): boolean {
  if (body.length <= MAX_INLINE_DELIMITER_RUNS) return false
  let runs = 0
  for (const line of linesOutsideFences(body)) {
    runs += line.match(DELIMITER_RUN)?.length ?? 0
    if (runs > MAX_INLINE_DELIMITER_RUNS) return true
  }
  return false
}

export const mustStayPlain = (body: string): boolean =>
  tooDeeplyNested(body) || isEmptyCodeFence(body) || tooManyDelimiters(body)

const QUICK_MAX_LEN = 3000
const QUICK_MAX_SIGNS = 300
/** Line ends and ASCII punctuation: the parser's work grows with their number, for some with its square. */
const SIGN = /[\r\n!-/:-@[-`{-~]/g

export const hasFewSigns = (body: string): boolean => (body.match(SIGN)?.length ?? 0) <= QUICK_MAX_SIGNS

/** True when parsing takes a few milliseconds at worst. Other bodies can take minutes, whatever the guards say. */
export const isQuickToParse = (body: string): boolean => body.length <= QUICK_MAX_LEN && hasFewSigns(body)
