// Some bodies keep the parser busy for minutes, so all but the quick ones are parsed by a worker that can be ended.

import type { Root } from 'mdast'
import { isQuickToParse, mustStayPlain } from '../../../shared/markup/guards.ts'
import { syntaxTree } from '../../../shared/markup/syntax-tree.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { createRecent } from './recent.ts'

/** Many times what the longest honest body takes. */
const PARSE_TIMEOUT_MS = 4000
const KEPT_BODY_CHARS = 1_000_000
const NO_TREE = 'null'

/** As JSON, so that each reader gets a tree of its own to change. */
const trees = createRecent<string>(KEPT_BODY_CHARS)
let worker: Worker | undefined
let queue: Promise<void> = Promise.resolve()

// Behind the bodies that still wait for the worker.
forgetAtSignOut(() => {
  queue = queue.then(trees.clear)
})

async function parseInWorker(body: string): Promise<string> {
  // Inline: a page that is a file may not start a worker from another file everywhere.
  worker ??= new (await import('./parse-worker.ts?worker&inline')).default()
  const busy = worker
  let timer: ReturnType<typeof setTimeout> | undefined
  return new Promise<string>((resolve, reject) => {
    timer = setTimeout(() => reject(new Error('took too long')), PARSE_TIMEOUT_MS)
    busy.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
    busy.onerror = ({ message }) => reject(new Error(message))
    busy.postMessage(body)
  }).finally(() => clearTimeout(timer))
}

function giveUp(error: unknown): string {
  console.warn('a message is shown as plain text: parsing failed', error)
  worker?.terminate()
  worker = undefined
  return NO_TREE
}

/** True when drawing or copying the body won't keep the page waiting for the parser. */
export const isBodyPrepared = (body: string): boolean =>
  isQuickToParse(body) || trees.get(body) !== undefined || mustStayPlain(body)

/** Resolves once `isBodyPrepared` holds. Never rejects. */
export function prepareBody(body: string): Promise<void> {
  if (isBodyPrepared(body)) return Promise.resolve()
  queue = queue.then(async () => {
    if (!isBodyPrepared(body)) trees.set(body, await parseInWorker(body).catch(giveUp))
  })
  return queue
}

/** Parses on the spot what wasn't prepared. Null for a body that is shown as it was written. */
export function treeOf(body: string): Root | null {
  const prepared = trees.get(body)
  return prepared === undefined ? syntaxTree(body) : JSON.parse(prepared)
}
