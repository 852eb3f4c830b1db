import type { ChatMessage, ServerFrameOf } from '../../../../../shared/frames/index.ts'
import { REPLY_MS } from '../../identity/replies.ts'
import { upsertRows } from '../rows.ts'
import type { SecretRow, SecretThreadState } from '../state.ts'
import { Subject } from '../subject.ts'

type HistoryPage = ServerFrameOf<'dm-history'>
type Oldest = Pick<ChatMessage, 'id' | 'ts'>

const pageRequest = (withUserId: string, oldest?: Oldest) =>
  ({
    type: 'dm-history-req',
    secret: true,
    withUserId,
    ...(oldest && { before: oldest.ts, beforeId: oldest.id }),
  }) as const

const pageKey = (peerId: string, before: number | undefined) => `${peerId}\0${before}`

const isNewest = ({ before, aroundId }: HistoryPage) => before === undefined && aroundId === undefined

const NOTHING = { messages: [], earlier: [] }

/** What a thread keeps beside the rows of a page. Only an outage can have left its rows outdated. */
function keptBeside(page: HistoryPage, { messages, earlier, staleUpTo }: SecretThreadState) {
  const oldestTs = Math.min(...page.messages.map(({ ts }) => ts))
  const before = (rows: readonly SecretRow[]) => rows.filter(({ ts }) => ts < oldestTs)
  const hasEarlier = page.hasMore === true && page.messages.length > 0
  if (!isNewest(page)) return { messages, earlier: hasEarlier ? before(earlier) : [] }
  if (!hasEarlier) return NOTHING
  if (staleUpTo === null) return { messages: before(messages), earlier: before(earlier) }
  // Older rows would follow a hole.
  return oldestTs <= staleUpTo ? { messages: [], earlier: before([...earlier, ...messages]) } : NOTHING
}

/** The pages of the threads' history. */
export class Pages extends Subject {
  readonly openPeers = new Set<string>()
  /** How many answers are due that no thread asked for. */
  readonly #asides = new Map<string, number>()
  /** By peer: what became of the newest page on this connection. */
  readonly #newest = new Map<string, 'asked' | 'read'>()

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
    if (!this.hasReadNewest(peerId)) this.#newest.set(peerId, 'asked')
    this.#request(peerId)
  }

  /** What another device wrote during an outage is known only then. */
  hasReadNewest(peerId: string): boolean {
    return this.#newest.get(peerId) === 'read'
  }

  catchUp(peerId: string): void {
    if (!this.#newest.has(peerId)) this.requestNewest(peerId)
  }

  noteOutage(): void {
    this.#newest.clear()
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

  onPage(page: HistoryPage): void {
    const { threads } = this.dms
    const { withUserId: peerId, readUpTo = null, readAt = null } = page
    const thread = threads.of(peerId)
    const isAwaited = this.openPeers.has(peerId) && thread.loading
    if (this.#spendAside(pageKey(peerId, page.before)) && !isAwaited) return

    const isInitial = isNewest(page)
    const { earlier, ...kept } = keptBeside(page, thread)
    const messages = upsertRows(kept.messages, page.messages, [...thread.earlier, ...thread.messages])
    threads.set(peerId, {
      messages,
      earlier,
      hasMore: page.hasMore === true,
      loading: false,
      ...(isInitial && { readUpTo, readAt: readUpTo === null ? null : readAt, staleUpTo: null }),
    })
    void this.#openPage(page)
    // A repeated answer leads no further back.
    const isNews = isInitial || messages[0]?.id !== thread.messages[0]?.id
    if (earlier.length > 0 && isNews) this.loadOlder(peerId)
  }

  async #openPage(page: HistoryPage): Promise<void> {
    const { dms } = this
    const { gen } = dms
    const { withUserId: peerId, messages } = page
    // Without the peer's list, none of their rows can be judged. Those that wait are opened as soon as it comes.
    if (!dms.identity.state.contacts[peerId]?.pin) await dms.chains.refresh(peerId)
    await dms.opening.openRows(peerId, messages.map(({ id }) => id).reverse())
    if (!gen || !dms.live(gen) || !isNewest(page) || this.#newest.get(peerId) === 'read') return
    this.#newest.set(peerId, 'read')
    dms.flush()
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
