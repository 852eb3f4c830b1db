import { isRecord, parseJson } from '../../../shared/json.ts'
import { isSecretLabel } from '../../../shared/secret/device-label.ts'
import { ensure } from '../../../shared/secret/error.ts'
import { parseStoredPin } from '../../../shared/secret/pins/stored.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import type { SecretPlatform } from '../../../shared/secret/platform.ts'
import { createChain } from '../../session/chain.ts'
import { NOT_THIS_LOGIN } from '../binding.ts'
import type { SecretConfirm, SecretConfirmAnswer, SecretConfirmRequest } from '../questions/requests.ts'
import { accountKey, heldKey, pinKey, pinKeysOf } from '../store/keys.ts'
import type { StoreChange, VaultStore } from '../store/types.ts'
import { forgetDerivedKeys, mintDeviceSecrets } from './keys.ts'
import type { SecretAccountRecord } from './record.ts'
import { knewIdentity, soleDevice } from './standing.ts'

export interface VaultOptions {
  store: VaultStore
  confirm: SecretConfirm
  /** The wall clock when not given. */
  now?: () => number
}

/** The vault wrote the rest of it, and the keychain's encryption guards it. */
const isRecordOf = (value: unknown, userId: string): value is SecretAccountRecord =>
  isRecord(value) && value.v === 1 && value.userId === userId

const heldMark = (userId: string): StoreChange => [heldKey(userId), '1']

/**
 * What the vault's modules share: the order of operations, the questions, and the stored records and pins.
 * Whatever reads a record in order to write it does so inside one `serial` task.
 */
export class VaultCore {
  readonly now: () => number
  /** By account: the retained history keys that the last complete ring pass opened. The next rotation reports them. */
  readonly lastOpenedRetained = new Map<string, readonly string[]>()
  readonly #store: VaultStore
  readonly #confirm: SecretConfirm
  readonly #chain = createChain()
  readonly #forgetListeners: ((userId: string) => void)[] = []
  #signOuts = 0
  /** A sign-out came while the running task was under way. */
  #taskIsOrphaned = false

  constructor({ store, confirm, now = Date.now }: VaultOptions) {
    this.#store = store
    this.#confirm = confirm
    this.now = now
  }

