/*
 * Compares each identity state with the one before and starts what has to follow in sending,
 * opening and history. Removed keys and red pins are tracked by themselves and handled first. The
 * rest hangs on a signature string: while it stays the same, `run` goes no further. Once it
 * changes, the claim is followed, then waiting rows are opened again.
 */
import { certifiedOf, type SecretSyncState } from '../identity/state.ts'
import { seedRestored } from './history/seeding.ts'
import { Subject } from './subject.ts'

/** All that sending and opening depend on. */
function signatureOf({ claimed, vault, ownSettled, alertsRevision = 0, contacts }: SecretSyncState): string {
  // A certified vault counts by key and epoch, one of kind 'device' only by whether it awaits its
  // key. Epoch 4 becoming 5 thus changes the signature.
  const own = vault?.kind === 'certified' ? [vault.aikPub, vault.epoch] : vault?.kind === 'device' && vault.awaitingKey
  const pins = Object.entries(contacts).map(
    ([id, { pin }]) => pin && [id, pin.epoch, pin.aikPub, Boolean(pin.tampered), Boolean(pin.pendingChange)],
  )
  return JSON.stringify([claimed, vault?.kind, own, ownSettled, alertsRevision, pins.filter(Boolean)])
}

/** What follows from a change in the identity controller. */
export class IdentityStep extends Subject {
  readonly #redPeers = new Set<string>()
  #signature = ''
  #wasClaimed = false
  #hadNoKeys = false

  run(): void {
    const { state } = this.dms.identity
    // Done before the signature is compared, so the next rows ask the vault afresh even when `run`
    // stops early.
    this.dms.opening.forgetContext()
    this.#followKeys(state)
    this.#followRedPins(state)
    const signature = signatureOf(state)
    if (signature === this.#signature) return
    this.#signature = signature
    this.#followClaim(state)
    this.dms.opening.reopenWaiting()
  }

  keysGrew(): void {
    this.dms.opening.reopenNoKey()
    this.dms.backfill.restart()
  }

  #followKeys({ vault }: SecretSyncState): void {
    const hasNoKeys = vault?.kind === 'none'
    // Only the step into having no keys counts. Later runs in the same state don't clear the
    // outbox and threads again.
    const isNews = hasNoKeys && !this.#hadNoKeys
    this.#hadNoKeys = hasNoKeys
    if (!isNews || !this.dms.gen) return
    this.dms.outbox.clear()
    // The words that were opened go with the keys.
    for (const peerId of Object.keys(this.dms.state.byPeer))
      this.dms.threads.set(peerId, { messages: [], earlier: [], hasMore: false })
  }

  /** A thread is judged again when its peer turns red, and when the person has trusted them anew. */
  #followRedPins({ contacts }: SecretSyncState): void {
    for (const [peerId, { pin }] of Object.entries(contacts)) {
      // Passes only a peer whose colour differs from the remembered one. Without a pin the old
      // mark stays.
      if (!pin || Boolean(pin.tampered) === this.#redPeers.has(peerId)) continue
      if (pin.tampered) this.#redPeers.add(peerId)
      else this.#redPeers.delete(peerId)
      this.dms.opening.judgeAgain(peerId)
    }
  }

  #followClaim(state: SecretSyncState): void {
    const { dms } = this
    // True once per claim; one that is lost and won again counts as a new landing.
    const hasLanded = state.claimed && !this.#wasClaimed
    this.#wasClaimed = state.claimed
    if (!state.claimed) return
    if (hasLanded) {
      dms.pages.reloadOpen()
      dms.chains.refetchOpen()
      dms.edits.markUnwritten()
    }
    dms.resume()
    const vault = certifiedOf(state)
    if (!vault || !dms.gen) return
    // Reached on each signature change while claimed, not only on landing, so a settled alert gets
    // a stopped backfill going again. Seeding guards itself against repeats.
    dms.backfill.followHead(vault)
    void seedRestored(dms, dms.gen)
  }
}
