// Steps that make a tree fit the few elements that a message may have, and its typed line breaks.
import type { Element, Root as HtmlRoot } from 'hast'
import type { Nodes, Paragraph, PhrasingContent, Root, TableRow } from 'mdast'
import { MAX_HEADING_LEVEL } from '../../../../shared/markup/normalize.ts'
import { textNode, walk } from '../../../../shared/markup/tree.ts'

const HOLDS_BLOCKS = new Set(['root', 'blockquote', 'listItem', 'footnoteDefinition'])
const LAYS_OUT_BLOCKS = new Set(['blockquote', 'ul', 'ol', 'li', 'section'])

const paragraph = (children: PhrasingContent[]): Paragraph => ({ type: 'paragraph', children })

const rowWords = (row: TableRow) => row.children.flatMap((cell) => [textNode(' '), ...cell.children]).slice(1)

/** Unwrapped by the renderer, the words of these blocks would run into their neighbours'. */
function asParagraph(block: Nodes): Nodes {
  if (block.type === 'html') return paragraph([textNode(block.value)])
  if (block.type === 'heading' && block.depth > MAX_HEADING_LEVEL) return paragraph(block.children)
  if (block.type !== 'table') return block
  return paragraph(block.children.flatMap((row) => [textNode('\n'), ...rowWords(row)]).slice(1))
}

export const remarkParagraphs = () => (tree: Root) =>
  walk(tree, undefined, (node) => {
    // Only the items of a spread list keep their paragraphs.
    if (node.type === 'list') node.spread = true
    if (node.type === 'listItem') node.checked = null
    if (HOLDS_BLOCKS.has(node.type) && 'children' in node)
      Object.assign(node, { children: node.children.map(asParagraph) })
  })

/** The renderer puts line feeds between blocks and after each `br`, which would be shown and copied. */
function dropAddedLineFeeds(parent: HtmlRoot | Element) {
  const holdsBlocks = parent.type === 'root' || LAYS_OUT_BLOCKS.has(parent.tagName)
  let afterBreak = false
  for (const child of parent.children) {
    if (child.type === 'text' && child.value === '\n' && (holdsBlocks || afterBreak)) child.value = ''
    if (child.type === 'element') dropAddedLineFeeds(child)
    afterBreak = child.type === 'element' && child.tagName === 'br'
  }
}

/** A footnote's number isn't raised, so it needs brackets to stand apart from its word. */
function bracketFootnotes(parent: HtmlRoot | Element) {
  for (const child of parent.children) {
    if (child.type !== 'element') continue
    if (child.tagName === 'sup')
      child.children = [{ type: 'text', value: '[' }, ...child.children, { type: 'text', value: ']' }]
    else bracketFootnotes(child)
  }
}

export const rehypeFlow = () => (tree: HtmlRoot) => {
  dropAddedLineFeeds(tree)
  bracketFootnotes(tree)
}