  /** Runs the tasks one at a time. A task must not call `serial` itself: it would wait for its own end. */
  serial<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    const signOutsAtCall = this.#signOuts
    return this.#chain.run(() => {
      if (signOutsAtCall !== this.#signOuts) throw new Error(NOT_THIS_LOGIN)
      this.#taskIsOrphaned = false
      return task()
    })
  }

  /** A task that begins by loading the account's record. */
  withRecord<Result>(
    userId: string,
    task: (record: SecretAccountRecord | null) => Result | Promise<Result>,
  ): Promise<Result> {
    return this.serial(async () => task(await this.load(userId)))
  }

  /** A task that begins by loading the account's record and its pin of the contact. */
  withPin<Result>(
    userId: string,
    contactId: string,
    task: (record: SecretAccountRecord | null, pin: RosterPin | null) => Result | Promise<Result>,
  ): Promise<Result> {
    return this.withRecord(userId, async (record) =>
      task(record, this.#pinFrom(await this.#store.get(pinKey(userId, contactId)), record, contactId)),
    )
  }

  /** A task that changes the account's record, if there is one. */
  update(userId: string, change: (record: SecretAccountRecord) => SecretAccountRecord): Promise<void> {
    return this.withRecord(userId, async (record) => {
      if (record) await this.save(change(record))
    })
  }

  /** Waiting tasks fail at their turn, and the running one gets a no to its question. */
  signOut(): void {
    this.#signOuts++
    this.#taskIsOrphaned = true
  }

  /** For a task that is about to open a run or make a key, after its last wait. */
  ensureSameLogin(): void {
    if (this.#taskIsOrphaned) throw new Error(NOT_THIS_LOGIN)
  }

  async confirm(request: SecretConfirmRequest): Promise<SecretConfirmAnswer> {
    if (this.#taskIsOrphaned) return false
    const signOutsAtCall = this.#signOuts
    const answer = await this.#confirm(request)
    return signOutsAtCall === this.#signOuts && answer
  }

  async load(userId: string): Promise<SecretAccountRecord | null> {
    const text = await this.#store.get(accountKey(userId))
    if (!text) return null
    // Not JSON.parse: its error quotes the text, which is full of keys.
    const record = parseJson(text)
    ensure(isRecordOf(record, userId), 'bad-input', 'vault record')
    return record
  }

  /** `pins` are stored, or deleted when null, in the same write. */
  save(record: SecretAccountRecord, pins: Iterable<[contactId: string, pin: RosterPin | null]> = []): Promise<void> {
    const { userId } = record
    return this.#store.write([
      ...(knewIdentity(record) ? [heldMark(userId)] : []),
      ...[...pins].map(([contactId, pin]): StoreChange => [pinKey(userId, contactId), pin && JSON.stringify(pin)]),
      [accountKey(userId), JSON.stringify(record)],
    ])
  }

  /** The record, with device keys that are minted and stored at first use. An existing one keeps its label. */
  async ensure(userId: string, label: string, platform: SecretPlatform): Promise<SecretAccountRecord> {
    ensure(isSecretLabel(label), 'bad-input', 'label')
    const existing = await this.load(userId)
    if (existing) return existing
    const record: SecretAccountRecord = { v: 1, userId, ...mintDeviceSecrets(), label, platform, pinIds: [] }
    await this.save(record)
    return record
  }

  /** Also for use outside a task: both reads are asked for at once, so that no write falls between them. */
  async pin(userId: string, contactId: string): Promise<RosterPin | null> {
    const [text, record] = await Promise.all([this.#store.get(pinKey(userId, contactId)), this.#loadIfReadable(userId)])
    return this.#pinFrom(text, record, contactId)
  }

  /** Saves the record too. */
  savePin(record: SecretAccountRecord, contactId: string, pin: RosterPin): Promise<void> {
    return this.save({ ...record, pinIds: [...new Set([...record.pinIds, contactId])] }, [[contactId, pin]])
  }

  /** Best effort: without a remembered login nothing can be stored, and nothing else depends on the mark. */
  async markHeld(userId: string): Promise<void> {
    await this.#store.write([heldMark(userId)]).catch(() => {})
  }

  async neverKnewIdentity(record: SecretAccountRecord): Promise<boolean> {
    return !knewIdentity(record) && (await this.#store.get(heldKey(record.userId))) === null
  }

  async soleOf(userId: string): Promise<boolean> {
    const record = await this.#loadIfReadable(userId)
    return record !== null && soleDevice(record)
  }

  /** Deletes the account's record and pins in one write, also when they can't be read. The held mark stays. */
  async forget(userId: string): Promise<void> {
    await this.#store.setAsideUnreadable()
    const record = await this.#loadIfReadable(userId)
    if (record && knewIdentity(record)) await this.markHeld(userId)
    const keys = [...pinKeysOf(userId, await this.#store.keys()), accountKey(userId)]
    await this.#store.write(keys.map((key) => [key, null]))
    this.lastOpenedRetained.delete(userId)
    forgetDerivedKeys()
    for (const listener of this.#forgetListeners) listener(userId)
  }

  /** For a module that keeps an account's keys in memory. */
  onForget(listener: (userId: string) => void): void {
    this.#forgetListeners.push(listener)
  }

  /** A pin that the record lists and the store lacks reads as red, or the next page would pass for a first contact. */
  #pinFrom(text: string | null, record: SecretAccountRecord | null, contactId: string): RosterPin | null {
    return text || record?.pinIds.includes(contactId) ? parseStoredPin(text ?? '', contactId, this.now()) : null
  }

  #loadIfReadable(userId: string): Promise<SecretAccountRecord | null> {
    return this.load(userId).catch(() => null)
  }
}
