/*
 * Keeps a map of text entries in one encrypted file. Reads are served from a cache that the first
 * successful load fills. A write computes the new map, stores it on disk and only then replaces
 * the cache, so a failed write leaves both views as they were. A file proven bad blocks reads and
 * writes until it is set aside.
 */
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, parseJson } from '../../../shared/json.ts'
import { createChain } from '../../session/chain.ts'
import type { SecretStore } from '../../session/secret-store.ts'
import { deleteStateFile, readStateFile, retryWhileHeld, writeStateFile } from '../../state-file.ts'
import type { StoreChange, VaultStore } from './types.ts'

const STORE_FILE = 'secret-chats.json'
/** The page matches these words. */
const NOT_REMEMBERED = 'secret chats need a remembered login and the OS keychain'
const UNREADABLE = 'the secret chat store is unreadable'

type Entries = ReadonlyMap<string, string>

const isTextEntry = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === 'string'

/** Null when the file is proven bad. Fails when the disk or the keychain can't tell just now. */
async function readEntries(path: string, keychain: SecretStore): Promise<Entries | null> {
  const file = await readStateFile(path)
  if (file.at === 'absent') return new Map()
  if (file.at === 'unreadable') throw new Error(file.error)
  // Not JSON.parse: its error quotes the text, and an error's message reaches the page.
  const outer = parseJson(file.text)
  if (!isRecord(outer) || typeof outer.data !== 'string') return null
  const inner = parseJson((await keychain.decrypt(Buffer.from(outer.data, 'base64'))) ?? '')
  if (!isRecord(inner)) return null
  const entries = Object.entries(inner)
  // One value that isn't text condemns the whole file, rather than silently losing that entry at
  // the next rewrite.
  return entries.every(isTextEntry) ? new Map(entries) : null
}

export function withChanges(entries: Entries, changes: readonly StoreChange[]): Entries {
  // Works on a copy, because the given map is the live cache and the write may still fail. A
  // replaced key keeps its place in the order.
  const next = new Map(entries)
  for (const [key, value] of changes) {
    if (value === null) next.delete(key)
    else next.set(key, value)
  }
  return next
}

/** One encrypted file, read once and then rewritten whole at every change. */
export function createFileStore(folder: string, keychain: SecretStore, isRemembered: () => boolean): VaultStore {
  const path = join(folder, STORE_FILE)
  const chain = createChain()
  let cache: Entries | null = null

  async function load(): Promise<Entries> {
    // A bad file leaves the cache null, so the next call reads the disk again.
    cache ??= await readEntries(path, keychain)
    if (!cache) throw new Error(UNREADABLE)
    return cache
  }

  /** Deleting needs no remembered login: whoever signed in for once can still remove the keys. */
  async function persist(entries: Entries, onlyDeletes: boolean): Promise<void> {
    // Comes before the checks: removing the last entry encrypts nothing and so needs no keychain.
    if (entries.size === 0) return deleteStateFile(path)
    if (!(onlyDeletes || isRemembered()) || !(await keychain.isAvailable())) throw new Error(NOT_REMEMBERED)
    const sealed = await keychain.encrypt(JSON.stringify(Object.fromEntries(entries)))
    await writeStateFile(path, JSON.stringify({ v: 1, data: sealed.toString('base64') }))
  }

  async function write(changes: readonly StoreChange[]): Promise<void> {
    const before = await load()
    const after = withChanges(before, changes)
    // Compares the end results, so setting an equal value or deleting an absent key causes no disk
    // write and can't be refused.
    const changed = changes.filter(([key]) => before.get(key) !== after.get(key))
    if (changed.length === 0) return
    // One new or altered value among the deletions makes this false, and the whole batch then
    // needs a remembered login.
    const onlyDeletes = changed.every(([key]) => !after.has(key))
    await persist(after, onlyDeletes)
    cache = after
  }

  async function setAsideUnreadable(): Promise<void> {
    cache ??= await readEntries(path, keychain)
    // If the read fails because the disk or keychain can't tell, it throws before this line and
    // the file stays. After the rename the cache is still null, so the next load finds no file and
    // starts empty.
    if (!cache) await retryWhileHeld(() => rename(path, `${path}.unreadable`))
  }

  // Two writes started together must not both build on the same cache, or the later one would undo
  // the earlier.
  return {
    get: (key) => chain.run(async () => (await load()).get(key) ?? null),
    keys: () => chain.run(async () => [...(await load()).keys()]),
    write: (changes) => chain.run(() => write(changes)),
    setAsideUnreadable: () => chain.run(setAsideUnreadable),
  }
}
