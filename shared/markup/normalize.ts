// A syntax tree, reduced to what a message may show.
import type { Link, Nodes, TableRow } from 'mdast'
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
  | { k: 'list'; ordered: boolean; start: number; items: BodyBlock[][] }
  | { k: 'hr' }

export const MAX_HEADING_LEVEL = 3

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

function linkOf(node: Link): BodyInline[] {
  const kids = normalizeInline(node.children)
  const href = urlTransform(node.url)
  if (!href) return kids
  const warnHost = deceptiveLinkHost(inlineText(kids), href)
  return [{ k: 'link', href, kids, ...(warnHost && { warnHost }) }]
}

function inlineOf(node: Nodes): BodyInline | BodyInline[] {
  const kids = () => ('children' in node ? normalizeInline(node.children) : [])
  if (isMention(node)) return mentionOf(node)
  if (isSpoiler(node)) return { k: 'spoiler', kids: kids() }
  switch (node.type) {
    case 'inlineCode':
      return { k: 'code', text: node.value }
    case 'break':
      return { k: 'br' }
    case 'strong':
      return { k: node.data?.hName === 'u' ? 'u' : 'strong', kids: kids() }
    case 'emphasis':
      return { k: 'em', kids: kids() }
    case 'delete':
      return { k: 'strike', kids: kids() }
    case 'link':
      return linkOf(node)
    case 'html':
      return []
    default:
      return 'value' in node ? { k: 'text', text: node.value } : kids()
  }
}

const normalizeInline = (nodes: readonly Nodes[]): BodyInline[] => nodes.flatMap(inlineOf)

function rowOf(row: TableRow): BodyBlock[] {
  const kids: BodyInline[] = []
  for (const cell of row.children) {
    if (kids.length > 0) kids.push({ k: 'text', text: ' ' })
    kids.push(...normalizeInline(cell.children))
  }
  return kids.length > 0 ? [{ k: 'p', kids }] : []
}

function blockOf(node: Nodes): BodyBlock | BodyBlock[] {
  switch (node.type) {
    case 'paragraph':
      return { k: 'p', kids: normalizeInline(node.children) }
    case 'heading': {
      const kids = normalizeInline(node.children)
      return node.depth > MAX_HEADING_LEVEL ? { k: 'p', kids } : { k: 'h', level: node.depth, kids }
    }
    case 'code':
      return { k: 'pre', text: node.value, ...(node.lang && { lang: node.lang }) }
    case 'blockquote':
      return { k: 'quote', kids: normalizeBlocks(node.children) }
    case 'list': {
      const items = node.children.map((item) => normalizeBlocks(item.children))
      return { k: 'list', ordered: node.ordered ?? false, start: node.start ?? 1, items }
    }
    case 'thematicBreak':
      return { k: 'hr' }
    case 'table':
      return node.children.flatMap(rowOf)
    case 'footnoteDefinition':
      return []
    default:
      return 'children' in node ? normalizeBlocks(node.children) : []
  }
}

export const normalizeBlocks = (nodes: readonly Nodes[]): BodyBlock[] => nodes.flatMap(blockOf)

export const isEmptyBlock = (block: BodyBlock): boolean =>
  ('kids' in block && block.kids.length === 0) || (block.k === 'list' && block.items.length === 0)
