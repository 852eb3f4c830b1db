import type { ServerFrameOf } from '../../../../../shared/frames/index.ts'
import { SECRET_SENT_AT_SKEW_MS } from '../../../../../shared/secret/limits.ts'
import { filterKept, mapKept } from '../../../../ground/chat/identity.ts'
import { headerOf } from '../rows.ts'
import { frameHold, undoesChoice } from '../standing.ts'
import type { SecretPendingSend, SendFrame } from '../state.ts'
import { Subject } from '../subject.ts'

/** Receivers flag a signed time that far from the server's. What was written once may be stored, and never ages. */
export const hasAged = ({ sent, at }: SecretPendingSend, now: number): boolean =>
  !sent && now - at > SECRET_SENT_AT_SKEW_MS

const isDue = (entry: SecretPendingSend): entry is SecretPendingSend & { frame: SendFrame } =>
  entry.state === 'waiting' && entry.frame !== undefined && !entry.isResealing

/** The sends that the server has not echoed yet. */
export class Queue extends Subject {
  get #entries() {
    return this.dms.state.pending
  }

  set(pending: readonly SecretPendingSend[]): void {
    if (pending === this.#entries) return
    this.dms.set({ pending })
    this.dms.outbox.save()
  }

  find(clientNonce: string | undefined): SecretPendingSend | undefined {
    return this.#entries.find((entry) => entry.clientNonce === clientNonce)
  }

  /** In the place of the entry with the same nonce; else at the end, and `replaced` leaves. */
  put(entry: SecretPendingSend, replaced?: string): void {
    const at = this.#entries.findIndex(({ clientNonce }) => clientNonce === entry.clientNonce)
    if (at >= 0) this.set(this.#entries.with(at, entry))
    else this.set([...this.#entries.filter(({ clientNonce }) => clientNonce !== replaced), entry])
  }

  patch(clientNonce: string, fields: Partial<SecretPendingSend>): void {
    const entry = this.find(clientNonce)
    if (entry) this.put({ ...entry, ...fields })
  }

  discard(clientNonce: string): void {
    this.set(filterKept(this.#entries, (entry) => entry.clientNonce !== clientNonce))
  }

  dropLanded(uuid: string): void {
    this.set(filterKept(this.#entries, ({ frame }) => headerOf(frame)?.uuid !== uuid))
  }

  /** A forwarding choice has no row to retry it from, so it is taken back. */
  fail(clientNonce: string, reason: string): void {
    const entry = this.find(clientNonce)
    if (entry?.text) this.patch(clientNonce, { state: 'failed', reason })
    else if (entry) {
      this.discard(clientNonce)
      this.dms.forwarding.takeBack(entry.peerId, clientNonce)
    }
  }

  onRejected({ clientNonce, reason }: ServerFrameOf<'dm-rejected'>): void {
    const entry = this.find(clientNonce)
    if (!entry) return
    if (reason === 'secret-held') {
      this.dms.chains.noteOutdated(entry.peerId)
      void this.dms.sends.holdBack(entry, reason)
    } else this.fail(entry.clientNonce, reason)
  }

  /** On a new connection, what was under way is not known to have arrived. */
  requeue(): void {
    this.set(mapKept(this.#entries, (entry) => (entry.state === 'sending' ? { ...entry, state: 'waiting' } : entry)))
  }

  due() {
    return this.#entries.filter(isDue)
  }

  flush(): void {
    const { dms } = this
    if (!dms.isReady) return
    const handed = new Map<string, boolean>()
    // By peer, since no message may pass an earlier one.
    const [waiting, renewed, undone] = [new Set<string>(), new Set<string>(), new Set<string>()]
    for (const entry of this.due()) {
      const { peerId, text, sent = false } = entry
      const hold = hasAged(entry, dms.clock.now()) ? 'secret-stale' : frameHold(dms, entry)
      const undoes = undoesChoice(dms, entry)
      if (hold === 'wait' || waiting.has(peerId)) waiting.add(peerId)
      else if (hold) void dms.sends.holdBack(entry, hold)
      else if (text && !sent && (undoes || renewed.has(peerId))) {
        renewed.add(peerId)
        dms.sends.renew(entry)
      } else {
        handed.set(entry.clientNonce, dms.send(entry.frame) || sent)
        if (undoes) undone.add(peerId)
        else if (!text) undone.delete(peerId) // a queued choice follows it
      }
    }
    this.set(
      mapKept(this.#entries, (entry) => {
        const isSent = handed.get(entry.clientNonce)
        return isSent === undefined ? entry : { ...entry, state: 'sending', sent: isSent }
      }),
    )
    for (const peerId of undone) void dms.sends.sendChoice(peerId, false)
  }
}
