/*
 * Produces the signed frames and signatures by which an install upgrades its roster, resets the
 * account's identity or objects to a reset. Frames are stored before they are returned, so a call
 * repeated after a lost answer gives the same roster instead of signing a rival one. Upgrades need
 * a certified record; resets work from any install that is not displaced; vetoes and reset checks
 * need only the account's AIK.
 */
import type { ResetFrame, SuccessorFrame } from '../../../../bridge/secret-records.ts'
import { ensure } from '../../../../shared/secret/error.ts'
import type { SecretPlatform } from '../../../../shared/secret/platform.ts'
import { signResetCheck, signResetLink, signVeto } from '../../../../shared/secret/roster/account-signatures.ts'
import { openSignedRoster } from '../../../../shared/secret/roster/signed.ts'
import { VIA } from '../../../../shared/secret/roster/types.ts'
import type { VaultCore } from '../core.ts'
import { mintChainStart } from '../identity.ts'
import { aikBytes, aikPub, claimSigOf, sdIdOf } from '../keys.ts'
import type { PendingRequest, SecretAccountRecord } from '../record.ts'
import { requestLists, retirePending } from '../retired.ts'
import { certified, disowned, holdsAik, restorable } from '../standing.ts'
import { follows, heldOnHead } from './signed-next.ts'
import { publishV2 } from './successor.ts'

/**
 * A stored reset is reused only while its request still lists this install's current device id;
 * otherwise a new one is minted.
 */
const pendingReset = (record: SecretAccountRecord) =>
  record.pendingKind === 'reset' && requestLists(record, sdIdOf(record)) ? record.pendingRequest : undefined

/** The held successor, the upgrade to version 2, and starting fresh or stopping someone else's fresh start. */
export class Publishing {
  readonly #core: VaultCore

  constructor(core: VaultCore) {
    this.#core = core
  }

  /** The page publishes it again before any other change, since its answer may have been lost. */
  heldNext(userId: string): Promise<SuccessorFrame | null> {
    return this.#core.withRecord(userId, (record) => (certified(record) && heldOnHead(record)?.frame) || null)
  }

  upgradeV2(userId: string): Promise<SuccessorFrame | null> {
    return this.#core.withRecord(userId, (record) => {
      if (!certified(record) || record.ownPin.v2) return null
      // Checked before signing because each upgrade generates a new history key. An entry follows
      // the head only if both AIK and previous hash match, so one from before a reset is passed
      // over.
      const earlier = record.pendingHks?.find((entry) => follows(entry, record.ownPin))
      if (earlier) return earlier.frame
      const devices = record.ownPin.devices.map((device) => ({ ...device, via: VIA.legacy }))
      // Rotating creates the account's first history key, and the upgrade flag leaves out the
      // bundle of earlier keys.
      return publishV2(this.#core, record, { devices, rotate: true, upgrade: true })
    })
  }

  /** Without `link` the server holds the reset for three days, in which the account's devices can veto it. */
  resetIdentity(
    userId: string,
    sessionId: string,
    nonce: string,
    label: string,
    platform: SecretPlatform,
  ): Promise<ResetFrame | null> {
    return this.#core.serial(async () => {
      const record = await this.#core.ensure(userId, label, platform)
      // This check comes before the user is asked, so a displaced install fails without a prompt.
      ensure(!restorable(record), 'bad-input', 'displaced')
      // Refusal returns null before anything is minted or saved.
      if (!(await this.#core.confirm({ kind: 'reset', certified: holdsAik(record) }))) return null
      const request = pendingReset(record) ?? (await this.#mintReset(record))
      // The claim signature is made anew on each call, since it covers the session and nonce, and
      // is not stored with the request.
      return { ...request, claimSig: claimSigOf(record, sessionId, nonce) }
    })
  }

  /** Asks nobody: a veto only keeps things as they are. */
  vetoSig(userId: string, resetId: string): Promise<string | null> {
    // Holding the AIK is enough here; the record need not be certified.
    return this.#core.withRecord(userId, (record) =>
      holdsAik(record) ? signVeto(aikBytes(record.aikSk), userId, resetId) : null,
    )
  }

  resetCheckSig(userId: string, ts: number): Promise<{ aikPub: string; sig: string } | null> {
    return this.#core.withRecord(userId, (record) =>
      holdsAik(record)
        ? { aikPub: record.ownPin.aikPub, sig: signResetCheck(aikBytes(record.aikSk), userId, ts) }
        : null,
    )
  }

  async #mintReset(record: SecretAccountRecord): Promise<PendingRequest> {
    const now = this.#core.now()
    const { aikSk, signed } = mintChainStart(record, now)
    // The old AIK signs over the new AIK and the hash of the new chain's first roster, which ties
    // the link to this one reset. Without a usable old AIK the value is false and the request gets
    // no link field at all.
    const link =
      holdsAik(record) &&
      !disowned(record) &&
      signResetLink(aikBytes(record.aikSk), record.userId, aikPub(aikSk), openSignedRoster(signed).hash)
    const pendingRequest = link ? { ...signed, link } : signed
    // The new key and its request are saved together before the frame leaves, as a landed reset
    // would be useless without its AIK. Earlier pending state is retired first, then overwritten.
    await this.#core.save({ ...retirePending(record, now), pendingAikSk: aikSk, pendingKind: 'reset', pendingRequest })
    return pendingRequest
  }
}
