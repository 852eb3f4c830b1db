// What the composer's formatting buttons and shortcuts do to its text.

/** `start` is not after `end`; they are equal for a caret. */
export interface MarkupSelection {
  text: string
  start: number
  end: number
}

const FENCE = '```'

/**
 * The selection still covers the same words afterwards, so a second action can wrap them again.
 */
function wrap({ text, start, end }: MarkupSelection, prefix: string, suffix = prefix): MarkupSelection {
  return {
    text: text.slice(0, start) + prefix + text.slice(start, end) + suffix + text.slice(end),
    start: start + prefix.length,
    end: end + prefix.length,
  }
}

function prefixLines({ text, start, end }: MarkupSelection, prefix: string): MarkupSelection {
  // On the first line lastIndexOf gives -1, which makes the start 0.
  const lineStart = text.slice(0, start).lastIndexOf('\n') + 1
  // A selection that ends just after a line break also prefixes the line that follows, as the
  // break itself is in the region.
  const region = prefix + text.slice(lineStart, end).replaceAll('\n', `\n${prefix}`)
  return { text: text.slice(0, lineStart) + region + text.slice(end), start: lineStart, end: lineStart + region.length }
}

/** A fence counts only on a line of its own. */
function fence(selection: MarkupSelection): MarkupSelection {
  // A missing neighbour counts as a line break, so a fence at either end of the text gets no extra
  // empty line.
  const breakAt = (index: number) => ((selection.text[index] ?? '\n') === '\n' ? '' : '\n')
  return wrap(selection, `${breakAt(selection.start - 1)}${FENCE}\n`, `\n${FENCE}${breakAt(selection.end)}`)
}

function link({ text, start, end }: MarkupSelection): MarkupSelection {
  const head = `${text.slice(0, start)}[${text.slice(start, end) || 'text'}](`
  // Selects the placeholder address, so that typing or pasting replaces it.
  return { text: `${head}url)${text.slice(end)}`, start: head.length, end: head.length + 'url'.length }
}

const wrapIn = (marker: string) => (selection: MarkupSelection) => wrap(selection, marker)

export const MARKUP_ACTIONS = {
  bold: wrapIn('**'),
  italic: wrapIn('*'),
  underline: wrapIn('__'),
  strike: wrapIn('~~'),
  code: wrapIn('`'),
  codeblock: fence,
  spoiler: wrapIn('||'),
  quote: (selection) => prefixLines(selection, '> '),
  link,
} as const satisfies Record<string, (selection: MarkupSelection) => MarkupSelection>

export type MarkupActionId = keyof typeof MARKUP_ACTIONS

export function inFencedBlock(text: string, caret: number): boolean {
  const lines = text.slice(0, caret).split('\n')
  // Fence lines open and close in turn, so an odd number before the caret means that one is still
  // open: one gives true, two give false.
  return lines.filter((line) => line.startsWith(FENCE)).length % 2 === 1
}
