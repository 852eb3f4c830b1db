import type { DeviceClaim, FirstIdentityRequest, SecretVaultState } from '../../../bridge/secret-records.ts'
import { b64u } from '../../../shared/secret/bytes.ts'
import { ensure } from '../../../shared/secret/error.ts'
import { isSecretUserId } from '../../../shared/secret/ids.ts'
import { generateAik } from '../../../shared/secret/keys.ts'
import type { SecretPlatform } from '../../../shared/secret/platform.ts'
import { rosterDeviceOf, signRoster } from '../../../shared/secret/roster/signed.ts'
import { type SignedRoster, ZERO_HASH_B64 } from '../../../shared/secret/roster/types.ts'
import type { VaultCore } from './core.ts'
import { aikBytes, aikPub, claimSigOf, keysOf, sdIdOf } from './keys.ts'
import type { SecretAccountRecord } from './record.ts'
import { retirePending } from './retired.ts'
import { awaitingListed, holdsAik, restorable, stateOf } from './standing.ts'

/** How long after a sign-up in this run the first identity is made without asking. */
const SIGNUP_NOTE_MS = 15 * 60_000

/** A new AIK, and the version-1 start of its chain with this device alone. */
export function mintChainStart(record: SecretAccountRecord, now: number): { aikSk: string; signed: SignedRoster } {
  const { userId, label, platform } = record
  const aikSk = b64u(generateAik())
  const devices = [rosterDeviceOf(keysOf(record), label, platform, now, 1)]
  const roster = { userId, aikPub: aikPub(aikSk), epoch: 1, prevHash: ZERO_HASH_B64, devices }
  return { aikSk, signed: signRoster(roster, aikBytes(aikSk)) }
}

/** This install's standing, its claim on a connection, and the account's first identity. */
export class Identity {
  readonly #core: VaultCore
  readonly #signedUpHere = new Map<string, number>()

  constructor(core: VaultCore) {
    this.#core = core
  }

  state(userId: string): Promise<SecretVaultState> {
    return this.#core.withRecord(userId, stateOf)
  }

  claim(userId: string, sessionId: string, nonce: string): Promise<DeviceClaim | null> {
    return this.#core.withRecord(userId, (record) =>
      holdsAik(record) || awaitingListed(record)
        ? { sdId: sdIdOf(record), sig: claimSigOf(record, sessionId, nonce) }
        : null,
    )
  }

  noteSignUp(userId: string): void {
    if (isSecretUserId(userId)) this.#signedUpHere.set(userId, this.#core.now())
  }

  forgetSignUps(): void {
    this.#signedUpHere.clear()
  }

  /** Null when declined, or when it would have to be asked and `silent` is set. */
  createIdentity(
    userId: string,
    sessionId: string,
    nonce: string,
    label: string,
    platform: SecretPlatform,
    { silent = false } = {},
  ): Promise<FirstIdentityRequest | null> {
    return this.#core.serial(async () => {
      // Device keys made here would have the sign-out ask about secret chats that nobody ever set up.
      if (silent && !this.#isJustSignedUp(userId) && !(await this.#core.load(userId))) return null
      const record = await this.#core.ensure(userId, label, platform)
      ensure(!record.aikSk, 'bad-input', 'already holds an identity')
      ensure(!restorable(record), 'bad-input', 'displaced')
      const earlier = record.pendingKind === 'create' ? record.pendingRequest : undefined
      const allowed = silent ? earlier || (await this.#spendNote(record)) : await this.#core.confirm({ kind: 'create' })
      if (!allowed) return null
      const { roster, sig } = earlier ?? (await this.#mintPending(record))
      return { roster, sig, claimSig: claimSigOf(record, sessionId, nonce) }
    })
  }

  /** After a refusal that the server really gave. A lost answer is settled by the own chain instead. */
  discardPending(userId: string): Promise<void> {
    return this.#core.withRecord(userId, async (record) => {
      if (!record?.pendingAikSk) return
      await this.#core.save({ ...retirePending(record, this.#core.now()), pendingLost: undefined })
    })
  }

  #isJustSignedUp(userId: string): boolean {
    const notedAt = this.#signedUpHere.get(userId)
    return notedAt !== undefined && this.#core.now() - notedAt <= SIGNUP_NOTE_MS
  }

  async #spendNote(record: SecretAccountRecord): Promise<boolean> {
    const isNoted = this.#isJustSignedUp(record.userId)
    this.#signedUpHere.delete(record.userId)
    return isNoted && this.#core.neverKnewIdentity(record)
  }

  async #mintPending(record: SecretAccountRecord): Promise<SignedRoster> {
    const now = this.#core.now()
    const { aikSk, signed } = mintChainStart(record, now)
    await this.#core.save({
      ...retirePending(record, now),
      pendingAikSk: aikSk,
      pendingKind: 'create',
      pendingRequest: signed,
    })
    return signed
  }
}
