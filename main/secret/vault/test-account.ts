// For tests: one account's installs, the keys that its server keeps, and the steps that a page takes between the two.

import type { RingReply, RingStep, SuccessorFrame } from '../../../bridge/secret-records.ts'
import type { ServedKeySeal } from '../../../shared/frames/secret.ts'
import { b64u, fromB64 } from '../../../shared/secret/bytes.ts'
import type { RingAsk, ServedBundle } from '../../../shared/secret/history/types.ts'
import { newMessageUuid } from '../../../shared/secret/ids.ts'
import { hkIdOf } from '../../../shared/secret/keys.ts'
import { KEY_BYTES } from '../../../shared/secret/limits.ts'
import { openMessage } from '../../../shared/secret/message/open-message.ts'
import { sealMessage } from '../../../shared/secret/message/seal-message.ts'
import { openAnyRoster } from '../../../shared/secret/roster/signed.ts'
import { PlayedDirectory, TestInstall } from './test-vault.ts'

/**
 * Turns any falsy value into a throw, so an empty string or 0 fails just as null does. The type
 * lets `false` in, so that callers can pass a check joined to a value with `&&`.
 */
export function must<Value>(value: Value | null | undefined | false): Value {
  if (!value) throw new Error('expected a value')
  return value
}

/** Up to the approver's accepted hello. Sessions are named "approver" and "newcomer". */
export async function greet(approver: TestInstall, newcomer: TestInstall, label = 'Desktop') {
  // The newcomer must begin first, because the approver's run starts from the code that this
  // returns.
  const shown = await newcomer.vault.joining.joinBegin(newcomer.userId, label, 'desktop')
  const begun = await approver.vault.approving.approveBegin(approver.userId, { kind: 'code', code: shown.code })
  const offer = must('offer' in begun && begun.offer)
  const { hello } = must(await newcomer.vault.joining.joinOffer('approver', offer))
  // The verdict is handed back unchecked, so a test can also look at a hello that was turned down.
  return { shown, begun, offer, hello, verdict: await approver.vault.approving.approveHello('newcomer', hello) }
}

/** From an accepted hello to the roster that lists the newcomer, which is not published yet. */
export async function handOver(approver: TestInstall, newcomer: TestInstall) {
  // The key frame has to reach the newcomer before there is a confirmation, and `approveFinish`
  // needs that confirmation to give its result.
  const { key } = must(await approver.vault.approving.approveConsent())
  const { confirm } = must(await newcomer.vault.joining.joinKey('approver', key))
  return approver.vault.approving.approveFinish('newcomer', confirm)
}

/**
 * Plays the server for one account. Rosters go to the directory, while seals and bundles gather
 * here from published frames and are never removed, so an install that catches up late still finds
 * the old ones.
 */
export class TestAccount {
  readonly directory: PlayedDirectory
  readonly userId: string
  blob: string | null = null
  readonly #seals: (ServedKeySeal & { sdId: string })[] = []
  readonly #bundles: (ServedBundle & { hkId: string })[] = []

  /**
   * Accounts that write to each other must be given the same directory, since an install looks up
   * its contacts' chains in its own. By default each account gets a separate one.
   */
  constructor(userId = 'alice', directory = new PlayedDirectory()) {
    this.userId = userId
    this.directory = directory
  }

  install(): TestInstall {
    return new TestInstall(this.directory, this.userId)
  }

  /**
   * With `v2` false the account stays at the roster that `createIdentity` published. That one goes
   * straight to the directory and not through `publish` below.
   */
  async first({ v2 = true } = {}): Promise<TestInstall> {
    const install = this.install()
    await install.createIdentity()
    if (v2) await this.land(install, await install.vault.publishing.upgradeV2(this.userId))
    return install
  }

  /**
   * Landing comes before catching up: the newcomer's walk must find the roster that lists it, and
   * `publish` is what files its seals.
   */
  async add(approver: TestInstall, label?: string, newcomer = this.install()): Promise<TestInstall> {
    await greet(approver, newcomer, label)
    await this.land(approver, await handOver(approver, newcomer))
    await this.catchUp(newcomer)
    return newcomer
  }

  /** False when another change took the epoch. */
  publish(by: TestInstall, frame: SuccessorFrame): boolean {
    // The directory decides first, so a stale frame changes neither the blob nor the stored keys.
    if (!this.directory.publish(frame)) return false
    const opened = openAnyRoster(frame)
    this.blob = frame.blob ?? this.blob
    // Without a history key in the roster there is no `hkId` to file keys under.
    if (opened.version === 1 || !opened.roster.hk) return true
    const { aikPub, epoch, hk } = opened.roster
    const hkId = hkIdOf(hk.hkPub)
    const { seals = [], hkBundle: bundle } = frame.keys ?? {}
    // A frame's seals gain the roster's AIK, epoch and `hkId` here, which `catchUp` then serves
    // along with them.
    this.#seals.push(...seals.map((seal) => ({ ...seal, aikPub, epoch, hkId })))
    if (bundle) this.#bundles.push({ hkId, bundle, madeBySdId: by.device.sdId, fromPublish: true })
    return true
  }

