import type { Nodes, Root } from 'mdast'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { keepShown, showsNothing } from './shown.ts'

/** Well above the deepest lists that the guards let through, and far below what exhausts the stack. */
const MAX_TREE_DEPTH = 120

const parser = unified().use(remarkParse).use(remarkGfm)
const parse = (text: string): Root => parser.parse(text)

const isDeeperThan = (node: Nodes, depth: number): boolean =>
  depth < 0 || ('children' in node && node.children.some((child) => isDeeperThan(child, depth - 1)))

/** What a message shows, before the dialect. Null when the body must be shown as it was written. */
export function syntaxTree(body: string): Root | null {
  try {
    const tree = parse(body)
    if (isDeeperThan(tree, MAX_TREE_DEPTH)) return null
    keepShown(tree, body, parse)
    return showsNothing(tree) ? null : tree
  } catch {
    return null // the parser ran out of stack
  }
}
