import type { Element, Root } from 'hast'

const LAYS_OUT_BLOCKS = new Set(['blockquote', 'ul', 'ol', 'li'])

function dropAddedLineFeeds(parent: Root | Element) {
  const holdsBlocks = parent.type === 'root' || LAYS_OUT_BLOCKS.has(parent.tagName)
  let afterBreak = false
  for (const child of parent.children) {
    if (child.type === 'text' && child.value === '\n' && (holdsBlocks || afterBreak)) child.value = ''
    if (child.type === 'element') dropAddedLineFeeds(child)
    afterBreak = child.type === 'element' && child.tagName === 'br'
  }
}

/** The renderer puts line feeds between blocks and after each `br`, which would be shown and copied. */
export const rehypeTypedBreaks = () => dropAddedLineFeeds
