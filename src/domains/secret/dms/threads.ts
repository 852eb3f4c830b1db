import type { ChatMessage } from '../../../../shared/frames/index.ts'
import type { SecretThreadSummary } from '../../../../shared/frames/secret.ts'
import { mapKept } from '../../../ground/chat/identity.ts'
import { TYPING_AUTOCLEAR_MS } from '../../../ground/chat/timing.ts'
import { patched, withKey } from '../../../ground/state/records.ts'
import { EMPTY_THREAD, type SecretRow, type SecretThreadState } from './state.ts'
import { Subject } from './subject.ts'

const newestFirst = (threads: readonly SecretThreadSummary[]) =>
  threads.toSorted((a, b) => b.lastActivityTs - a.lastActivityTs)

/** The list of threads, and the changes to each one's rows. */
export class Threads extends Subject {
  /** By peer: the activity that the server's newest list named. Its unread count covers the rows up to then. */
  readonly #listedAt = new Map<string, number>()
  readonly #typingTimers = new Map<string, () => void>()

  of(peerId: string): SecretThreadState {
    return this.dms.state.byPeer[peerId] ?? EMPTY_THREAD
  }

  row(peerId: string, id: string): SecretRow | undefined {
    return this.of(peerId).messages.findLast((row) => row.id === id)
  }

  /** Edits, deletions, reactions and pins name only the message. */
  peerOf(id: string): string | undefined {
    return Object.keys(this.dms.state.byPeer).find((peerId) => this.row(peerId, id))
  }

  set(peerId: string, patch: Partial<SecretThreadState>): void {
    this.dms.set({ byPeer: withKey(this.dms.state.byPeer, peerId, patched(this.of(peerId), patch)) })
  }

  /** The earlier rows too, since what was concluded about them is kept when their page comes. */
  changeRows(peerId: string, change: (row: SecretRow) => SecretRow): void {
    const thread = this.dms.state.byPeer[peerId]
    if (!thread) return
    this.set(peerId, { messages: mapKept(thread.messages, change), earlier: mapKept(thread.earlier, change) })
  }

  patchRow(id: string, patch: (row: SecretRow) => Partial<SecretRow>): void {
    const peerId = this.peerOf(id)
    if (peerId) this.changeRows(peerId, (row) => (row.id === id ? patched(row, patch(row)) : row))
  }

  /** What was written during the outage is known only once a newest page has come. */
  noteOutage(): void {
    for (const [peerId, { messages, staleUpTo }] of Object.entries(this.dms.state.byPeer))
      this.set(peerId, { staleUpTo: staleUpTo ?? messages.at(-1)?.ts ?? null })
  }

  removeRow(id: string): void {
    const peerId = this.peerOf(id)
    if (peerId) this.set(peerId, { messages: this.of(peerId).messages.filter((row) => row.id !== id) })
  }

  replaceList(threads: readonly SecretThreadSummary[] | undefined): void {
    if (!threads) return
    for (const { id, lastActivityTs } of threads) this.#listedAt.set(id, lastActivityTs)
    this.dms.set({ threads: newestFirst(threads) })
  }

  /** `isNews`: a message of the peer that the thread didn't hold. */
  bump(peerId: string, { ts, deliveredAt }: ChatMessage, isNews: boolean): void {
    const { threads } = this.dms.state
    const { lastActivityTs = 0, unread = 0 } = threads.find(({ id }) => id === peerId) ?? {}
    const counts = isNews && (deliveredAt === undefined || ts > (this.#listedAt.get(peerId) ?? 0))
    const raised = { id: peerId, lastActivityTs: Math.max(lastActivityTs, ts), unread: unread + Number(counts) }
    this.dms.set({ threads: newestFirst([raised, ...threads.filter(({ id }) => id !== peerId)]) })
  }

  setUnread(peerId: string, unread: number): void {
    const threads = mapKept(this.dms.state.threads, (one) => (one.id === peerId ? patched(one, { unread }) : one))
    this.dms.set({ threads })
  }

  setTyping(peerId: string, typing: boolean): void {
    this.#typingTimers.get(peerId)?.()
    const clear = () => this.setTyping(peerId, false)
    if (typing) this.#typingTimers.set(peerId, this.dms.clock.after(TYPING_AUTOCLEAR_MS, clear))
    this.set(peerId, { typing })
  }

  stopTypingTimers(): void {
    for (const stop of this.#typingTimers.values()) stop()
  }
}
