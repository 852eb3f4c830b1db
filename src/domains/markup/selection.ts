// What a selection in drawn messages says to the reader.
import { SPOILER_CLASS } from '../../../shared/markup/tree.ts'
import { type CopyText, htmlLines, SPOILER_COPY } from './copy-text.ts'

export const BODY = '.md-content'
const HIDDEN_SPOILER = `.${SPOILER_CLASS}:not(.revealed)`
const NOT_WORDS = '.md-copy, .md-expand, .group-sender-bot'
const BLOCK = new Set(['P', 'DIV', 'LI', 'PRE', 'BLOCKQUOTE', 'H1', 'H2', 'H3', 'H4', 'UL', 'OL'])

/** The text that stands for an element and all that it holds. */
function standInOf(element: Element): string | undefined {
  if (element.matches(HIDDEN_SPOILER)) return SPOILER_COPY
  if (element.matches(NOT_WORDS)) return ''
  if (element.matches('.emoji-anim')) return element.getAttribute('aria-label') ?? ''
  if (element.tagName === 'IMG') return element.getAttribute('alt') ?? ''
  return element.tagName === 'BR' ? '\n' : undefined
}

export function fragmentText(fragment: DocumentFragment): string {
  let text = ''
  function add(node: Node) {
    const words = node instanceof Text ? node.data : node instanceof Element ? standInOf(node) : undefined
    const isBlock = BLOCK.has(node.nodeName)
    if (isBlock && text !== '' && !text.endsWith('\n')) text += '\n'
    if (words === undefined) node.childNodes.forEach(add)
    else text += words
    if (isBlock && !text.endsWith('\n')) text += '\n'
  }
  add(fragment)
  return text.replace(/\n{3,}/g, '\n\n')
}

const wordsIn = (range: Range) => fragmentText(range.cloneContents()).trim()

const visibleText = (range: Range): boolean => wordsIn(range) !== ''

function contentsOf(body: Element): Range {
  const range = body.ownerDocument.createRange()
  range.selectNodeContents(body)
  return range
}

function clampedTo(body: Element, selection: Range): Range {
  const range = contentsOf(body)
  const startsLater = selection.compareBoundaryPoints(Range.START_TO_START, range) > 0
  const endsEarlier = selection.compareBoundaryPoints(Range.END_TO_END, range) < 0
  if (startsLater) range.setStart(selection.startContainer, selection.startOffset)
  if (endsEarlier) range.setEnd(selection.endContainer, selection.endOffset)
  return range
}

/** The words come in a record, since somebody may select the word "all". */
export function coveredPart(selection: Range, body: Element): 'none' | 'all' | { words: string } {
  const covered = clampedTo(body, selection)
  if (covered.collapsed) return 'none'
  const [before, after] = [contentsOf(body), contentsOf(body)]
  before.setEnd(covered.startContainer, covered.startOffset)
  after.setStart(covered.endContainer, covered.endOffset)
  if (!visibleText(before) && !visibleText(after)) return 'all'
  const words = wordsIn(covered)
  return words ? { words } : 'none'
}

/** For a selection in one body that holds a hidden spoiler, where the page's own copy would leave a gap. */
export function spoilerCopyText(selection: Range, body: Element): CopyText | undefined {
  if (![...body.querySelectorAll(HIDDEN_SPOILER)].some((spoiler) => selection.intersectsNode(spoiler))) return undefined
  const isSelected = (other: Element) => selection.intersectsNode(other) && coveredPart(selection, other) !== 'none'
  if ([...body.ownerDocument.querySelectorAll(BODY)].some((other) => other !== body && isSelected(other)))
    return undefined
  const covered = clampedTo(body, selection)
  // A copy of the contents doesn't include the elements around them.
  const plain = covered.commonAncestorContainer.parentElement?.closest(HIDDEN_SPOILER) ? SPOILER_COPY : wordsIn(covered)
  return { plain, html: htmlLines(plain) }
}
