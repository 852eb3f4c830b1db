// Answers each syntax tree, as JSON, with one whose code has its colours.
import type { Element, ElementContent, Root as Page } from 'hast'
import type { Code, Root } from 'mdast'
import rehypeHighlight from 'rehype-highlight'
import { unified } from 'unified'
import { walk } from '../../../shared/markup/tree.ts'

/** Some 4000 coloured words: drawing more would hold up the page. */
const MAX_ADDED_CHARS = 700_000

const highlighter = unified().use(rehypeHighlight, { detect: false })

const element = (tagName: string, className: string[], children: ElementContent[]): Element => ({
  type: 'element',
  tagName,
  properties: { className },
  children,
})

/**
 * The highlighter looks for a code element inside a pre, with the language in its class, so the
 * node is dressed up as such a page. It changes that page in place, and hChildren makes the later
 * conversion to HTML use the coloured spans.
 */
function colour(node: Code) {
  const code = element('code', [`language-${node.lang}`], [{ type: 'text', value: `${node.value}\n` }])
  const page: Page = { type: 'root', children: [element('pre', [], [code])] }
  highlighter.runSync(page)
  node.data = { hChildren: code.children }
}

addEventListener('message', ({ data }: MessageEvent<string>) => {
  const tree: Root = JSON.parse(data)
  walk(tree, undefined, (node) => node.type === 'code' && node.lang && colour(node))
  const answer = JSON.stringify(tree)
  // When colours add too much, the question itself goes back: still a valid tree, only without
  // colours.
  postMessage(answer.length - data.length > MAX_ADDED_CHARS ? data : answer)
})

postMessage('ready')
