import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import { readEnvelope } from '../../../../../shared/frames/secret.ts'
import { newMessageUuid } from '../../../../../shared/secret/ids.ts'
import { SECRET_SENT_AT_SKEW_MS } from '../../../../../shared/secret/limits.ts'
import type { Generation } from '../core.ts'
import { headerOf } from '../rows.ts'
import { frameHold, isBlocking, undoesChoice } from '../standing.ts'
import { extraOf, type SealRefusal, type SecretExtra, type SecretPendingSend, type SendFrame } from '../state.ts'
import { Subject } from '../subject.ts'
import { Turns } from '../turns.ts'
import { sealFor } from './seal.ts'

const PAGES_SEARCHED = 10

type Outcome = Promise<SealRefusal | null>

interface SealOptions {
  /** The entry that the sealed one takes over from. If that has left the queue by then, nothing is queued. */
  replaces?: string
  /** Makes it a forwarding choice. */
  allow?: boolean
}

/** From words to a sealed entry of the queue. The seals for one peer take turns, so no message passes another. */
export class Sends extends Subject {
  readonly #turns = new Turns()

  async send(peerId: string, text: string, extra?: SecretExtra): Outcome {
    const { queue } = this.dms
    const entry = this.#entry(peerId, text, extra)
    const block = this.dms.sendBlock(peerId)
    const showsAtOnce = text.trim() !== '' && (!isBlocking(block) || block === 'peer-loading')
    if (!showsAtOnce) return this.#sealInTurn(entry, {})

    queue.put(entry)
    const refusal = await this.#sealInTurn(entry, { replaces: entry.clientNonce })
    if (refusal) queue.discard(entry.clientNonce)
    return refusal
  }

  sendChoice(peerId: string, allow: boolean): Outcome {
    return this.#sealInTurn(this.#entry(peerId, ''), { allow })
  }

  /** The same bytes go again while they may: the server answers a repeat with the row that it has. */
  retry(clientNonce: string): void {
    const { queue } = this.dms
    const entry = queue.find(clientNonce)
    if (!entry || (!entry.frame && entry.state !== 'failed') || entry.isResealing) return
    const isOutdated = entry.reason === 'secret-held' || entry.reason === 'secret-stale'
    if (isOutdated || undoesChoice(this.dms, entry) || frameHold(this.dms, entry) === 'secret-held') {
      this.renew(entry)
    } else {
      queue.put({ ...entry, state: 'waiting', reason: undefined })
      this.dms.resume()
    }
  }

  /** Seals the words for the chat as it is now. */
  renew(entry: SecretPendingSend): void {
    const { queue } = this.dms
    const { clientNonce } = entry
    queue.patch(clientNonce, { isResealing: true })
    void this.#reseal(entry).finally(() => queue.patch(clientNonce, { isResealing: undefined }))
  }

  /** Words wait for a Retry. A choice has no row to retry it from, and a "no" must not get lost: it is renewed, once. */
  async holdBack(entry: SecretPendingSend, reason: string): Promise<void> {
    const { queue, threads } = this.dms
    const { clientNonce, peerId, text } = entry
    const wasRenewed = entry.reason !== undefined
    if (!text && !wasRenewed && !threads.of(peerId).myAllowsOut) {
      queue.patch(clientNonce, { isResealing: true })
      const renewed = { ...this.#entry(peerId, ''), reason }
      if (!(await this.#sealInTurn(renewed, { allow: false, replaces: clientNonce }))) return
    }
    queue.fail(clientNonce, reason)
  }

  #entry(peerId: string, text: string, extra?: SecretExtra): SecretPendingSend {
    const at = this.dms.clock.now()
    return { clientNonce: newMessageUuid(), peerId, text, at, state: 'waiting', extra: extraOf(extra) }
  }

  /** A new seal is a new message, so the server must not have the old one. */
  async #reseal(old: SecretPendingSend): Promise<void> {
    const { queue } = this.dms
    const isStored = old.sent ? await this.#isOnServer(old) : false
    if (isStored === null) return
    if (isStored) return queue.discard(old.clientNonce)
    const refusal = await this.#sealInTurn(this.#entry(old.peerId, old.text, old.extra), { replaces: old.clientNonce })
    if (refusal) queue.fail(old.clientNonce, 'secret-held')
  }

  /** Reads the thread back to the time of writing. Null when the server doesn't answer. */
  async #isOnServer({ peerId, clientNonce, frame, at }: SecretPendingSend): Promise<boolean | null> {
    const uuid = headerOf(frame)?.uuid
    const isIt = (record: ChatMessage) =>
      record.fromUserId !== peerId &&
      (record.clientNonce === clientNonce || (uuid && headerOf(readEnvelope(record.envelope))?.uuid === uuid))
    let oldest: ChatMessage | undefined
    for (let pages = 0; pages < PAGES_SEARCHED; pages++) {
      const page = await this.dms.pages.readAside(peerId, oldest)
      if (!page) return null
      if (page.newestFirst.some(isIt)) return true
      oldest = page.newestFirst.at(-1)
      if (!page.hasMore || !oldest || oldest.ts < at - SECRET_SENT_AT_SKEW_MS) break
    }
    return false
  }

  #sealInTurn(entry: SecretPendingSend, options: SealOptions): Outcome {
    const { dms } = this
    if (!dms.gen) return Promise.resolve('not-enabled')
    return this.#turns.take(entry.peerId, () => this.#sealAcrossReconnects(entry, options))
  }

  /** A seal that a new connection cuts off begins anew: a short loss of the network must not turn the words away. */
  async #sealAcrossReconnects(entry: SecretPendingSend, options: SealOptions): Outcome {
    const { gen } = this.dms
    if (!gen) return 'failed'
    const refusal = await this.#seal(gen, entry, options)
    return refusal === null || this.dms.live(gen) ? refusal : this.#sealAcrossReconnects(entry, options)
  }

  async #seal(gen: Generation, entry: SecretPendingSend, { replaces, allow }: SealOptions): Outcome {
    const { dms } = this
    const { peerId, text, extra, clientNonce } = entry
    await dms.chains.refreshBeforeSeal(peerId)
    if (!dms.live(gen)) return 'failed'
    const block = dms.sendBlock(peerId)
    if (isBlocking(block)) return block

    const uuid = newMessageUuid()
    const isChoice = allow !== undefined
    const payload = { text, allowForwardOut: allow ?? dms.threads.of(peerId).myAllowsOut, ...extra }
    const unlock = isChoice ? dms.forwarding.lock(peerId, uuid, clientNonce) : undefined
    const sealed = await sealFor(dms, gen, peerId, { kind: isChoice ? 'control' : 'send', uuid, editSeq: 0, payload })
    if (typeof sealed === 'string') {
      unlock?.()
      return sealed
    }
    if (replaces && !dms.queue.find(replaces)) return null
    if (isChoice) dms.threads.set(peerId, { myAllowsOut: allow })
    const frame: SendFrame = { type: 'secret-dm-send', toUserId: peerId, clientNonce, ...sealed }
    dms.queue.put({ ...entry, frame, allowsOut: !isChoice && payload.allowForwardOut }, replaces)
    dms.flush()
    return null
  }
}
