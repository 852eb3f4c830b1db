// What the dialect adds to a markdown syntax tree, and how to get around in one.
import type { ElementContent, Properties } from 'hast'
import type { Data, Nodes, Paragraph, Parent, Parents, PhrasingContent, Text } from 'mdast'

export const SPOILER_CLASS = 'md-spoiler'
export const MENTION_CLASS = 'md-mention'
/** Of a paragraph that stands close under another one. */
const LINE_CLASS = 'md-line'

/** A node that the renderer draws as a `span` with these attributes. */
interface SpanNode extends Parent {
  type: 'span'
  data: Data & { hName: 'span'; hProperties: Properties }
  children: PhrasingContent[]
}

declare module 'mdast' {
  interface Data {
    hName?: string | undefined
    hProperties?: Properties | undefined
    hChildren?: ElementContent[] | undefined
    /** Of the list that holds the footnotes, behind everything else. */
    isNotes?: true
  }
  interface PhrasingContentMap {
    span: SpanNode
  }
  interface RootContentMap {
    span: SpanNode
  }
}

export const textNode = (value: string): Text => ({ type: 'text', value })

export const paragraph = (children: PhrasingContent[]): Paragraph => ({ type: 'paragraph', children })

export const lineOf = (children: PhrasingContent[]): Paragraph => ({
  ...paragraph(children),
  data: { hProperties: { className: [LINE_CLASS] } },
})

/** What was written for a node that the parser made. */
export const asTyped = ({ position }: Nodes, body: string): string =>
  body.slice(position?.start.offset, position?.end.offset)

export const spanNode = (hProperties: Properties, words: string): SpanNode => ({
  type: 'span',
  data: { hName: 'span', hProperties },
  children: [textNode(words)],
})

export function classesOf(node: Nodes): string[] {
  const classes: unknown = node.data?.hProperties?.className
  if (Array.isArray(classes)) return classes.map(String)
  return typeof classes === 'string' ? classes.split(/\s+/).filter(Boolean) : []
}

const isSpanOf = (className: string) => (node: Nodes) =>
  node.data?.hName === 'span' && classesOf(node).includes(className)

export const isSpoiler = isSpanOf(SPOILER_CLASS)
export const isMention = isSpanOf(MENTION_CLASS)

/** Parents first. Nodes that `visit` puts in the place of the visited one are not visited. */
export function walk(node: Nodes, parent: Parents | undefined, visit: (node: Nodes, parent?: Parents) => void) {
  visit(node, parent)
  if ('children' in node) for (const child of [...node.children]) walk(child, node, visit)
}

/** The deepest nodes first. What `replace` returns is not replaced again. */
export function replaceEach(parent: Nodes, replace: (node: Nodes, parent: Parents) => Nodes | Nodes[]): void {
  if (!('children' in parent)) return
  for (const child of parent.children) replaceEach(child, replace)
  Object.assign(parent, { children: parent.children.flatMap((child: Nodes) => replace(child, parent)) })
}

/** The nodes of a text in which each of the ascending ranges becomes a node of its own; none without a range. */
export function cutAround<Range extends { start: number; end: number }>(
  value: string,
  ranges: readonly Range[],
  nodeOf: (range: Range) => PhrasingContent,
): PhrasingContent[] | undefined {
  if (ranges.length === 0) return undefined
  const between = (from = 0, to = value.length) => (from < to ? [textNode(value.slice(from, to))] : [])
  const pieces = ranges.flatMap((range, index) => [...between(ranges[index - 1]?.end, range.start), nodeOf(range)])
  return [...pieces, ...between(ranges.at(-1)?.end)]
}
