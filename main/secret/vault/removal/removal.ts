/*
 * Takes devices off the account's roster and wipes the account from this install. Removing a
 * device and leaving publish a successor on the same chain, while a lost device leads to a new
 * chain with new keys. Each of these first checks the record's standing and then asks the person,
 * unless a lost request repeats one already built. A yes to leaving is remembered for a short
 * time, so that the wipe after it need not ask again.
 */
import type { LostFrame, SuccessorFrame } from '../../../../bridge/secret-records.ts'
import { SECRET_PROVISION_TTL_MS } from '../../../../shared/secret/limits.ts'
import { named } from '../../questions/requests.ts'
import type { VaultCore } from '../core.ts'
import { claimSigOf, sdIdOf } from '../keys.ts'
import { publishDevices } from '../publishing/successor.ts'
import type { PinnedRecord } from '../record.ts'
import { certified, disowned } from '../standing.ts'
import { earlierLost, mintLost } from './lost.ts'

const without = ({ ownPin }: PinnedRecord, sdIds: readonly string[]) =>
  ownPin.devices.filter(({ sdId }) => !sdIds.includes(sdId))

const othersOf = (record: PinnedRecord) => without(record, [sdIdOf(record)])

/** Takes devices off the roster, and forgets the account on this install. Null means that nothing is to be published. */
export class Removal {
  readonly #core: VaultCore
  readonly #letGo: () => void
  /** The person agreed to remove this device, which covers the wipe that follows. */
  #leaveOk: { userId: string; at: number } | null = null

  /** `letGo` ends what the vault holds in memory for an account that is wiped. */
  constructor(core: VaultCore, letGo: () => void) {
    this.#core = core
    this.#letGo = letGo
  }

  removeDevice(userId: string, sdId: string): Promise<SuccessorFrame | null> {
    return this.#core.withRecord(userId, async (record) => {
      if (!certified(record)) return null
      // The search leaves out this device, so its own id ends in null without a question, as an
      // unknown id does.
      const device = othersOf(record).find((other) => other.sdId === sdId)
      if (!device || !(await this.#core.confirm({ kind: 'remove', ...named(device) }))) return null
      return publishDevices(this.#core, record, { devices: without(record, [sdId]), rotate: true })
    })
  }

  lostOrStolen(
    userId: string,
    sessionId: string,
    nonce: string,
    lostSdIds: readonly string[],
  ): Promise<LostFrame | null> {
    return this.#core.withRecord(userId, async (record) => {
      if (!certified(record) || !record.ownPin.v2 || disowned(record)) return null
      const revoked = [...new Set(lostSdIds)]
      const lost = othersOf(record).filter(({ sdId }) => revoked.includes(sdId))
      // All or nothing: duplicates are already merged, so [phone, phone] passes with 1 and 1,
      // while [phone, stranger] fails with 1 against 2.
      if (lost.length === 0 || lost.length !== revoked.length) return null
      const kept = without(record, revoked)
      const earlier = earlierLost(record, kept)
      // An earlier frame for this head and these kept devices was already agreed to, so a retry
      // skips the question and mints no second set of keys.
      if (!earlier && !(await this.#core.confirm({ kind: 'lost', kept: kept.map(named), lost: lost.map(named) }))) {
        return null
      }
      const frame = earlier ?? (await mintLost(this.#core, record, kept, revoked))
      // The stored frame has no claim signature. It is made on each call, because it is bound to
      // the session and nonce.
      return { ...frame, claimSig: claimSigOf(record, sessionId, nonce) }
    })
  }

  /** "local": the person agreed, and there is nothing to publish before the wipe. */
  removeSelf(userId: string): Promise<SuccessorFrame | 'local' | null> {
    return this.#core.withRecord(userId, async (record) => {
      if (!certified(record)) return null
      const devices = othersOf(record)
      if (!(await this.#core.confirm({ kind: 'leave', lastDevice: devices.length === 0 }))) return null
      // The time counts from the yes, and is noted before publishing so that the wipe is covered
      // even when the result is "local".
      this.#leaveOk = { userId, at: this.#core.now() }
      return (await publishDevices(this.#core, record, { devices, rotate: true, keepHk: false })) ?? 'local'
    })
  }

  wipe(userId: string): Promise<void> {
    return this.#core.serial(async () => {
      // The remembered yes is tried first, and the question comes only when it does not apply.
      if (!this.#spendLeave(userId) && !(await this.#agreesToWipe(userId))) return
      this.#letGo()
      await this.#core.forget(userId)
    })
  }

  forgetLeave(): void {
    this.#leaveOk = null
  }

  /**
   * Good for one try: the yes is cleared before it is checked, so a wipe of another account or one
   * that comes too late uses it up as well.
   */
  #spendLeave(userId: string): boolean {
    const leave = this.#leaveOk
    this.forgetLeave()
    return leave?.userId === userId && this.#core.now() - leave.at <= SECRET_PROVISION_TTL_MS
  }

  async #agreesToWipe(userId: string): Promise<boolean> {
    // A failed load becomes a non-empty value, so an unreadable record still leads to the
    // question. With no record at all the wipe goes ahead unasked.
    const stored = await this.#core.load(userId).catch(() => 'unreadable')
    if (!stored) return true
    return (await this.#core.confirm({ kind: 'wipe', sole: await this.#core.soleOf(userId) })) !== false
  }
}
