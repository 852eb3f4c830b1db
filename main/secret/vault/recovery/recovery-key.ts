import type { SuccessorFrame } from '../../../../bridge/secret-records.ts'
import {
  buildRecoveryQr,
  encodeRecoveryCode,
  formatRecoveryCode,
  generateRecoveryKey,
} from '../../../../shared/secret/recovery/code.ts'
import { deriveRecoveryKeys, recoveryAnchor, zeroRecovery } from '../../../../shared/secret/recovery/keys.ts'
import type { VaultCore } from '../core.ts'
import { publishV2 } from '../publishing/successor.ts'
import type { PinnedRecord } from '../record.ts'
import { certified, disowned } from '../standing.ts'

/** As long as the window shows the key. */
const SAVE_WITHIN_MS = 10 * 60_000

/** The roster's entry for the key, and the anchor that ties it to the head's AIK. */
function listingOf(rk: Uint8Array, { userId, ownPin: head }: PinnedRecord, now: number) {
  const keys = deriveRecoveryKeys(rk, userId)
  const { recPub, recAuthPub } = keys
  const anchor = recoveryAnchor(keys.anchorKey, userId, head.aikPub, recPub)
  zeroRecovery(keys)
  return {
    recovery: { recPub, recAuthPub, recAddedAt: now, recAddedEpoch: head.epoch + 1 },
    anchor: { recPub, anchorAikPub: head.aikPub, anchor, links: [] },
  }
}

/** Making, listing and removing the account's recovery key. The key itself is never stored. */
export class RecoveryKey {
  readonly #core: VaultCore
  /** By account, the key that is being shown. */
  readonly #pendingRk = new Map<string, { rk: Uint8Array; at: number }>()

  constructor(core: VaultCore) {
    this.#core = core
  }

  /** The result is for the main process's own window, and never for the page. */
  recoveryBegin(userId: string): Promise<{ code: string; qr: string } | null> {
    return this.#core.withRecord(userId, (record) => {
      this.#core.ensureSameLogin()
      if (!certified(record) || !record.ownPin.v2 || disowned(record)) return null
      this.recoveryEnd(userId)
      const rk = generateRecoveryKey()
      this.#pendingRk.set(userId, { rk, at: this.#core.now() })
      return { code: formatRecoveryCode(encodeRecoveryCode(rk)), qr: buildRecoveryQr(userId, rk) }
    })
  }

  recoverySave(userId: string): Promise<SuccessorFrame | null> {
    return this.#core.withRecord(userId, async (record) => {
      const pending = this.#pendingRk.get(userId)
      if (!certified(record) || !record.ownPin.v2 || !pending) return null
      const agreed = await this.#core.confirm({ kind: 'recovery-save', replace: Boolean(record.ownPin.v2.recovery) })
      // An ended key is all zeros: listing it would let anyone restore the account.
      if (!agreed || this.#pendingRk.get(userId) !== pending) return null
      const now = this.#core.now()
      if (now - pending.at > SAVE_WITHIN_MS) {
        this.recoveryEnd(userId)
        return null
      }
      const { devices } = record.ownPin
      return publishV2(this.#core, record, { devices, rotate: false, ...listingOf(pending.rk, record, now) })
    })
  }

  /** Whether the verified head lists the key that was just made. */
  recoverySaved(userId: string): Promise<boolean> {
    return this.#core.withRecord(userId, (record) => {
      const pending = this.#pendingRk.get(userId)
      if (!certified(record) || !pending) return false
      return record.ownPin.v2?.recovery?.recPub === listingOf(pending.rk, record, pending.at).recovery.recPub
    })
  }

  recoveryRemove(userId: string): Promise<SuccessorFrame | null> {
    return this.#core.withRecord(userId, async (record) => {
      if (!certified(record) || !record.ownPin.v2?.recovery) return null
      if (!(await this.#core.confirm({ kind: 'recovery-remove' }))) return null
      return publishV2(this.#core, record, { devices: record.ownPin.devices, rotate: true, recovery: null })
    })
  }

  /** At once, also while a question is open. */
  recoveryEnd(userId: string): void {
    this.#pendingRk.get(userId)?.rk.fill(0)
    this.#pendingRk.delete(userId)
  }

  endAll(): void {
    for (const userId of this.#pendingRk.keys()) this.recoveryEnd(userId)
  }
}
