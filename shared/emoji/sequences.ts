// Finding the emoji in a text.
import { emojiOnlyCount, JUMBO_MAX, ZWJ } from './code-points.ts'

// Kept as text: for a literal, the engine would look up thousands of sequences while it parses the script.
const ANY_EMOJI = String.raw`\p{RGI_Emoji}`
/** The same without the joined sequences, which cost two thirds of the time to make the matcher. */
const UNJOINED_EMOJI = String.raw`[\p{Basic_Emoji}\p{Emoji_Keycap_Sequence}\p{RGI_Emoji_Modifier_Sequence}\p{RGI_Emoji_Flag_Sequence}\p{RGI_Emoji_Tag_Sequence}]`

/** A fresh matcher of complete emoji sequences. It is slow to make and to run: prefer `splitEmoji`. */
export const RGI_EMOJI = (): RegExp => new RegExp(ANY_EMOJI, 'gv')

/** A stretch of characters that emoji are made of. The slow matchers see nothing else. */
const STRETCH_RE =
  /(?:[#*0-9]\ufe0f\u20e3|\p{Extended_Pictographic}|\p{Emoji_Presentation}|[\u{e0020}-\u{e007f}]|\u200d|\ufe0f)+/gu
/** Joiners also stand in the ordinary words of some scripts. */
const PICTURE_RE = /\p{Emoji}/u

let anyEmoji: RegExp | undefined
let unjoinedEmoji: RegExp | undefined

function emojiInStretch(stretch: string): string[] {
  if (!PICTURE_RE.test(stretch)) return []
  if (stretch.includes(ZWJ)) {
    anyEmoji ??= RGI_EMOJI()
    return stretch.match(anyEmoji) ?? []
  }
  unjoinedEmoji ??= new RegExp(UNJOINED_EMOJI, 'gv')
  return stretch.match(unjoinedEmoji) ?? []
}

/** What `RGI_EMOJI` finds in the text. */
const emojiIn = (text: string): string[] => text.match(STRETCH_RE)?.flatMap(emojiInStretch) ?? []

export const hasEmoji = (text: string): boolean => emojiIn(text).length > 0

interface TextPiece {
  text: string
  isEmoji: boolean
}

/** Each emoji as a piece of its own, and the text between them. No piece is empty. */
export function splitEmoji(text: string): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  for (const emoji of emojiIn(text)) {
    const start = text.indexOf(emoji, end)
    if (start > end) pieces.push({ text: text.slice(end, start), isEmoji: false })
    pieces.push({ text: emoji, isEmoji: true })
    end = start + emoji.length
  }
  if (end < text.length) pieces.push({ text: text.slice(end), isEmoji: false })
  return pieces
}

const UNSEEN_RE = /^(?:\s|\u200b|\u200d|\ufe0e|\ufe0f)*$/

/**
 * The emoji of a body that is drawn large, or null for an ordinary body. A body with an emoji that the matcher doesn't
 * find, such as a heart without its selector, is an ordinary one, so that nothing of it is lost.
 */
export function jumboEmoji(text: string): string[] | null {
  if (emojiOnlyCount(text, JUMBO_MAX) === 0) return null
  const pieces = splitEmoji(text)
  if (!pieces.every((piece) => piece.isEmoji || UNSEEN_RE.test(piece.text))) return null
  // Joiners can chain any number of pictures into what counts as one emoji.
  const emoji = pieces.filter((piece) => piece.isEmoji).map((piece) => piece.text)
  return emoji.length <= JUMBO_MAX ? emoji : null
}
