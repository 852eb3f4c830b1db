import type { Root } from 'mdast'
import type { ReactElement } from 'react'
import Markdown, { type Options } from 'react-markdown'
import type { Processor } from 'unified'
import { remarkTwemoji } from '../../../../shared/emoji/remark-twemoji.ts'
import { splitEmoji } from '../../../../shared/emoji/sequences.ts'
import type { BodyOptions } from '../../../../shared/markup/dialect.ts'
import { urlTransform } from '../../../../shared/markup/links.ts'
import { messageTree } from '../../../../shared/markup/parse.ts'
import { createRecent, isColouredByWorker, treeOf } from '../../../domains/markup/index.ts'
import { forgetAtSignOut } from '../../../ground/state/private-memory.ts'
import { CodeBlock } from './CodeBlock.tsx'
import type { Highlighter } from './highlighter.ts'
import { rehypeTypedBreaks } from './line-breaks.ts'
import { rehypeBreakable } from './long-runs.tsx'
import { SafeLink } from './SafeLink.tsx'
import { Span } from './Span.tsx'
import { rehypeStretches } from './stretches.ts'

const ALLOWED = 'p br strong em del u code pre span blockquote ul ol li a h1 h2 h3 hr wbr'.split(' ')

const SETTINGS = {
  allowedElements: ALLOWED,
  unwrapDisallowed: true,
  urlTransform,
  components: { a: SafeLink, pre: CodeBlock, span: Span },
} satisfies Options

/** Some thousand ordinary messages. */
const KEPT_BODY_CHARS = 200_000
const drawings = createRecent<ReactElement | null>(KEPT_BODY_CHARS)
forgetAtSignOut(drawings.clear)

/** Each is a picture, and drawing can't be handed to a worker. */
const MAX_EMOJI_PICTURES = 300

const hasFewEmoji = (body: string): boolean =>
  body.length <= MAX_EMOJI_PICTURES || splitEmoji(body).filter(({ isEmoji }) => isEmoji).length <= MAX_EMOJI_PICTURES

/** Gives the renderer a finished tree in place of its own parser. */
function remarkGivenTree(this: Processor, given: () => Root) {
  this.parser = given
}

function draw(body: string, options: BodyOptions, highlighter: Highlighter | undefined) {
  const tree = messageTree(body, options, treeOf)
  if (!tree) return null
  const remarkPlugins: Options['remarkPlugins'] = [[remarkGivenTree, () => tree]]
  if (hasFewEmoji(body)) remarkPlugins.push(remarkTwemoji)
  const rehypePlugins: Options['rehypePlugins'] = [rehypeTypedBreaks]
  if (highlighter && !isColouredByWorker(body)) rehypePlugins.push(() => highlighter)
  rehypePlugins.push(rehypeStretches, rehypeBreakable)
  return Markdown({ ...SETTINGS, remarkPlugins, rehypePlugins, children: body })
}

/** The elements of a body, kept for the next row that shows it. Null when it must be shown as it was written. */
export function drawMarkdown(body: string, { mentions = [], selfId }: BodyOptions, highlighter?: Highlighter) {
  const key = JSON.stringify([Boolean(highlighter), mentions.length > 0 && [mentions, selfId]]) + body
  const kept = drawings.get(key)
  return kept === undefined ? drawings.set(key, draw(body, { mentions, selfId }, highlighter)) : kept
}

/** Some of each kind of markup. */
const SAMPLE =
  '**a** *b* __c__ ~~d~~ `e` ||f|| [g](https://a.example) https://b.example 🎉\n\n> h\n\n- i\n\n```js\nj\n```'

// Otherwise the first conversation waits for the parser to be compiled, the emoji matcher to be made and, at its first
// code, another font.
requestIdleCallback(() => {
  drawMarkdown(SAMPLE, {})
  void document.fonts.load(getComputedStyle(document.documentElement).getPropertyValue('--type-code'))
})
