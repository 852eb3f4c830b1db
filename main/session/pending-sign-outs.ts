import type { Clock } from '../../shared/clock.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { createChain } from './chain.ts'

export const PENDING_SIGN_OUT_MAX_AGE_MS = 30 * 24 * 3_600_000
export const PENDING_SIGN_OUT_POST_TIMEOUT_MS = 15_000
const MAX_ENTRIES = 4

export interface SignOut {
  serverUrl: string
  token: string
}

interface Entry extends SignOut {
  at: number
}

/** Holds the queue's text; null means no queue. Both calls fail when the store can't be reached. */
export interface QueueStore {
  read(): Promise<string | null>
  write(text: string | null): Promise<void>
}

/** The server's HTTP status, 0 without an answer, or "refused" for an address that may not be used. */
export type PostResult = number | 'refused'
export type PostLogout = (serverUrl: string, token: string) => Promise<PostResult>

export function memoryQueueStore(): QueueStore {
  let held: string | null = null
  return {
    read: async () => held,
    async write(text) {
      held = text
    },
  }
}

const isEntry = (value: unknown): value is Entry =>
  isRecord(value) &&
  typeof value.serverUrl === 'string' &&
  typeof value.token === 'string' &&
  value.token !== '' &&
  Number.isFinite(value.at)

function parseEntries(text: string | null): Entry[] {
  const list = parseJson(text ?? '')
  return Array.isArray(list) ? list.filter(isEntry).slice(-MAX_ENTRIES) : []
}

const expired = (entry: Entry, now: number) => now - entry.at >= PENDING_SIGN_OUT_MAX_AGE_MS

const prune = (list: Entry[], now: number) => list.filter((entry) => !expired(entry, now)).slice(-MAX_ENTRIES)

const signOutSettled = (result: PostResult) => result === 'refused' || (result >= 200 && result < 300)

/** Sign-outs that the server has yet to hear of: written down before the post, forgotten once it is settled. */
export class PendingSignOuts {
  readonly #store: QueueStore
  readonly #post: PostLogout
  readonly #clock: Clock
  readonly #chain = createChain()
  readonly #inFlight = new Map<string, Promise<boolean>>()
  #flushing: Promise<number> | null = null

  constructor(store: QueueStore, post: PostLogout, clock: Clock) {
    this.#store = store
    this.#post = post
    this.#clock = clock
  }

  /** False when the store failed, so that no retry will find the entry. */
  record({ serverUrl, token }: SignOut): Promise<boolean> {
    return this.#chain.run(async () => {
      const now = this.#clock.now()
      const others = (await this.#load()).filter((entry) => entry.token !== token)
      return this.#save(prune([...others, { serverUrl, token, at: now }], now))
    })
  }

  /** True when the server settled it. A token that is already on its way isn't posted twice. */
  signOut(signOut: SignOut): Promise<boolean> {
    const { token } = signOut
    const running = this.#inFlight.get(token) ?? this.#settle(signOut).finally(() => this.#inFlight.delete(token))
    this.#inFlight.set(token, running)
    return running
  }

  /** Fails when the store can't be read. */
  holds(token: string): Promise<boolean> {
    return this.#chain.run(async () => parseEntries(await this.#store.read()).some((entry) => entry.token === token))
  }

  /** Tries every entry again and returns how many were settled. Callers at the same time share one run. */
  flush(): Promise<number> {
    this.#flushing ??= this.#retryAll().finally(() => {
      this.#flushing = null
    })
    return this.#flushing
  }

  isBusy(): boolean {
    return this.#chain.isBusy()
  }

  /** Waits for the store, never for the server. */
  settled(): Promise<void> {
    return this.#chain.settled()
  }

  async #retryAll(): Promise<number> {
    let count = 0
    // Expired entries too: each gets a last post before it is pruned.
    for (const entry of await this.#chain.run(() => this.#load())) {
      if (!this.#inFlight.has(entry.token) && (await this.signOut(entry))) count++
    }
    await this.#keep((list) => prune(list, this.#clock.now()))
    return count
  }

  async #settle(signOut: SignOut): Promise<boolean> {
    if (!signOutSettled(await this.#attempt(signOut))) return false
    await this.#keep((list) => list.filter((entry) => entry.token !== signOut.token))
    return true
  }

  #attempt({ serverUrl, token }: SignOut): Promise<PostResult> {
    return new Promise((resolve) => {
      const cancel = this.#clock.after(PENDING_SIGN_OUT_POST_TIMEOUT_MS, () => resolve(0))
      this.#post(serverUrl, token)
        .then(resolve, () => resolve(0))
        .finally(cancel)
    })
  }

  /** Leaves alone a store that can't be read, and one in which nothing changes. */
  #keep(choose: (list: Entry[]) => Entry[]): Promise<void> {
    return this.#chain.run(async () => {
      const text = await this.#store.read().catch(() => null)
      const kept = choose(parseEntries(text))
      if (text !== null && JSON.stringify(kept) !== text) await this.#save(kept)
    })
  }

  #load(): Promise<Entry[]> {
    return this.#store.read().then(parseEntries, () => [])
  }

  #save(list: Entry[]): Promise<boolean> {
    return this.#store.write(list.length > 0 ? JSON.stringify(list) : null).then(
      () => true,
      () => false,
    )
  }
}