  async land(by: TestInstall, frame: SuccessorFrame | string | null): Promise<void> {
    // A string or null in place of a frame throws, and so does a stale frame. The sync afterwards
    // makes the publisher take in its own new roster.
    must(typeof frame !== 'string' && this.publish(by, must(frame)))
    await by.syncOwn()
  }

  /** Walks the own chain, and collects the keys that wait for the install. */
  async catchUp(install: TestInstall): Promise<void> {
    await install.syncOwn()
    // Seals of all epochs are served, not just those of the newest roster.
    const seals = this.#seals.filter(({ sdId }) => sdId === install.device.sdId)
    await install.vault.seals.openKeySeals(this.userId, seals)
    await this.runPass((step) => install.vault.ring.ringStep(this.userId, step))
  }

  async runPass<Done>(take: (step: RingStep) => Promise<RingReply<Done>>): Promise<Done | null> {
    let reply = await take({ begin: true })
    // The pass ends at the first reply without an `ask`. There is no cap on the number of steps.
    while ('ask' in reply) reply = await take({ answer: this.#answer(reply.ask) })
    return reply.done
  }

  /** Lists a new recovery key, and returns its code. */
  async saveRecoveryKey(by: TestInstall): Promise<string> {
    const { code } = must(await by.vault.recovery.recoveryBegin(this.userId))
    await this.land(by, await by.vault.recovery.recoverySave(this.userId))
    return code
  }

  #answer(ask: RingAsk) {
    // A put is acknowledged but not stored, so only bundles from published frames are ever served.
    if (ask.kind === 'put') return null
    if (ask.kind === 'bundles') return this.#bundles.filter(({ hkId }) => hkId === ask.hkId)
    return {
      retained: this.#bundles.map(({ hkId, madeBySdId }) => ({ hkId, makers: [madeBySdId], ackedByYou: false })),
    }
  }
}

/** A message to all devices that the sender's pins list, after it has fetched the recipient's chain. */
export async function send(sender: TestInstall, toUserId: string, text: string) {
  const { userId, vault, directory } = sender
  await sender.syncContact(toUserId)
  const context = must(await vault.messages.messageContext(userId, toUserId))
  const [own, peer] = [must(context.own), must(context.peer)]
  // Heads and history key wraps need version 2 on both sides. One version-1 party turns them off
  // for the whole message.
  const isV2 = own.v2 && peer.v2
  const sealed = sealMessage({
    kind: 'send',
    uuid: newMessageUuid(),
    editSeq: 0,
    sentAt: directory.now,
    from: { userId, aikPub: own.aikPub, epoch: own.epoch, sdId: context.sdId },
    to: { userId: toUserId, aikPub: peer.aikPub, epoch: peer.epoch },
    audience: [...own.devices, ...peer.devices],
    payload: { text, allowForwardOut: false },
    heads: isV2 && { from: own.rosterHash, to: peer.rosterHash },
    hkWrapsTo: isV2 && [own, peer].map((pin) => ({ userId: pin.userId, hkPub: must(pin.v2?.hk).hkPub })),
  })
  const ctHash = b64u(sealed.ctHash)
  const sig = must(await vault.messages.signMessage(userId, sealed.headerB64, ctHash))
  return { ...sealed, header: sealed.headerB64, ctHash, sig, between: [userId, toUserId], at: directory.now }
}

const keyBytes = (ck: string | null) => (ck ? fromB64(ck, KEY_BYTES, 'ck') : null)

/** The message's text, or null when the install can't open it. */
export async function read(reader: TestInstall, message: Awaited<ReturnType<typeof send>>): Promise<string | null> {
  const { userId, vault } = reader
  // Works for the sender's other devices too: with `between` as alice and bob, any install of
  // alice gets bob as the peer. A message to oneself throws, as no other party is found.
  const peerId = must(message.between.find((party) => party !== userId))
  await reader.syncContact(peerId)
  const { own, peer, sdId: mySdId } = must(await vault.messages.messageContext(userId, peerId))
  // `wrap` is undefined for a device that wasn't in the audience, such as one added after sending.
  // The account's history key wraps are then what is left to open the message with.
  const envelope = {
    ...message,
    wrap: message.wraps.find(({ sdId }) => sdId === mySdId)?.wrap,
    hkWraps: message.hkWraps.filter((wrap) => wrap.userId === userId),
  }
  const hk = await vault.messages.hkContext(userId)
  const opened = await openMessage(envelope, {
    myUserId: userId,
    mySdId,
    peerId,
    pins: { own, peer },
    rowAt: message.at,
    unwrap: (wrapped) => vault.messages.openMessageKey(userId, wrapped).then(keyBytes),
    hk: {
      held: new Set(hk?.held),
      listed: new Set(hk?.listed),
      unwrap: (wrapped) => vault.messages.openMessageHkKey(userId, wrapped).then(keyBytes),
    },
  })
  return opened.ok ? opened.payload.text : null
}
