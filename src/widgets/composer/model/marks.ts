// What is drawn over the text without changing the editor's nodes.
import { $isTextNode, type LexicalEditor } from 'lexical'
import { $paragraph, $selectedNodes, lenOf } from './selection.ts'

let overflowHighlight: Highlight | undefined

/** One for the page, with at most one range for each composer. */
function overflowRegistry(): Highlight | null {
  if (typeof Highlight === 'undefined') return null
  if (!overflowHighlight) {
    overflowHighlight = new Highlight()
    CSS.highlights.set('composer-overflow', overflowHighlight)
  }
  return overflowHighlight
}

function $overflowDomRange(editor: LexicalEditor, fitsAt: number): Range | null {
  const paragraph = $paragraph()
  const drawnParagraph = paragraph && editor.getElementByKey(paragraph.getKey())
  if (!drawnParagraph) return null

  let left = fitsAt
  for (const child of paragraph.getChildren()) {
    if (left >= lenOf(child)) {
      left -= lenOf(child)
      continue
    }
    const element = editor.getElementByKey(child.getKey())
    if (!element) return null
    const text = $isTextNode(child) && document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()
    const range = document.createRange()
    range.selectNodeContents(drawnParagraph)
    if (text instanceof Text) range.setStart(text, Math.min(left, text.length))
    else range.setStartBefore(element)
    return range
  }
  return null
}

export function createMarks(editor: LexicalEditor) {
  let overflow: Range | null = null
  let selected: (HTMLElement | null)[] = []

  function clear() {
    if (overflow) overflowRegistry()?.delete(overflow)
    for (const element of selected) element?.removeAttribute('data-selected')
  }

  /** Marks the text from `fitsAt` on as too long, and a pill or emoji that is selected as a whole. */
  function $draw(fitsAt: number | null) {
    clear()
    overflow = fitsAt === null ? null : $overflowDomRange(editor, fitsAt)
    if (overflow) overflowRegistry()?.add(overflow)
    selected = $selectedNodes().map((node) => editor.getElementByKey(node.getKey()))
    for (const element of selected) element?.setAttribute('data-selected', '')
  }

  return { $draw, clear }
}
