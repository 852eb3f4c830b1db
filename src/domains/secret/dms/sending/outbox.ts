/*
 * Writes pending sends and held edits to an optional store and reads them back once. A restore
 * puts the stored entries together with those made meanwhile, fails the ones that waited too long,
 * and then resumes the core.
 */
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import type { Generation } from '../core.ts'
import type { SecretPendingSend } from '../state.ts'
import { Subject } from '../subject.ts'
import { hasAged } from './queue.ts'
import { parseSecretOutbox, type SecretSendQueue, serializeSecretOutbox } from './stored-queue.ts'

export interface SecretOutboxStore {
  load(): Promise<unknown>
  /** Null deletes the stored queue. */
  save(queue: SecretSendQueue | null): void
}

/** Keeps unsent messages and edits across a restart. */
export class Outbox extends Subject {
  /** Until then a write would replace a queue that nobody has read. */
  #isRestored = false

  save(): void {
    const { gen, deps, state, edits } = this.dms
    if (gen && this.#isRestored) deps.outbox?.save(serializeSecretOutbox(gen.userId, state.pending, edits.held))
  }

  /** The install holds no secret chats any more. */
  clear(): void {
    const { dms } = this
    dms.edits.clear()
    // Must run before `pending` is emptied, since the nonces come from there.
    for (const { clientNonce, peerId } of dms.state.pending) dms.forwarding.takeBack(peerId, clientNonce)
    dms.set({ pending: [], refusedEdits: [] })
    dms.deps.outbox?.save(null)
  }

  async restore(gen: Generation): Promise<void> {
    const { dms } = this
    const { outbox } = dms.deps
    if (!outbox || this.#isRestored) return
    const stored = await guardedAnswer('reading the unsent secret messages', () => outbox.load())
    // The generation can end during the read. Leaving before the flag is set lets a later call
    // read again.
    if (!dms.live(gen)) return
    this.#isRestored = true
    if (dms.identity.state.vault?.kind === 'none') return this.clear()

    const { entries, edits } = parseSecretOutbox(stored, gen.userId)
    const aged = (entry: SecretPendingSend): SecretPendingSend =>
      entry.state !== 'failed' && hasAged(entry, dms.clock.now())
        ? { ...entry, state: 'failed', reason: 'secret-stale' }
        : entry
    const restored = entries.filter(({ clientNonce }) => !dms.queue.find(clientNonce)).map(aged)
    // Edits come first: queue.set saves both lists, and would otherwise write the store without
    // the stored edits.
    dms.edits.restore(edits)
    // Stored entries go ahead of those queued since the start, which keeps the sending order.
    dms.queue.set([...restored, ...dms.state.pending])
    dms.resume()
  }
}
