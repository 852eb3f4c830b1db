import type { ChatMessage, ServerFrameOf } from '../../../../../shared/frames/index.ts'
import { REPLY_MS } from '../../identity/replies.ts'
import { upsertRows } from '../rows.ts'
import type { SecretRow, SecretThreadState } from '../state.ts'
import { Subject } from '../subject.ts'

type Oldest = Pick<ChatMessage, 'id' | 'ts'>

const pageRequest = (withUserId: string, oldest?: Oldest) =>
  ({
    type: 'dm-history-req',
    secret: true,
    withUserId,
    ...(oldest && { before: oldest.ts, beforeId: oldest.id }),
  }) as const

const pageKey = (peerId: string, before: number | undefined) => `${peerId}\0${before}`

/** A newest page lists all rows from its oldest on. Earlier ones stay if it reaches back to what was held unbroken. */
function precedes({ messages, hasMore }: ServerFrameOf<'dm-history'>, { staleUpTo }: SecretThreadState) {
  const oldestTs = Math.min(...messages.map(({ ts }) => ts))
  const joins = hasMore === true && oldestTs <= (staleUpTo ?? Infinity)
  return ({ ts }: SecretRow) => joins && ts < oldestTs
}

/** The pages of the threads' history. */
export class Pages extends Subject {
  readonly openPeers = new Set<string>()
  /** How many answers are due that no thread asked for. */
  readonly #asides = new Map<string, number>()

  open(peerId: string): void {
    const { dms } = this
    if (!dms.gen || !dms.enabled) return
    this.openPeers.add(peerId)
    void dms.chains.refresh(peerId)
    dms.threads.set(peerId, { loading: true })
    if (dms.isReady) this.requestNewest(peerId)
  }

  reloadOpen(): void {
    for (const peerId of this.openPeers) this.requestNewest(peerId)
  }

  requestNewest(peerId: string): void {
    this.#request(peerId)
  }

  loadOlder(peerId: string): void {
    const [oldest] = this.dms.threads.of(peerId).messages
    if (oldest) this.#request(peerId, oldest)
  }

  /** Reads the page before `oldest`, or the newest, without changing the thread. Null when none comes. */
  async readAside(peerId: string, oldest?: Oldest, ms = REPLY_MS) {
    const key = pageKey(peerId, oldest?.ts)
    this.#asides.set(key, (this.#asides.get(key) ?? 0) + 1)
    const page = await this.dms.replies.awaitReply(
      pageRequest(peerId, oldest),
      ['dm-history'],
      ({ secret, withUserId, before }) => secret === true && pageKey(withUserId, before) === key,
      ms,
    )
    if (page) return { hasMore: page.hasMore, newestFirst: page.messages.toReversed().sort((a, b) => b.ts - a.ts) }
    this.#spendAside(key)
    return null
  }

  onPage(page: ServerFrameOf<'dm-history'>): void {
    const { threads, opening } = this.dms
    const { withUserId: peerId, readUpTo = null, readAt = null } = page
    const thread = threads.of(peerId)
    const isAwaited = this.openPeers.has(peerId) && thread.loading
    if (this.#spendAside(pageKey(peerId, page.before)) && !isAwaited) return

    const isInitial = page.before === undefined && page.aroundId === undefined
    threads.set(peerId, {
      messages: upsertRows(thread.messages, page.messages, isInitial ? precedes(page, thread) : undefined),
      hasMore: page.hasMore === true,
      loading: false,
      ...(isInitial && { readUpTo, readAt: readUpTo === null ? null : readAt, staleUpTo: null }),
    })
    void opening.openRows(peerId, page.messages.map(({ id }) => id).reverse())
  }

  #request(peerId: string, oldest?: Oldest): void {
    this.dms.threads.set(peerId, { loading: true })
    this.dms.send(pageRequest(peerId, oldest))
  }

  #spendAside(key: string): boolean {
    const due = this.#asides.get(key) ?? 0
    if (due > 1) this.#asides.set(key, due - 1)
    else this.#asides.delete(key)
    return due > 0
  }
}
