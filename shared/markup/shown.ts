// What a message shows of a markdown tree: few kinds of node, and every word that somebody typed.
import type { Code, Link, Nodes, Paragraph, PhrasingContent, Root, TableRow } from 'mdast'
import { SPOILER_MARKER } from './dialect.ts'
import { resolveReferences } from './references.ts'
import { asTyped, lineOf, paragraph, replaceEach, textNode, walk } from './tree.ts'

const MAX_HEADING_LEVEL = 3
/** Other words on a fence's line are code. */
const LANGUAGE = /^[a-z\d][\w+#.-]*$/i
const HOLDS_BLOCKS = new Set<Nodes['type']>(['root', 'blockquote', 'listItem'])

function codeOf(code: Code, body: string): Nodes {
  if (!code.lang || (code.value && !code.meta && LANGUAGE.test(code.lang))) return code
  const typed = asTyped(code, body)
  if (!code.value) return paragraph([textNode(typed)])
  const [fence = ''] = typed.split(/[\r\n]/, 1)
  return { ...code, value: `${fence.replace(/^[`~]+[ \t]*/, '')}\n${code.value}` }
}

/** An address in the text takes in all that follows it, also the marker of a spoiler. */
function linkOf(link: Link, body: string, parse: (text: string) => Root): Nodes | Nodes[] {
  const [words] = link.children
  const isWrittenAsLink = /[[<]/.test(body.charAt(link.position?.start.offset ?? body.length))
  const end = words?.type === 'text' && !isWrittenAsLink ? words.value.indexOf(SPOILER_MARKER) : -1
  if (words?.type !== 'text' || end < 0) return link
  const [address] = parse(words.value.slice(0, end)).children
  return [...(address?.type === 'paragraph' ? address.children : []), textNode(words.value.slice(end))]
}

function rowOf(row: TableRow): Paragraph[] {
  const words: PhrasingContent[] = []
  for (const cell of row.children) words.push(...(words.length > 0 ? [textNode(' ')] : []), ...cell.children)
  return words.length > 0 ? [lineOf(words)] : []
}

/** A spoiler is only found within one text. */
function joinTexts(nodes: readonly Nodes[]): Nodes[] {
  const joined: Nodes[] = []
  for (const node of nodes) {
    const last = joined.at(-1)
    if (node.type === 'text' && last?.type === 'text') joined.splice(-1, 1, textNode(last.value + node.value))
    else joined.push(node)
  }
  return joined
}

const isEmptyBlock = (block: Nodes) => 'children' in block && block.children.length === 0

/** Changes a tree that `parse` has made from the body. */
export function keepShown(tree: Root, body: string, parse: (text: string) => Root): void {
  resolveReferences(tree, body, parse)
  replaceEach(tree, (node, parent) => {
    switch (node.type) {
      case 'image':
        return []
      case 'html':
        return HOLDS_BLOCKS.has(parent.type) ? paragraph([node]) : node
      case 'link':
        return linkOf(node, body, parse)
      case 'code':
        return codeOf(node, body)
      case 'heading':
        return node.depth > MAX_HEADING_LEVEL ? paragraph(node.children) : node
      case 'table':
        return node.children.flatMap(rowOf)
      case 'list':
        return { ...node, spread: true } // only the items of a spread list keep their paragraphs
      case 'listItem':
        return { ...node, checked: null }
      default:
        return node
    }
  })
  walk(tree, undefined, (node) => {
    if ('children' in node) Object.assign(node, { children: joinTexts(node.children) })
  })
  tree.children = tree.children.filter((block) => !isEmptyBlock(block))
}

/** Rules and code are seen even without words. What is only HTML reads best as it was written. */
export function showsNothing(node: Nodes): boolean {
  if ('children' in node) return node.children.every(showsNothing)
  return node.type === 'text' ? !node.value.trim() : node.type === 'html' || node.type === 'break'
}
