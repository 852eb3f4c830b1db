// Where a long body is cut, so that the preview reads well and gives no spoiler away.
import type { MentionEntry } from '../frames/index.ts'
import { MAX_TEXT_LEN } from '../limits.ts'
import { cutText } from '../text.ts'
import { SPOILER_MARKER } from './dialect.ts'
import { isQuickToParse } from './guards.ts'
import { findMentionSpans } from './mentions.ts'
import type { BodyBlock, BodyInline } from './normalize.ts'
import { parseMessageBody } from './parse.ts'

const PREFER_BREAK_WITHIN = 200
const SPOILER_BACKOFF_PARSES = 16

export const isLongBody = (text: string): boolean => text.length > MAX_TEXT_LEN

function showsMarker(node: BodyBlock | BodyInline): boolean {
  if (node.k === 'text') return node.text.includes(SPOILER_MARKER)
  if (node.k === 'list') return node.items.flat().some(showsMarker)
  return 'kids' in node && node.kids.some(showsMarker)
}

const isNotes = (block: BodyBlock | undefined) => block?.k === 'list' && block.isNotes

/** What a text ends with may be a footnote, and those are shown behind its last block. */
function rendersLoneSpoilerOpener(text: string): boolean {
  if (!text.includes(SPOILER_MARKER)) return false
  const parsed = parseMessageBody(text)
  return parsed.kind === 'plain' || parsed.blocks.slice(isNotes(parsed.blocks.at(-1)) ? -2 : -1).some(showsMarker)
}

function wordBoundary(body: string): number {
  for (let index = MAX_TEXT_LEN; index > MAX_TEXT_LEN - PREFER_BREAK_WITHIN; index--) {
    if (/\s/.test(body.charAt(index))) return index
  }
  return MAX_TEXT_LEN
}

const beforeSplitMention = (body: string, cut: number, mentions: readonly MentionEntry[]) =>
  findMentionSpans(body, mentions).find(({ start, end }) => start < cut && end > cut)?.start ?? cut

function withoutOpenSpoiler(text: string): string {
  const steps = isQuickToParse(text) ? SPOILER_BACKOFF_PARSES : 2 // each step parses the text anew
  let head = text
  for (let step = 1; rendersLoneSpoilerOpener(head); step++) {
    head = head.slice(0, step < steps ? head.lastIndexOf(SPOILER_MARKER) : head.indexOf(SPOILER_MARKER))
  }
  return head
}

export function longPreviewEnd(body: string, mentions: readonly MentionEntry[] = []): number {
  if (!isLongBody(body)) return body.length
  const cut = beforeSplitMention(body, wordBoundary(body), mentions)
  return cutText(body, withoutOpenSpoiler(body.slice(0, cut)).length).length
}

/** `longLen` is the length of the whole body, and absent when the preview is the whole body. */
export function splitLongBody(body: string, mentions?: readonly MentionEntry[]): { preview: string; longLen?: number } {
  if (!isLongBody(body)) return { preview: body }
  return { preview: body.slice(0, longPreviewEnd(body, mentions)).trimEnd(), longLen: body.length }
}
