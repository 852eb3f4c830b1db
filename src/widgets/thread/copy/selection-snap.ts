// A drag may start anywhere in a thread, but only the words of messages stay selected.
import { type RefObject, useEffect } from 'react'
import { fragmentText } from '../../../domains/markup/index.ts'
import { listen } from '../../../ground/ui/overlay/index.ts'

const BODY = '.md-content'
const EDITABLE = '[contenteditable]:not([contenteditable="false"])'
const EDITOR = `${EDITABLE}, textarea, input`

const closest = (node: Node, selector: string) =>
  (node instanceof Element ? node : node.parentElement)?.closest(selector) ?? null

const bodyOf = (node: Node) => closest(node, BODY)
const inEditor = (node: Node) => closest(node, EDITOR) !== null
const isBody = (unit: Element) => unit.matches(BODY)

/** The bodies that the range touches; a row without a body counts whole. */
function coveredUnits(scroller: Element, range: Range): Element[] {
  const touched = (element: Element) => range.intersectsNode(element)
  const rows = [...scroller.querySelectorAll('[data-mid]')]
  if (rows.length === 0) return [...scroller.querySelectorAll(BODY)].filter(touched)
  return rows.filter(touched).flatMap((row) => {
    if (row.querySelector(EDITABLE)) return []
    const body = row.querySelector(BODY)
    return touched(body ?? row.querySelector('.group-msg-content, .group-msg-blocked') ?? row) ? (body ?? row) : []
  })
}

function snapSelectionToBodies(scroller: Element, selection: Selection | null): void {
  if (!selection?.rangeCount || selection.isCollapsed) return
  const { anchorNode, anchorOffset, focusNode } = selection
  if (!anchorNode || !focusNode || inEditor(anchorNode)) return
  if (!scroller.contains(anchorNode) && !scroller.contains(focusNode)) return
  const range = selection.getRangeAt(0)
  const { startContainer, startOffset, endContainer, endOffset } = range
  if (bodyOf(startContainer) && bodyOf(endContainer)) return

  const units = coveredUnits(scroller, range)
  const first = units[0]
  const last = units.at(-1)
  if (!first || !last || (units.length < 2 && !isBody(first))) {
    selection.collapseToEnd()
    return
  }

  const start: [Node, number] = bodyOf(startContainer) ? [startContainer, startOffset] : [first, 0]
  const end: [Node, number] = bodyOf(endContainer) ? [endContainer, endOffset] : [last, last.childNodes.length]
  if (anchorNode === endContainer && anchorOffset === endOffset) selection.setBaseAndExtent(...end, ...start)
  else selection.setBaseAndExtent(...start, ...end)

  if (units.every(isBody) && !fragmentText(selection.getRangeAt(0).cloneContents()).trim()) selection.collapseToEnd()
}

export function useSelectionSnap(scrollerRef: RefObject<Element | null>): void {
  useEffect(() => {
    const snap = () => scrollerRef.current && snapSelectionToBodies(scrollerRef.current, document.getSelection())
    return listen(document, 'mouseup', snap, true)
  }, [scrollerRef])
}
