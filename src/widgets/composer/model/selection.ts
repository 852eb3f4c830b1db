// Between offsets in the composer's text and the editor's own positions.
import {
  $createRangeSelection,
  $getRoot,
  $getSelection,
  $isDecoratorNode,
  $isNodeSelection,
  $isParagraphNode,
  $isRangeSelection,
  $isTextNode,
  $setSelection,
  type LexicalNode,
  type ParagraphNode,
  type PointType,
} from 'lexical'
import { isRightToLeft } from '../../../../shared/bidi.ts'
import type { MarkupSelection } from '../../../domains/markup/index.ts'

export type OffsetPair = readonly [anchor: number, focus: number]

/** The document is this one paragraph. */
export function $paragraph(): ParagraphNode | null {
  const first = $getRoot().getFirstChild()
  return $isParagraphNode(first) ? first : null
}

export const lenOf = (child: LexicalNode): number => child.getTextContentSize()

function absOffset(paragraph: ParagraphNode, point: PointType): number {
  const isOnParagraph = point.key === paragraph.getKey()
  let offset = 0
  for (const [at, child] of paragraph.getChildren().entries()) {
    if (isOnParagraph && at === point.offset) break
    if (child.getKey() === point.key) return offset + (point.type === 'text' ? point.offset : 0)
    offset += lenOf(child)
  }
  return offset
}

/** Null unless a caret or a stretch of text is selected. */
export function $offsetPair(paragraph: ParagraphNode): OffsetPair | null {
  const selection = $getSelection()
  if (!$isRangeSelection(selection)) return null
  const anchor = absOffset(paragraph, selection.anchor)
  return [anchor, selection.isCollapsed() ? anchor : absOffset(paragraph, selection.focus)]
}

export function $selectionOffsets(): MarkupSelection | null {
  const paragraph = $paragraph()
  const pair = paragraph && $offsetPair(paragraph)
  return pair && { text: $getRoot().getTextContent(), start: Math.min(...pair), end: Math.max(...pair) }
}

/** In a text where there is one, the earlier of two; never inside a pill or an emoji. */
function placePoint(point: PointType, paragraph: ParagraphNode, wanted: number) {
  const children = paragraph.getChildren()
  let left = Math.max(0, wanted)
  for (const [at, child] of children.entries()) {
    const length = lenOf(child)
    if ($isTextNode(child) && (left <= length || at === children.length - 1)) {
      return point.set(child.getKey(), Math.min(left, length), 'text')
    }
    if (left < length) return point.set(paragraph.getKey(), left <= length / 2 ? at : at + 1, 'element')
    left -= length
  }
  point.set(paragraph.getKey(), children.length, 'element')
}

export function selectRange(paragraph: ParagraphNode, anchor: number, focus: number): void {
  const selection = $createRangeSelection()
  placePoint(selection.anchor, paragraph, anchor)
  placePoint(selection.focus, paragraph, focus)
  // With another style than its run's, the next key would split that run.
  const run = selection.anchor.getNode()
  if ($isTextNode(run)) {
    selection.setFormat(run.getFormat())
    selection.setStyle(run.getStyle())
  }
  $setSelection(selection)
}

/** The pills and emoji that are selected as a whole. */
export function $selectedNodes(): LexicalNode[] {
  const selection = $getSelection()
  return $isNodeSelection(selection) ? selection.getNodes() : []
}

const lineText = (children: readonly LexicalNode[]) =>
  children.map((child) => ($isDecoratorNode(child) ? '' : child.getTextContent())).join('')

/** Whether the line of the caret, or of the selected pill, reads from right to left. The names in pills don't count. */
export function $isLineRightToLeft(): boolean {
  const selection = $getSelection()
  const caret = $isRangeSelection(selection) ? selection.focus : null
  const node = caret ? caret.getNode() : $selectedNodes()[0]
  const at = $isParagraphNode(node) ? caret?.offset : node?.getIndexWithinParent()
  const children = $paragraph()?.getChildren() ?? []
  const [before = ''] = lineText(children.slice(0, at)).split('\n').slice(-1)
  const [after = ''] = lineText(children.slice(at)).split('\n')
  return isRightToLeft(before + after)
}

export function $escapeNodeSelection(forward: boolean): boolean {
  const node = $selectedNodes().at(forward ? -1 : 0)
  if (forward) node?.selectNext(0, 0)
  else node?.selectPrevious()
  return node !== undefined
}

/**
 * For the moment before an insertion. Chromium has no place between an empty line and a pill, and would insert on the line
 * above; the editor goes by its own selection once that is dirty.
 */
export function $keepPlace(): false {
  $escapeNodeSelection(true)
  const selection = $getSelection()
  if ($isRangeSelection(selection) && selection.anchor.type === 'element') selection.dirty = true
  return false
}

export function $removeNodeSelection(): boolean {
  const nodes = $selectedNodes()
  $escapeNodeSelection(false)
  for (const node of nodes) node.remove()
  return nodes.length > 0
}
