// A body as plain text and as HTML. The words of a spoiler are in neither.
import type { BodyOptions } from '../../../shared/markup/dialect.ts'
import { linkWarning } from '../../../shared/markup/links.ts'
import type { BodyBlock, BodyInline } from '../../../shared/markup/normalize.ts'
import { parseMessageBody } from '../../../shared/markup/parse.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { type CopyText, escapeHtml, htmlLines, italicLine, LONG_COPY_MARKER, SPOILER_COPY } from './copy-text.ts'
import { treeOf } from './trees.ts'

const STYLE_TAG = { strong: 'b', em: 'i', u: 'u', strike: 's' } as const

const element = (tag: string, html: string, attributes = '') => `<${tag}${attributes}>${html}</${tag}>`
/**
 * Takes off one closing line break at most, so blank lines at the end of the code survive.
 */
const codeOf = (text: string) => text.replace(/\n$/, '')
const warningOf = (host: string | undefined) => (host ? linkWarning(host) : '')

/**
 * Styles leave no trace in the plain form, and a link gives its words but not its address. Only a
 * link with a warnHost adds something, the warning about where it leads.
 */
function nodePlain(node: BodyInline): string {
  switch (node.k) {
    case 'text':
    case 'code':
      return node.text
    case 'br':
      return '\n'
    case 'spoiler':
      return SPOILER_COPY
    case 'mention':
      return `@${node.name}`
    case 'link':
      return inlinePlain(node.kids) + warningOf(node.warnHost)
    default:
      return inlinePlain(node.kids)
  }
}

/**
 * The first four kinds reuse the plain form, escaped and with breaks as elements, so a spoiler's
 * words stay out of the HTML for the same reason as there. The remaining kinds must have an entry
 * in STYLE_TAG.
 */
function nodeHtml(node: BodyInline): string {
  switch (node.k) {
    case 'text':
    case 'br':
    case 'spoiler':
    case 'mention':
      return htmlLines(nodePlain(node))
    case 'code':
      return element('code', escapeHtml(node.text))
    case 'link':
      // The warning stands after the anchor, so it isn't part of the link's own words.
      return (
        element('a', inlineHtml(node.kids), ` href="${escapeHtml(node.href)}"`) + escapeHtml(warningOf(node.warnHost))
      )
    default:
      return element(STYLE_TAG[node.k], inlineHtml(node.kids))
  }
}

const inlinePlain = (nodes: readonly BodyInline[]): string => nodes.map(nodePlain).join('')
const inlineHtml = (nodes: readonly BodyInline[]): string => nodes.map(nodeHtml).join('')

function blockPlain(block: BodyBlock): string {
  switch (block.k) {
    case 'p':
    case 'h':
      return inlinePlain(block.kids)
    case 'pre':
      return codeOf(block.text)
    case 'quote':
      // The empty line between two blocks gets the sign too, which keeps them in one quote: a and
      // b first join as 'a\n\nb', then become '> a\n> \n> b'.
      return `> ${blocksPlain(block.kids).replaceAll('\n', '\n> ')}`
    case 'list': {
      const marker = (index: number) => (block.ordered ? `${block.start + index}. ` : '- ')
      // Later lines of an item are indented by three spaces whatever the marker's width, so
      // further paragraphs and nested lists stay under it. With a start of 3, the second item gets
      // '4. '.
      return block.items.map((item, index) => marker(index) + blocksPlain(item).replaceAll('\n', '\n   ')).join('\n')
    }
    case 'hr':
      return '---'
    default:
      return unreachable(block)
  }
}

function blockHtml(block: BodyBlock): string {
  switch (block.k) {
    case 'p':
      return element('p', inlineHtml(block.kids))
    case 'h':
      // A heading of any level becomes a bold paragraph, so the pasted text doesn't take on the
      // heading sizes of its target.
      return element('p', element('b', inlineHtml(block.kids)))
    case 'pre':
      return element('pre', element('code', escapeHtml(codeOf(block.text))))
    case 'quote':
      return element('blockquote', blocksHtml(block.kids))
    case 'list': {
      const items = block.items.map((item) => element('li', blocksHtml(item))).join('')
      // The attribute is left out for 1, where HTML starts counting anyway.
      return block.ordered
        ? element('ol', items, block.start === 1 ? '' : ` start="${block.start}"`)
        : element('ul', items)
    }
    case 'hr':
      return '<hr>'
    default:
      return unreachable(block)
  }
}

/**
 * Calls blockPlain, which calls back here for quotes and list items, so nesting of any depth is
 * covered. The blank line between blocks is what those two then indent or prefix.
 */
const blocksPlain = (blocks: readonly BodyBlock[]): string => blocks.map(blockPlain).join('\n\n')
const blocksHtml = (blocks: readonly BodyBlock[]): string => blocks.map(blockHtml).join('')

/** For the full text of a long message, await `prepareBody` first. */
export function bodyCopyText(body: string, options?: BodyOptions): CopyText {
  const parsed = parseMessageBody(body, options, treeOf)
  // A body of kind plain is copied as it was typed, and its HTML has no paragraph around it.
  if (parsed.kind === 'plain') return { plain: body, html: htmlLines(body) }
  return { plain: blocksPlain(parsed.blocks), html: blocksHtml(parsed.blocks) }
}

/** For a long message of which only the preview is at hand. */
export function truncatedCopyText(preview: string, options?: BodyOptions): CopyText {
  const { plain, html } = bodyCopyText(preview, options)
  return { plain: `${plain}\n${LONG_COPY_MARKER}`, html: html + italicLine(LONG_COPY_MARKER).html }
}
