// Of a text with thousands of lines, only those near the screen are laid out.
import type { Element, ElementContent, Root, Text } from 'hast'
import { replaceTexts } from './replace-texts.ts'

/** Up to 200 lines, as in content.css. */
const STRETCH = /(?:[^\n]*\n){1,200}|[^\n]+/g
/**
 * A message can only hold more when most of its lines are too short to wrap. The height of others isn't known before they
 * are laid out, and the thread would jump under a reader who scrolls up.
 */
const MAX_STRETCHES_AT_ONCE = 20

/** One, when the whole text may be laid out at once. */
export function stretchesOf(text: string): string[] {
  const stretches = text.match(STRETCH) ?? []
  return stretches.length > MAX_STRETCHES_AT_ONCE ? stretches : [text]
}

const textOf = (value: string): Text => ({ type: 'text', value })

const stretch = (lines: string): Element => ({
  type: 'element',
  tagName: 'span',
  properties: { className: ['md-stretch'] },
  children: [textOf(lines)],
})

/** The first line and the last may share theirs with what stands beside the text. */
function stretched(text: Text): ElementContent[] {
  const { value } = text
  const [start, end] = [value.indexOf('\n') + 1, value.lastIndexOf('\n') + 1]
  const stretches = stretchesOf(value.slice(start, end))
  if (stretches.length === 1) return [text]
  return [textOf(value.slice(0, start)), ...stretches.map(stretch), textOf(value.slice(end))]
}

export const rehypeStretches = () => (root: Root) => replaceTexts(root, stretched)
