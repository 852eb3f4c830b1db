/*
 * Sends each span of a drawn message to the component that its class names call for: spoiler,
 * emoji or mention. `node` is dropped first, as it's no attribute of an element.
 */
import type { ComponentProps } from 'react'
import type { ExtraProps } from 'react-markdown'
import { EMOJI_CLASS } from '../../../../shared/emoji/remark-twemoji.ts'
import { MENTION_CLASS, SPOILER_CLASS } from '../../../../shared/markup/tree.ts'
import { AnimatedEmoji } from '../../emoji/index.ts'
import { classNamesOf, flattenText } from './drawn-words.ts'
import { MentionChip } from './MentionChip.tsx'
import { Spoiler } from './Spoiler.tsx'

type SpanProps = ComponentProps<'span'> & ExtraProps & { 'data-user-id'?: string; 'data-name'?: string }

/** The dialect's nodes and the highlighter's tokens all arrive as spans. */
export function Span({ node: _node, ...span }: SpanProps) {
  const classes = classNamesOf(span.className)
  // The spoiler is tested first, so a span that also had another of these classes would still be
  // hidden.
  if (classes.includes(SPOILER_CLASS)) return <Spoiler {...span} />
  if (classes.includes(EMOJI_CLASS)) {
    return <AnimatedEmoji char={flattenText(span.children)} className={EMOJI_CLASS} trigger="hover" lazy />
  }
  // Spans with none of the three classes, such as the highlighter's, pass through with their
  // attributes unchanged.
  if (!classes.includes(MENTION_CLASS)) return <span {...span} />
  return (
    <MentionChip
      userId={span['data-user-id']}
      name={span['data-name'] ?? ''}
      me={classes.includes('me')}
      bot={classes.includes('bot')}
    >
      {span.children}
    </MentionChip>
  )
}
