// For tests: installs with a vault in memory and a person who answers, and a directory of rosters that they share.

import type { OwnPageResult } from '../../../bridge/secret-records.ts'
import type { ServedKeySeal } from '../../../shared/frames/secret.ts'
import { b64u, fromB64 } from '../../../shared/secret/bytes.ts'
import { type KeySealContents, sealKeySeal } from '../../../shared/secret/history/key-seal.ts'
import { newMessageUuid } from '../../../shared/secret/ids.ts'
import { CONNECTION_NONCE_BYTES, KEY_BYTES } from '../../../shared/secret/limits.ts'
import { type MessageToSeal, sealMessage } from '../../../shared/secret/message/seal-message.ts'
import { NOW, pageOf } from '../../../shared/secret/pins/test-pages.ts'
import type { PageResult, PinAsk, PinEvent, RosterPage } from '../../../shared/secret/pins/types.ts'
import { openAnyRoster } from '../../../shared/secret/roster/signed.ts'
import { extendChain, type TestChain, type TestDevice } from '../../../shared/secret/testing.ts'
import type { SecretConfirm, SecretConfirmRequest } from '../questions/requests.ts'
import { withChanges } from '../store/file-store.ts'
import { accountKey } from '../store/keys.ts'
import type { VaultStore } from '../store/types.ts'
import { keysOf } from './keys.ts'
import type { PendingRequest, SecretAccountRecord } from './record.ts'
import { SecretVault } from './vault.ts'

export const SESSION = 'session-1'
export const NONCE = b64u(new Uint8Array(CONNECTION_NONCE_BYTES).fill(7))
const PAGES_MAX = 64

export const lengthened = (chain: TestChain, rosters: number): TestChain =>
  rosters === 0 ? chain : lengthened(extendChain(chain), rosters - 1)

/** The head's history key, sealed to the device. */
export function sealOf(chain: TestChain, device: TestDevice, contents: Partial<KeySealContents> = {}): ServedKeySeal {
  const hk = chain.hks.at(-1)
  if (!hk) throw new Error('the chain is still version 1')
  const roster = { aikPub: chain.aikPub, epoch: chain.current.epoch, hkId: hk.hkId }
  const target = { ...roster, userId: chain.userId, sdId: device.sdId }
  return { ...roster, seal: sealKeySeal(target, b64u(device.xPub), { hkSk: hk.sk, ...contents }) }
}

/** A version-2 message from the chain's first device to all devices of both heads. */
export function messageOf(from: TestChain, to: TestChain, changes: Partial<MessageToSeal> = {}) {
  const party = ({ userId, current }: TestChain) => ({ userId, aikPub: current.aikPub, epoch: current.epoch })
  const version = { fromUserId: from.userId, uuid: newMessageUuid(), editSeq: 0 }
  const sealed = sealMessage({
    ...version,
    kind: 'send',
    sentAt: NOW,
    from: { ...party(from), sdId: from.devices[0]?.sdId ?? '' },
    to: party(to),
    heads: { from: from.current.hash, to: to.current.hash },
    audience: [...from.head.roster.devices, ...to.head.roster.devices],
    payload: { text: 'hello', allowForwardOut: false },
    ...changes,
  })
  return { ...sealed, version }
}

function memoryStore() {
  const store = {
    entries: new Map() as ReadonlyMap<string, string>,
    /** While set, every write fails with it. */
    failure: null as Error | null,
    get: async (key: string): Promise<string | null> => store.entries.get(key) ?? null,
    keys: async (): Promise<string[]> => [...store.entries.keys()],
    async write(changes: Parameters<VaultStore['write']>[0]): Promise<void> {
      if (store.failure) throw store.failure
      store.entries = withChanges(store.entries, changes)
    },
    async setAsideUnreadable() {},
  }
  return store satisfies VaultStore
}

/** The server's rosters, and the clock that all installs share. */
export class PlayedDirectory {
  now = NOW
  readonly #chains = new Map<string, readonly TestChain[]>()

  /** Serves these chains of one account from now on, oldest first. A lying server serves a fork or an older head. */
  serve(...chains: [TestChain, ...TestChain[]]): void {
    this.#chains.set(chains[0].userId, chains)
  }

