// Links and footnotes whose addresses and words stand elsewhere in the body.
import type { Definition, FootnoteDefinition, List, Nodes, PhrasingContent, Root } from 'mdast'
import { SPOILER_MARKER } from './dialect.ts'
import { urlTransform } from './links.ts'
import { asTyped, lineOf, replaceEach, textNode, walk } from './tree.ts'

type Target = Definition | FootnoteDefinition

const isNote = (node: Nodes) => node.type === 'footnoteDefinition'
const isTarget = (node: Nodes): node is Target => node.type === 'definition' || isNote(node)

/** Notes and links are named apart. */
const nameOf = (node: Nodes) =>
  'identifier' in node ? `${node.type.startsWith('footnote') ? '^' : ''}${node.identifier}` : ''

/** Of two with one name the first counts. "[Anna]: ok" has no address, so it is nobody's target. */
function targetsIn(tree: Root): Map<string, Target> {
  const targets = new Map<string, Target>()
  walk(tree, undefined, (node) => {
    if (!isTarget(node) || targets.has(nameOf(node))) return
    if (node.type === 'footnoteDefinition' || urlTransform(node.url)) targets.set(nameOf(node), node)
  })
  return targets
}

/** In the order of the first references. A note counts only if the text leads to it, and may lead to others. */
function usedTargets(tree: Root, targets: Map<string, Target>): Set<Target> {
  const used = new Set<Target>()
  const follow = (node: Nodes) => {
    if (isTarget(node)) return
    const target = targets.get(nameOf(node))
    if (target) used.add(target)
    if ('children' in node) for (const child of node.children) follow(child)
  }
  follow(tree)
  for (const target of used) if ('children' in target) target.children.forEach(follow)
  return used
}

const MAY_LINK = /:\/\/|www\.|@/i

/** "[ticket]: https://a.example" still leads to its address when nothing refers to it. */
function withLinks(typed: string, parse: (text: string) => Root): PhrasingContent[] {
  if (typed.includes(SPOILER_MARKER)) return [textNode(typed)] // a link would leave the spoiler open
  return typed.split(/(?<=\s|\][(:])/).flatMap((word) => {
    const [block] = MAY_LINK.test(word) ? parse(word).children : []
    const found = block?.type === 'paragraph' ? block.children : []
    const isAddress = found.some(({ type }) => type === 'link') && found.every(({ type }) => /^(text|link)$/.test(type))
    if (!isAddress) return textNode(word)
    // Their positions are those in the word, not in the body.
    return [...found.map((node) => ({ ...node, position: undefined })), textNode(word.slice(word.trimEnd().length))]
  })
}

const listOf = (notes: readonly FootnoteDefinition[]): List => ({
  type: 'list',
  ordered: true,
  data: { isNotes: true },
  children: notes.map(({ children }) => ({ type: 'listItem', children })),
})

/** Puts links in the place of references, and the footnotes at the end. What nothing refers to stays as it was typed. */
export function resolveReferences(tree: Root, body: string, parse: (text: string) => Root): void {
  const targets = targetsIn(tree)
  const used = usedTargets(tree, targets)
  const notes = [...used].filter(isNote)
  const numbers = new Map(notes.map((note, index) => [nameOf(note), index + 1]))

  replaceEach(tree, (node) => {
    if (isTarget(node)) return used.has(node) ? [] : lineOf(withLinks(asTyped(node, body), parse))
    if (node.type === 'footnoteReference') return textNode(`[${numbers.get(nameOf(node))}]`)
    if (node.type !== 'linkReference' && node.type !== 'imageReference') return node
    const target = targets.get(nameOf(node))
    if (target?.type !== 'definition') return textNode(asTyped(node, body))
    return node.type === 'linkReference' ? { type: 'link', url: target.url, children: node.children } : []
  })
  if (notes.length > 0) tree.children.push(listOf(notes))
}
