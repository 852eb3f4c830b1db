import './content.css'
import { type ClipboardEvent, memo, useMemo } from 'react'
import { jumboTier } from '../../../../shared/emoji/code-points.ts'
import { hasEmoji, jumboEmoji } from '../../../../shared/emoji/sequences.ts'
import { MAX_TEXT_LEN } from '../../../../shared/limits.ts'
import type { BodyOptions } from '../../../../shared/markup/dialect.ts'
import { isPlainText, mustStayPlain } from '../../../../shared/markup/guards.ts'
import { spoilerCopyText } from '../../../domains/markup/index.ts'
import { Boundary } from '../../../ground/ui/panes/index.ts'
import { AnimatedEmoji, JUMBO_CLASS } from '../../emoji/index.ts'
import { drawMarkdown } from './draw.ts'
import { useHighlighter } from './highlighter.ts'
import { Plain } from './Plain.tsx'
import { usePreparedBody } from './use-prepared-body.ts'

/**
 * Matches a fence anywhere, even in mid-line, so it may ask for the highlighter needlessly but
 * misses no fenced block.
 */
const FENCE = /```|~~~/

type MessageContentProps = { body: string } & BodyOptions

/** Holds about the room of a body that is still being parsed. Its words may be spoilers. */
const Waiting = ({ body }: { body: string }) => (
  <p className="md-waiting" aria-hidden>
    <span>{body.slice(0, MAX_TEXT_LEN).replace(/\S/g, 'n')}</span>
  </p>
)

const Jumbo = ({ emoji }: { emoji: string[] }) => (
  <p className={`md-plain md-jumbo ${JUMBO_CLASS[jumboTier(emoji.length)]}`}>
    {emoji.map((char, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: one emoji can stand there twice
      <AnimatedEmoji key={index} char={char} trigger="auto" />
    ))}
  </p>
)

function Markdown({ body, mentions, selfId }: MessageContentProps) {
  const highlighter = useHighlighter(FENCE.test(body))
  // `highlighter` is among the dependencies so that the body is drawn again when its value
  // changes; otherwise code drawn before that would keep its old look.
  const drawn = useMemo(
    () => drawMarkdown(body, { mentions, selfId }, highlighter),
    [body, mentions, selfId, highlighter],
  )
  return drawn ?? <Plain body={body} />
}

function Form({ body, mentions, selfId }: MessageContentProps) {
  // Any mention rules out large emoji: "😀" alone is enlarged, but the same body sent with a
  // mention list is not.
  const hasMentions = Boolean(mentions?.length)
  const emoji = hasMentions ? null : jumboEmoji(body)
  if (emoji) return <Jumbo emoji={emoji} />
  if (isPlainText(body, hasMentions, hasEmoji) || mustStayPlain(body)) return <Plain body={body} />
  return (
    <Boundary fallback={() => <Plain body={body} />}>
      {/* By its key, an edited body starts with its spoilers hidden and its code measured anew. */}
      <Markdown key={body} body={body} mentions={mentions} selfId={selfId} />
    </Boundary>
  )
}

function copyHiddenSpoilers(event: ClipboardEvent) {
  const selection = getSelection()
  const text = selection?.rangeCount ? spoilerCopyText(selection.getRangeAt(0), event.currentTarget) : undefined
  // Leaving before `preventDefault` lets the browser copy the selection in its usual way. Past
  // this line the default has to be cancelled, or the browser would ignore the data set here.
  if (!text) return
  event.preventDefault()
  event.clipboardData.setData('text/plain', text.plain)
  event.clipboardData.setData('text/html', text.html)
}

/** One message body: large emoji, plain text, or chat markdown. */
export const MessageContent = memo(function MessageContent({ body, mentions, selfId }: MessageContentProps) {
  // Undefined draws the placeholder. A string other than `body` is still drawn, but the element is
  // marked busy until the two are equal.
  const prepared = usePreparedBody(body)
  return (
    <div className="md-content" dir="auto" aria-busy={prepared !== body || undefined} onCopy={copyHiddenSpoilers}>
      {prepared === undefined ? <Waiting body={body} /> : <Form body={prepared} mentions={mentions} selfId={selfId} />}
    </div>
  )
})
