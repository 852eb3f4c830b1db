import type { Nodes, Root } from 'mdast'
import { type BodyOptions, remarkHalvesk, remarkMention } from './dialect.ts'
import { isPlainText, mustStayPlain } from './guards.ts'
import { type BodyBlock, normalizeBlocks } from './normalize.ts'
import { syntaxTree } from './syntax-tree.ts'
import { walk } from './tree.ts'

/** A richly formatted document of the greatest length weighs about 2500. */
const MAX_ELEMENTS = 4000
/** In elements, where it isn't one: a code block is measured and has buttons, and lists nest. */
const WEIGHT: Partial<Record<Nodes['type'], number>> = { text: 0, code: 15, list: 4 }

/** Drawing can't be handed to a worker, so its work is bounded instead. */
function isTooHeavy(tree: Root): boolean {
  let elements = 0
  walk(tree, undefined, ({ type }) => {
    elements += WEIGHT[type] ?? 1
  })
  return elements > MAX_ELEMENTS
}

/**
 * The one tree of what a message shows, for drawing and for copying. Null when that is the body as it was written.
 * `treeOf` lets a caller that has parsed the body before hand in a copy of that tree.
 */
export function messageTree(body: string, options: BodyOptions = {}, treeOf = syntaxTree): Root | null {
  const tree = treeOf(body)
  if (!tree) return null
  remarkHalvesk()(tree, body)
  remarkMention(options)(tree)
  return isTooHeavy(tree) ? null : tree
}

type ParsedBody = { kind: 'plain'; text: string } | { kind: 'md'; blocks: BodyBlock[] }

export function parseMessageBody(body: string, options: BodyOptions = {}, treeOf = syntaxTree): ParsedBody {
  const isPlain = isPlainText(body, Boolean(options.mentions?.length)) || mustStayPlain(body)
  const tree = isPlain ? null : messageTree(body, options, treeOf)
  return tree ? { kind: 'md', blocks: normalizeBlocks(tree.children) } : { kind: 'plain', text: body }
}
