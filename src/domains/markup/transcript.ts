// Several messages as one text, each under its author and time.
import { authorWithAi } from '../../../shared/ai.ts'
import { dayKey, fullDate, timeLabel } from '../../../shared/days.ts'
import type { AttachmentDescriptor, ChatMessage, MentionEntry } from '../../../shared/frames/index.ts'
import { hasFewSigns } from '../../../shared/markup/guards.ts'
import { isLongBody, splitLongBody } from '../../../shared/markup/long-preview.ts'
import { bodyCopyText } from './copy-body.ts'
import { type CopyText, escapeHtml, italicLine, LONG_COPY_MARKER, line } from './copy-text.ts'
import { isBodyPrepared } from './trees.ts'

export interface CopyMessage {
  authorName: string
  ts: number
  body: string
  /** The body is only the preview of a long message. */
  truncated?: boolean
  mentions?: readonly MentionEntry[]
  attachments?: readonly Pick<AttachmentDescriptor, 'kind' | 'name'>[]
  forwardedFrom?: string
  diceValue?: number
  /** Stands for the whole message. */
  hiddenAs?: string
  /** The selected words of a message that is only partly selected. */
  partialText?: string
}

type CopyFormat = Record<'time' | 'date' | 'dayKey', (ts: number) => string>

const DEFAULT_FORMAT: CopyFormat = { time: timeLabel, date: fullDate, dayKey }

const ATTACHMENT_LABEL = {
  image: 'Image',
  video: 'Video',
  file: 'File',
  voice: 'Voice message',
  videonote: 'Video message',
  unknown: 'Attachment',
} as const satisfies Record<AttachmentDescriptor['kind'], string>

export function copyMessageOf(
  message: ChatMessage & { dice?: { value: number } },
  authorName: string,
  fullText?: string | null,
): CopyMessage {
  const { ts, body, fullLen, mentions, attachments, forwardedFrom, dice, ai } = message
  // The presence of fullLen is what marks a body as a preview. A null fullText then falls back to
  // that preview and sets truncated, while an empty string counts as the full text.
  const isPreview = fullLen !== undefined
  return {
    authorName: authorWithAi(authorName, ai),
    ts,
    body: isPreview ? (fullText ?? body) : body,
    ...(isPreview && typeof fullText !== 'string' && { truncated: true }),
    mentions,
    attachments,
    // Anybody can take another's name, but not their handle.
    forwardedFrom: forwardedFrom?.authorHandle ?? forwardedFrom?.authorName,
    diceValue: dice?.value,
  }
}

/**
 * Gives the lines for the words alone; an empty list means that the entry shows none, as for a
 * message with only files.
 */
function wordsOf({ body, diceValue, mentions, truncated }: CopyMessage): CopyText[] {
  // Compared with undefined, so that a value of 0 would still be printed. The body '🎲 ' with a
  // value of 4 gives '🎲 4'.
  if (diceValue !== undefined) return [line(`${body.trim()} ${diceValue}`)]
  if (!body.trim()) return []
  // A copy can't wait for the worker, and such a text could keep the parser busy for minutes.
  const mustCut = isLongBody(body) && !isBodyPrepared(body) && !hasFewSigns(body)
  const { plain, html } = bodyCopyText(mustCut ? splitLongBody(body, mentions).preview : body, { mentions })
  // One marker serves both cases, whether the message came as a preview or was cut just above.
  return [line(plain, html), ...(truncated || mustCut ? [italicLine(LONG_COPY_MARKER)] : [])]
}

/**
 * The order of the cases matters. Text in hiddenAs replaces everything, source and files included,
 * so nothing of a blocked message slips into the copy. A partial selection keeps the source but
 * leaves out files and marker. Only a whole message gets all its lines.
 */
function linesOf(message: CopyMessage): CopyText[] {
  const { hiddenAs, partialText, forwardedFrom, attachments = [] } = message
  const lineIfAny = (text: string) => (text ? [line(text)] : [])
  if (hiddenAs !== undefined) return lineIfAny(hiddenAs)
  const source = forwardedFrom ? [italicLine(`Forwarded from ${forwardedFrom}`)] : []
  if (partialText !== undefined) return [...source, ...lineIfAny(partialText)]
  const files = attachments.map(({ kind, name }) => line(`[${ATTACHMENT_LABEL[kind] ?? 'Image'}: ${name}]`))
  return [...source, ...wordsOf(message), ...files]
}

/**
 * Joins both forms from the same pieces, so they can't differ in content or order, only in what
 * stands between.
 */
const joined = (pieces: CopyText[], plainGap: string, htmlGap: string): CopyText => ({
  plain: pieces.map(({ plain }) => plain).join(plainGap),
  html: pieces.map(({ html }) => html).join(htmlGap),
})

/**
 * Formats given by the caller replace the defaults one by one.
 */
export function formatMessagesForCopy(messages: readonly CopyMessage[], given?: Partial<CopyFormat>): CopyText {
  const format = { ...DEFAULT_FORMAT, ...given }
  // More than one distinct day puts the date in every heading, not just where the day changes, so
  // an entry still makes sense when it is pasted alone.
  const spansDays = new Set(messages.map(({ ts }) => format.dayKey(ts))).size > 1
  const headOf = ({ authorName, ts }: CopyMessage) => {
    const when = spansDays ? `${format.date(ts)} ${format.time(ts)}` : format.time(ts)
    // The name is escaped here because line takes the HTML that it is given as it stands.
    return line(`${authorName} — ${when}`, `<b>${escapeHtml(authorName)}</b> — ${escapeHtml(when)}`)
  }
  // Within an entry the HTML needs no gap, as each piece is a block element of its own; between
  // entries a break makes the empty line that the plain form gets from two line breaks.
  const entries = messages.map((message) => joined([headOf(message), ...linesOf(message)], '\n', ''))
  return joined(entries, '\n\n', '<br>')
}
