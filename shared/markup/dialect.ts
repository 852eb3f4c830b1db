// The three rules that chat adds to markdown: __underline__, ||spoilers|| and @mentions.
import type { PhrasingContent, Root } from 'mdast'
import type { MentionEntry } from '../frames/index.ts'
import { findMentionSpans } from './mentions.ts'
import { cutAround, MENTION_CLASS, replaceEach, SPOILER_CLASS, spanNode, walk } from './tree.ts'

export const SPOILER_MARKER = '||'
const SPOILER_LABEL = 'Spoiler, click to reveal'
const SPOILER_RE = /\|\|(.+?)\|\|/gs

/** Whom a body may mention, and who reads it. */
export interface BodyOptions {
  mentions?: readonly MentionEntry[] | undefined
  selfId?: string | null | undefined
}

const spoilerSpan = (words: string) =>
  spanNode(
    { className: [SPOILER_CLASS], role: 'button', tabIndex: 0, ariaExpanded: 'false', ariaLabel: SPOILER_LABEL },
    words,
  )

function splitSpoilers(value: string) {
  const matches = [...value.matchAll(SPOILER_RE)]
  const ranges = matches.map(({ index, 0: whole, 1: words = '' }) => ({
    start: index,
    end: index + whole.length,
    words,
  }))
  return cutAround(value, ranges, ({ words }) => spoilerSpan(words))
}

const splitTexts = (tree: Root, split: (value: string) => PhrasingContent[] | undefined) =>
  replaceEach(tree, (node) => (node.type === 'text' && split(node.value)) || node)

/** Underline and spoilers. `source` is the body that the tree was parsed from. */
export const remarkHalvesk = () => (tree: Root, source: { toString(): string }) => {
  const body = source.toString()
  walk(tree, undefined, (node) => {
    const offset = node.type === 'strong' ? node.position?.start.offset : undefined
    if (offset !== undefined && body.startsWith('__', offset)) node.data = { hName: 'u' }
  })
  splitTexts(tree, splitSpoilers)
}

function mentionSpan({ userId, name, kind }: MentionEntry, isViewer: boolean) {
  const className = [MENTION_CLASS, ...(isViewer ? ['me'] : []), ...(kind === 'bot' ? ['bot'] : [])]
  return spanNode({ className, 'data-user-id': userId, 'data-name': name }, `@${name}`)
}

// Bots and people are numbered apart, so a bot's id says nothing about the viewer.
const splitMentions = (value: string, { mentions = [], selfId }: BodyOptions) =>
  cutAround(value, findMentionSpans(value, mentions), ({ entry }) =>
    mentionSpan(entry, entry.kind !== 'bot' && entry.userId === selfId),
  )

/** Runs after `remarkHalvesk`, so that a mention inside a spoiler is found. */
export const remarkMention = (options: BodyOptions) => (tree: Root) => {
  if (options.mentions?.length) splitTexts(tree, (value) => splitMentions(value, options))
}
