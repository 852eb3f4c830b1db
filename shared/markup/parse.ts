import { type BodyOptions, remarkHalvesk, remarkMention } from './dialect.ts'
import { isPlainText, mustStayPlain } from './guards.ts'
import { type BodyBlock, isEmptyBlock, normalizeBlocks } from './normalize.ts'
import { syntaxTree } from './syntax-tree.ts'

type ParsedBody = { kind: 'plain'; text: string } | { kind: 'md'; blocks: BodyBlock[] }

/** `treeOf` lets a caller that has parsed the body before hand in a copy of that tree. */
export function parseMessageBody(body: string, options: BodyOptions = {}, treeOf = syntaxTree): ParsedBody {
  const plain: ParsedBody = { kind: 'plain', text: body }
  if (isPlainText(body, Boolean(options.mentions?.length)) || mustStayPlain(body)) return plain
  const tree = treeOf(body)
  if (!tree) return plain

  remarkHalvesk()(tree, body)
  remarkMention(options)(tree)
  const blocks = normalizeBlocks(tree.children).filter((block) => !isEmptyBlock(block))
  return blocks.length > 0 ? { kind: 'md', blocks } : plain
}
