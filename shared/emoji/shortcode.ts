const SHORTCODE_RE = /(?:^|\s):([a-zA-Z0-9_+-]{2,})$/
/** After the colon of one that is drawn in letters, as in ":-D" or ":DD". The sentence that it ends is sent as it is. */
const SMILEY_RE = /^(?:-(?!1)|([dopx])\1+$)/i

export interface EmojiQuery {
  query: string
  /** The offset of the colon. */
  start: number
}

/** The emoji name being typed before the caret, as in "hello :sm". */
export function detectEmojiQuery(text: string, caret: number): EmojiQuery | null {
  const before = text.slice(0, caret)
  const query = SHORTCODE_RE.exec(before)?.[1]
  return query && !SMILEY_RE.test(query)
    ? { query: query.toLowerCase(), start: before.length - query.length - 1 }
    : null
}
