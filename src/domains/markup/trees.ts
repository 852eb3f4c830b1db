// Some bodies keep the parser busy for minutes, so all but the quick ones are parsed by a worker that can be ended.

import type { Root } from 'mdast'
import { isQuickToParse, mustStayPlain } from '../../../shared/markup/guards.ts'
import { syntaxTree } from '../../../shared/markup/syntax-tree.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { askedWorker } from './asked-worker.ts'
import { createRecent } from './recent.ts'

/** Many times what the longest honest body takes. */
const PARSE_TIMEOUT_MS = 4000
const COLOUR_TIMEOUT_MS = 1500
const MAX_COLOURED_HERE = 6000
const KEPT_BODY_CHARS = 1_000_000
const NO_TREE = 'null'

/** As JSON, so that each reader gets a tree of its own to change. */
const trees = createRecent<string>(KEPT_BODY_CHARS)
let queue: Promise<void> = Promise.resolve()

// Behind the bodies that still wait for the worker.
forgetAtSignOut(() => {
  queue = queue.then(trees.clear)
})

// Inline: a page that is a file may not start a worker from another file everywhere.
const parse = askedWorker(() => import('./parse-worker.ts?worker&inline'), PARSE_TIMEOUT_MS)
const colour = askedWorker(() => import('./colour-worker.ts?worker&inline'), COLOUR_TIMEOUT_MS)

/** Finding the colours of some texts takes seconds, and grows with the square of their length. */
export const isColouredByWorker = (body: string): boolean => body.length > MAX_COLOURED_HERE && /```|~~~/.test(body)

async function treeFromWorkers(body: string): Promise<string> {
  const tree = await parse(body).catch((error: unknown) => {
    console.warn('a message is shown as plain text: parsing failed', error)
    return NO_TREE
  })
  if (tree === NO_TREE || !isColouredByWorker(body)) return tree
  return colour(tree).catch((error: unknown) => {
    console.warn('code stays without colours', error)
    return tree
  })
}

/** True when drawing or copying the body won't keep the page waiting for the parser. */
export const isBodyPrepared = (body: string): boolean =>
  isQuickToParse(body) || trees.get(body) !== undefined || mustStayPlain(body)

/** Resolves once `isBodyPrepared` holds. Never rejects. */
export function prepareBody(body: string): Promise<void> {
  if (isBodyPrepared(body)) return Promise.resolve()
  queue = queue.then(async () => {
    if (!isBodyPrepared(body)) trees.set(body, await treeFromWorkers(body))
  })
  return queue
}

/** Parses on the spot what wasn't prepared. Null for a body that is shown as it was written. */
export function treeOf(body: string): Root | null {
  const prepared = trees.get(body)
  return prepared === undefined ? syntaxTree(body) : JSON.parse(prepared)
}
