import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { Subject } from './subject.ts'

const PIN_FRESH_MS = 60_000
const FETCH_WAIT_MS = 8000

/** How current the device lists are. A list is fresh from the moment its last page was applied, never from the asking. */
export class Chains extends Subject {
  readonly #fetchedAt = new Map<string, number>()
  readonly #awaited = new Map<string, Promise<boolean>>()

  isAwaited(peerId: string): boolean {
    return this.#awaited.has(peerId)
  }

  /** Resolves when the list is fresh, or is not going to be in time. */
  async refresh(peerId: string): Promise<void> {
    const age = this.dms.clock.now() - (this.#fetchedAt.get(peerId) ?? Number.NEGATIVE_INFINITY)
    const isFresh = age >= 0 && age <= PIN_FRESH_MS
    await (this.#awaited.get(peerId) ?? (isFresh || this.fetchChain(peerId)))
  }

  /** Offline, words are sealed at once, to be stored whole. The list is then asked for before their frame goes. */
  async refreshBeforeSeal(peerId: string): Promise<void> {
    if (this.dms.deps.isLive?.() !== false) await this.refresh(peerId)
  }

  /** True only when the chain landed. */
  async fetchChain(userId: string): Promise<boolean> {
    const { gen, identity } = this.dms
    if (userId === gen?.userId)
      return (await guardedAnswer('reading the own devices', () => identity.syncOwn())) === true
    const fetching = this.#fetchContact(userId)
    this.#awaited.set(userId, fetching)
    const landed = await fetching
    if (this.#awaited.get(userId) === fetching) this.#awaited.delete(userId)
    this.dms.flush()
    return landed
  }

  /** A list that the server says has changed is not fresh, however young. One that no thread has needed can wait. */
  noteChanged(peerId: string): void {
    if (this.#fetchedAt.delete(peerId) || this.#awaited.has(peerId)) void this.fetchChain(peerId)
  }

  /** The server refused a frame for naming an older list, the peer's or the own. */
  noteOutdated(peerId: string): void {
    this.#fetchedAt.delete(peerId)
    void this.refresh(peerId)
    if (this.dms.gen) void this.fetchChain(this.dms.gen.userId)
  }

  /** The vault has begun to take lists, and may have dropped those that came before. */
  refetchOpen(): void {
    this.#fetchedAt.clear()
    for (const peerId of this.dms.pages.openPeers) void this.fetchChain(peerId)
  }

  /** A new connection answers nothing that an earlier one was asked. */
  dropFetches(): void {
    this.#awaited.clear()
  }

  #fetchContact(peerId: string): Promise<boolean> {
    const { identity, clock } = this.dms
    return new Promise((resolve) => {
      const stopTimer = clock.after(FETCH_WAIT_MS, () => resolve(false))
      void identity.fetchContact(peerId).then((applied) => {
        stopTimer()
        if (applied) this.#fetchedAt.set(peerId, clock.now())
        resolve(applied && identity.state.contacts[peerId]?.state === 'ok')
      })
    })
  }
}
