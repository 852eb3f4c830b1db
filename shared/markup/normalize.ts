// What a message shows, for those who don't draw it from its syntax tree.
import type { Link, Nodes } from 'mdast'
import { deceptiveLinkHost, urlTransform } from './links.ts'
import { classesOf, isMention, isSpoiler } from './tree.ts'

export type BodyInline =
  | { k: 'text' | 'code'; text: string }
  | { k: 'br' }
  | { k: 'strong' | 'u' | 'em' | 'strike' | 'spoiler'; kids: BodyInline[] }
  | { k: 'mention'; userId?: string; name: string; me: boolean; bot: boolean }
  | { k: 'link'; href: string; kids: BodyInline[]; warnHost?: string }

export type BodyBlock =
  | { k: 'p'; kids: BodyInline[] }
  | { k: 'h'; level: number; kids: BodyInline[] }
  | { k: 'pre'; text: string; lang?: string }
  | { k: 'quote'; kids: BodyBlock[] }
  | { k: 'list'; ordered: boolean; start: number; items: BodyBlock[][]; isNotes?: true }
  | { k: 'hr' }

/**
 * The words that linkOf compares with a link's real host. Hidden spoiler text and line breaks add
 * nothing. A mention has neither text nor kids, so it must be handled before the other checks.
 */
function visibleWords(node: BodyInline): string {
  if (node.k === 'mention') return `@${node.name}`
  if ('text' in node) return node.text
  return node.k === 'spoiler' || node.k === 'br' ? '' : inlineText(node.kids)
}

const inlineText = (nodes: readonly BodyInline[]): string => nodes.map(visibleWords).join('')

function mentionOf(node: Nodes): BodyInline {
  const { 'data-user-id': userId, 'data-name': name } = node.data?.hProperties ?? {}
  const classes = classesOf(node)
  return {
    k: 'mention',
    ...(typeof userId === 'string' && { userId }),
    name: typeof name === 'string' ? name : '',
    me: classes.includes('me'),
    bot: classes.includes('bot'),
  }
}

/**
 * When urlTransform yields no address, the link dissolves and its words stay in the surrounding
 * line. That is why an array is returned.
 */
function linkOf(node: Link): BodyInline[] {
  const kids = normalizeInline(node.children)
  const href = urlTransform(node.url)
  if (!href) return kids
  const warnHost = deceptiveLinkHost(inlineText(kids), href)
  return [{ k: 'link', href, kids, ...(warnHost && { warnHost }) }]
}

function inlineOf(node: Nodes): BodyInline | BodyInline[] {
  // A function, so that the children are converted just where a case needs them; a mention takes
  // its name from its properties instead.
  const kids = () => ('children' in node ? normalizeInline(node.children) : [])
  // Mentions and spoilers are spans told apart by class. Tested after the switch, they would have
  // fallen to its default and lost their meaning.
  if (isMention(node)) return mentionOf(node)
  if (isSpoiler(node)) return { k: 'spoiler', kids: kids() }
  switch (node.type) {
    case 'inlineCode':
      return { k: 'code', text: node.value }
    case 'break':
      return { k: 'br' }
    case 'strong':
      // Underlining arrives as a strong node whose hName is "u", so the node type alone can't tell
      // the two apart.
      return { k: node.data?.hName === 'u' ? 'u' : 'strong', kids: kids() }
    case 'emphasis':
      return { k: 'em', kids: kids() }
    case 'delete':
      return { k: 'strike', kids: kids() }
    case 'link':
      return linkOf(node)
    default:
      // Inline HTML has a value and so becomes literal text. A container of an unlisted type is
      // dropped while its children move up into its place.
      return 'value' in node ? { k: 'text', text: node.value } : kids()
  }
}

const normalizeInline = (nodes: readonly Nodes[]): BodyInline[] => nodes.flatMap(inlineOf)

function blockOf(node: Nodes): BodyBlock | BodyBlock[] {
  switch (node.type) {
    case 'paragraph':
      return { k: 'p', kids: normalizeInline(node.children) }
    case 'heading':
      return { k: 'h', level: node.depth, kids: normalizeInline(node.children) }
    case 'code':
      return { k: 'pre', text: node.value, ...(node.lang && { lang: node.lang }) }
    case 'blockquote':
      return { k: 'quote', kids: normalizeBlocks(node.children) }
    case 'list': {
      // Items are unpacked here because blockOf has no case for a listItem and would return
      // nothing for it.
      const items = node.children.map((item) => normalizeBlocks(item.children))
      const { ordered, start, data } = node
      // A list without a start counts from 1, as does the list of footnotes, which is built
      // without one. A start of 0 is kept, since ?? replaces just null and undefined.
      return { k: 'list', ordered: ordered ?? false, start: start ?? 1, items, ...(data?.isNotes && { isNotes: true }) }
    }
    case 'thematicBreak':
      return { k: 'hr' }
    default:
      // The empty array vanishes in the flatMap of normalizeBlocks, so a block of another type
      // leaves no gap.
      return []
  }
}

export const normalizeBlocks = (nodes: readonly Nodes[]): BodyBlock[] => nodes.flatMap(blockOf)
