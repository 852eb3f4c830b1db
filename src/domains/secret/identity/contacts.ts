import type { PinAsk, RosterPin } from '../../../../shared/secret/pins/types.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { withKey } from '../../../ground/state/records.ts'
import type { ScanResult } from '../host.ts'
import { askFrom, askPage, MAX_PAGES } from './chain-pages.ts'
import type { Generation } from './core.ts'
import { retryDelayMs } from './replies.ts'
import { contactState, type SecretContactEntry, type SecretFrame } from './state.ts'
import { Subject } from './subject.ts'

/** Gives a page to the vault. Returns what to ask next, or null at the chain's end. */
type ApplyPage = (page: SecretFrame<'secret-roster'>) => Promise<PinAsk | null>

type WalkEnd = 'applied' | 'refused' | 'too-long' | 'lost'

/** The contacts' chains. The requests for one contact take turns (see `askPage`). */
export class Contacts extends Subject {
  /** By contact: the end of the newest request. */
  readonly #tails = new Map<string, Promise<unknown>>()
  /** By contact: the fetch whose first page hasn't come yet. That page is new enough for whoever asks now. */
  readonly #joinable = new Map<string, Promise<boolean>>()
  /** By contact: how often a fetch that has no end yet was lost. */
  readonly #unfinished = new Map<string, number>()

  fetchContact(contactId: string): Promise<boolean> {
    const { gen, state } = this.sync
    if (!gen || !state.enabled) return Promise.resolve(false)
    const joined = this.#joinable.get(contactId)
    if (joined) return joined

    const close = () => this.#joinable.get(contactId) === fetching && this.#joinable.delete(contactId)
    const fetching: Promise<boolean> = this.#inTurn(gen, contactId, () => this.#fetch(gen, contactId, close)).then(
      (end) => {
        close()
        if (this.sync.live(gen)) this.#noteEnd(gen, contactId, end)
        return end === 'applied'
      },
    )
    this.#joinable.set(contactId, fetching)
    this.#unfinished.set(contactId, this.#unfinished.get(contactId) ?? 0)
    return fetching
  }

  /** Walks the whole chain again, so that the vault can pin it anew once the person has compared safety numbers. */
  reverify(contactId: string): void {
    const { gen, state, host } = this.sync
    if (!gen || !state.enabled) return
    void this.#inTurn(gen, contactId, () =>
      this.#walk(gen, contactId, {}, async (page) => {
        const answer = await host.reverifyContact(gen.userId, contactId, page)
        if (answer.needMore) return { aikPub: answer.aikPub, sinceEpoch: answer.epoch }
        if (answer.pin) this.#showPin(gen, contactId, answer.pin)
        return null
      }),
    )
  }

  acceptChange(contactId: string): Promise<void> {
    return this.#changePin(contactId, (userId) => this.sync.host.acceptChange(userId, contactId))
  }

  setVerified(contactId: string, verified: boolean): Promise<void> {
    return this.#changePin(contactId, (userId) => this.sync.host.setVerified(userId, contactId, verified))
  }

  async safetyQr(contactId: string): Promise<string | null> {
    const { gen, host } = this.sync
    return gen && guardedAnswer('making the safety QR', () => host.safetyQr?.(gen.userId, contactId))
  }

  async verifyByScan(contactId: string, raw: string): Promise<ScanResult> {
    const { gen, host } = this.sync
    if (!gen || !host.verifyByScan) return 'mismatch'
    const { result, pin } = await host.verifyByScan(gen.userId, contactId, raw)
    if (pin) this.#showPin(gen, contactId, pin)
    return result
  }

  /** A new connection answers nothing that an earlier one was asked. */
  dropRequests(): void {
    this.#tails.clear()
    this.#joinable.clear()
  }

  fetchUnfinished(): void {
    for (const contactId of this.#unfinished.keys()) void this.fetchContact(contactId)
  }

  reset(): void {
    this.dropRequests()
    this.#unfinished.clear()
  }

  #inTurn(gen: Generation, contactId: string, request: () => Promise<WalkEnd>): Promise<WalkEnd> {
    const end = Promise.resolve(this.#tails.get(contactId))
      .then(() => (this.sync.live(gen) ? request() : 'lost'))
      .catch((error): WalkEnd => {
        this.sync.hostFailed(gen, error)
        return 'lost'
      })
    this.#tails.set(contactId, end)
    return end
  }

  async #fetch(gen: Generation, contactId: string, onPage: () => void): Promise<WalkEnd> {
    const { host } = this.sync
    const held = await host.pin(gen.userId, contactId)
    const head = held?.tampered ? null : await host.contactHead(gen.userId, contactId)
    if (!this.sync.live(gen)) return 'lost'

    this.#show(gen, contactId, { pin: held, state: 'loading' })
    return this.#walk(gen, contactId, askFrom(head?.aikPub, head?.epoch), async (page) => {
      onPage()
      const { pin, needMore, ask } = await host.applyContactPage(gen.userId, contactId, page)
      this.#showPin(gen, contactId, pin)
      if (!needMore || !pin) return null
      return ask ? askFrom(ask.aikPub, ask.sinceEpoch) : askFrom(pin.aikPub, pin.epoch)
    })
  }

  async #walk(gen: Generation, contactId: string, first: PinAsk, apply: ApplyPage): Promise<WalkEnd> {
    let ask: PinAsk | null = first
    for (let pages = 0; ask && pages < MAX_PAGES; pages++) {
      const page = await askPage(this.sync, gen, contactId, ask)
      if (!page) return 'lost'
      if (page.type === 'secret-roster-refused') {
        const pin = this.sync.state.contacts[contactId]?.pin ?? null
        this.#show(gen, contactId, { pin, state: 'refused', reason: page.reason })
        return 'refused'
      }
      ask = await apply(page)
      if (!this.sync.live(gen)) return 'lost'
    }
    return ask ? 'too-long' : 'applied'
  }

  /** A contact that is left loading blocks the composer, so a lost fetch is repeated. */
  #noteEnd(gen: Generation, contactId: string, end: WalkEnd): void {
    if (end !== 'lost') {
      if (!this.#joinable.has(contactId)) this.#unfinished.delete(contactId)
      return
    }
    const losses = (this.#unfinished.get(contactId) ?? 0) + 1
    this.#unfinished.set(contactId, losses)
    this.sync.later(gen, retryDelayMs(losses), () => {
      if (this.#unfinished.get(contactId) === losses) void this.fetchContact(contactId)
    })
  }

  async #changePin(contactId: string, change: (userId: string) => Promise<RosterPin | null>): Promise<void> {
    const { gen } = this.sync
    const pin = gen && (await change(gen.userId))
    if (pin) this.#showPin(gen, contactId, pin)
  }

  #showPin(gen: Generation, contactId: string, pin: RosterPin | null): void {
    this.#show(gen, contactId, { pin, state: contactState(pin) })
  }

  #show(gen: Generation, contactId: string, entry: SecretContactEntry): void {
    if (this.sync.live(gen)) this.sync.set({ contacts: withKey(this.sync.state.contacts, contactId, entry) })
  }
}