  /** Takes a frame that a vault signed: a chain's start, or the head's successor. False when it is stale. */
  publish({ roster, sig, link }: PendingRequest): boolean {
    const head = openAnyRoster({ roster, sig })
    const { userId, aikPub, epoch, prevHash } = head.roster
    const chains = this.#chains.get(userId) ?? []
    const newest = chains.at(-1)
    if (newest?.current.hash === head.hash) return true
    const current = { aikPub, epoch, hash: head.hash }
    if (epoch > 1) {
      if (newest?.current.hash !== prevHash) return false
      const entries = [...newest.entries, { roster, sig }]
      this.#chains.set(userId, [...chains.slice(0, -1), { ...newest, entries, head, current }])
      return true
    }
    const linked = link &&
      newest && { fromAikPub: newest.aikPub, toAikPub: aikPub, toRosterHash: head.hash, linkSig: link }
    const noSecrets = { aikSk: new Uint8Array(), devices: [], hks: [] }
    const start = { userId, aikPub, entries: [{ roster, sig }], head, current, ...noSecrets }
    this.#chains.set(userId, [...chains, { ...start, ...(linked && { link: linked }) }])
    return true
  }

  page(userId: string, ask: PinAsk = {}): RosterPage {
    const chains = this.#chains.get(userId)
    return chains ? pageOf(chains, ask) : { userId, entries: [] }
  }
}

/** One install of one account. */
export class TestInstall {
  readonly store = memoryStore()
  readonly asked: SecretConfirmRequest[] = []
  readonly directory: PlayedDirectory
  readonly userId: string
  /** How the person answers. */
  answer: SecretConfirm = async () => true
  vault = this.#start()

  constructor(directory: PlayedDirectory, userId: string) {
    this.directory = directory
    this.userId = userId
  }

  /** Everything in memory is lost. */
  restart(): void {
    this.vault = this.#start()
  }

  get record(): SecretAccountRecord {
    return JSON.parse(this.store.entries.get(accountKey(this.userId)) ?? '')
  }

  /** This install as a device of a test chain. */
  get device(): TestDevice {
    const { record } = this
    return { ...keysOf(record), label: record.label, platform: record.platform }
  }

  async patch(fields: Partial<SecretAccountRecord>): Promise<void> {
    await this.store.write([[accountKey(this.userId), JSON.stringify({ ...this.record, ...fields })]])
  }

  state() {
    return this.vault.identity.state(this.userId)
  }

  /** Makes and publishes the account's first identity. Returns its chain, which a test can go on signing. */
  async createIdentity(label = 'Laptop'): Promise<TestChain> {
    const { userId } = this
    const request = await this.vault.identity.createIdentity(userId, SESSION, NONCE, label, 'desktop')
    if (!request) throw new Error('declined')
    this.directory.publish(request)
    await this.syncOwn()
    const head = openAnyRoster(request)
    const { aikPub } = head.roster
    const aikSk = fromB64(this.record.aikSk, KEY_BYTES, 'aik')
    const entries = [{ roster: request.roster, sig: request.sig }]
    const current = { aikPub, epoch: 1, hash: head.hash }
    return { userId, aikSk, aikPub, entries, head, current, devices: [this.device], hks: [] }
  }

  /** Becomes `device` with the chain's AIK, as if just approved, and walks the chain. It holds no history key. */
  async joinAs(device: TestDevice, chain: TestChain): Promise<OwnPageResult> {
    const { userId } = this
    const { label, platform } = device
    const keys = { xSk: b64u(device.xSk), edSk: b64u(device.edSk), aikSk: b64u(chain.aikSk) }
    const record = { v: 1, userId, label, platform, pinIds: [], ...keys, aikReceivedAt: this.directory.now }
    await this.store.write([[accountKey(userId), JSON.stringify(record)]])
    this.directory.serve(chain)
    return this.syncOwn()
  }

  /** Walks the own chain as the page does. Returns the last result, with the events of all pages. */
  async syncOwn(): Promise<OwnPageResult> {
    const { userId, vault, directory } = this
    const events: PinEvent[] = []
    let ask: PinAsk | undefined
    for (let pages = 0; pages < PAGES_MAX; pages++) {
      const head = await vault.own.ownHead(userId)
      ask ??= head ? { aikPub: head.aikPub, sinceEpoch: head.epoch } : {}
      const result = await vault.own.applyOwnPage(userId, directory.page(userId, ask))
      events.push(...result.events)
      if (!result.needMore) return { ...result, events }
      ask = result.ask
    }
    throw new Error('the walk does not end')
  }

  async syncContact(contactId: string): Promise<PageResult> {
    const { userId, vault, directory } = this
    let ask: PinAsk | undefined
    for (let pages = 0; pages < PAGES_MAX; pages++) {
      const head = await vault.contacts.contactHead(userId, contactId)
      ask ??= { aikPub: head?.aikPub, sinceEpoch: head?.epoch }
      const result = await vault.contacts.applyContactPage(userId, contactId, directory.page(contactId, ask))
      if (!result.needMore) return result
      ask = result.ask
    }
    throw new Error('the walk does not end')
  }

  #start(): SecretVault {
    const confirm: SecretConfirm = (request) => {
      this.asked.push(request)
      return this.answer(request)
    }
    return new SecretVault({ store: this.store, confirm, now: () => this.directory.now })
  }
}
