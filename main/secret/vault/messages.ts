/*
 * Signs outgoing message headers and unwraps the content keys of incoming messages, so that the
 * page gets a signature or one message's key but no long-term secret. Each method loads the record
 * through the core, checks what standing the operation needs, and answers null if anything fails.
 * Signing is the strictest: the header must agree with the own pin and the contact's pin.
 * `noteSplitView` is the one method here that writes, and it marks a contact's pin after checking
 * a signed contradiction.
 */
import type {
  HkContext,
  HkWrappedKey,
  SecretMessageContext,
  SignedEnvelope,
  WrappedKey,
} from '../../../bridge/secret-records.ts'
import { b64u, fromB64 } from '../../../shared/secret/bytes.ts'
import { orNull } from '../../../shared/secret/error.ts'
import { heldHk } from '../../../shared/secret/history/ring.ts'
import { HASH_BYTES, KEY_BYTES } from '../../../shared/secret/limits.ts'
import { openHkWrap, openMessageKey } from '../../../shared/secret/message/content-key.ts'
import { decodeHeaderB64, headerVersion } from '../../../shared/secret/message/header.ts'
import { ctBytes, signMessage, verifyMessage } from '../../../shared/secret/message/signature.ts'
import { ENVELOPE_V2_VERSION, type HeaderParty, type MessageHeader } from '../../../shared/secret/message/types.ts'
import { markSplitView } from '../../../shared/secret/pins/marks.ts'
import { everHkIds, pinHashAt, pinUsable } from '../../../shared/secret/pins/queries.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import type { VaultCore } from './core.ts'
import { heldHkIds } from './history/ring-keys.ts'
import { keysOf, sdIdOf } from './keys.ts'
import type { MaybeRecord, PinnedRecord } from './record.ts'
import { awaitingListed, certified, disowned } from './standing.ts'

/**
 * An install that is listed but still waiting for the answer about changed keys may sign only
 * after a clear yes. A disowned one may not sign, whatever else holds.
 */
function maySign(record: MaybeRecord): boolean {
  if (!record || disowned(record)) return false
  return certified(record) || (awaitingListed(record) && record.awaitingKey.ok === true && !record.awaitingKey.no)
}

/**
 * The roster hash is compared only in version 2. A version-1 header is held to user, AIK and epoch
 * alone.
 */
const namesHead = (party: HeaderParty, pin: RosterPin, isV2: boolean) =>
  party.userId === pin.userId &&
  party.aikPub === pin.aikPub &&
  party.epoch === pin.epoch &&
  (!isV2 || party.head === pin.rosterHash)

/** The page builds the header, so every claim in it is held against the vault's own pins. */
function fitsPins(header: MessageHeader, own: RosterPin, peer: RosterPin): boolean {
  const isV2 = headerVersion(header) === ENVELOPE_V2_VERSION
  // The version must be exactly what both pins allow: version 2 if both sides have it, otherwise
  // version 1. This stops the page from choosing the older format for two version-2 accounts.
  if (!pinUsable(peer) || isV2 !== Boolean(own.v2 && peer.v2)) return false
  // Devices in the pin's `dropped` list don't count as readers, even though the pin still lists
  // them.
  const reachable = peer.devices.filter(({ sdId }) => !peer.side?.dropped.includes(sdId))
  // The own devices count too, since they also read what this one sends. One id outside this set
  // in the audience is enough to refuse the signature.
  const readers = new Set([...own.devices, ...reachable].map(({ sdId }) => sdId))
  return (
    namesHead(header.from, own, isV2) &&
    namesHead(header.to, peer, isV2) &&
    header.audience.every((sdId) => readers.has(sdId))
  )
}

/** Whether a listed device of the contact signed another roster hash than the pin recorded for that epoch. */
function provesSplitView({ userId }: PinnedRecord, pin: RosterPin, envelope: SignedEnvelope): boolean {
  const { header, bytes } = decodeHeaderB64(envelope.header)
  const { from, to } = header
  if (headerVersion(header) !== ENVELOPE_V2_VERSION || from.userId !== pin.userId || to.userId !== userId) return false
  const recorded = pinHashAt(pin, from.aikPub, from.epoch)
  // Without a recorded hash for that epoch there is nothing to contradict, and an equal hash is no
  // contradiction.
  if (!recorded || !from.head || recorded === from.head) return false
  // The signer must have been listed by the epoch it speaks for. For a header of epoch 5, a device
  // added in epoch 3 can prove a split, and one added in epoch 7 can't.
  const signer = pin.devices.find(({ sdId, addedEpoch }) => sdId === from.sdId && addedEpoch <= from.epoch)
  const ct = ctBytes(envelope.ct, ENVELOPE_V2_VERSION)
  if (!signer || !ct) return false
  // Only the signature makes this a proof. Without it the page could turn a contact red with a
  // header it made up.
  return verifyMessage(fromB64(signer.edPub, KEY_BYTES, 'edPub'), bytes, ct, envelope.sig)
}

/** The part of sealing and opening a message that needs a secret key. A failed check is null, without a reason. */
export class Messages {
  readonly #core: VaultCore

  constructor(core: VaultCore) {
    this.#core = core
  }

  messageContext(userId: string, peerId: string): Promise<SecretMessageContext | null> {
    return this.#core.withPin(userId, peerId, (record, peer) => {
      if (!record) return null
      // A tampered own pin is shown as well, so the page can see that state. Otherwise `own` is
      // null, while the device id is still given.
      const showsOwn = certified(record) || awaitingListed(record) || record.ownPin?.tampered
      return { sdId: sdIdOf(record), own: (showsOwn && record.ownPin) || null, peer }
    })
  }

  signMessage(userId: string, headerB64: string, ctHashB64: string): Promise<string | null> {
    return this.#core.withRecord(userId, async (record) => {
      // Input that doesn't decode becomes null here and is refused below together with missing
      // standing.
      const decoded = orNull(() => decodeHeaderB64(headerB64))
      const ctHash = orNull(() => fromB64(ctHashB64, HASH_BYTES, 'ctHash'))
      if (!record?.ownPin || !maySign(record) || !decoded || !ctHash) return null
      const { header, bytes } = decoded
      const { sdId, edSk } = keysOf(record)
      // The header must name this very device as sender, and a message to the own account isn't
      // signed.
      if (header.from.sdId !== sdId || header.to.userId === userId) return null
      const peer = await this.#core.pin(userId, header.to.userId)
      // Signs the same bytes that the checked header was decoded from, so what was checked and
      // what is signed can't differ.
      return peer && fitsPins(header, record.ownPin, peer) ? signMessage(edSk, bytes, ctHash) : null
    })
  }

  /** Needs no standing: the wrap is addressed to this very device. */
  openMessageKey(userId: string, { fromUserId, uuid, editSeq, wrap }: WrappedKey): Promise<string | null> {
    return this.#core.withRecord(userId, (record) => {
      if (!record) return null
      // The wrap is opened with this device's current keys, together with the sender, message id
      // and edit number given by the caller.
      const { sdId, xSk, xPub } = keysOf(record)
      const ck = openMessageKey(wrap, fromUserId, uuid, editSeq, sdId, xSk, xPub)
      return ck && b64u(ck)
    })
  }

  openMessageHkKey(userId: string, { fromUserId, uuid, editSeq, hkId, wrap }: HkWrappedKey): Promise<string | null> {
    return this.#core.withRecord(userId, (record) => {
      // Unlike a wrap for the device, this one is for a key of the account, so the device must be
      // certified and hold the ring key with this id.
      const hkSk = certified(record) && record.hk ? heldHk(record.hk, hkId) : null
      const ck = hkSk && openHkWrap(wrap, fromUserId, uuid, editSeq, userId, hkSk)
      return ck && b64u(ck)
    })
  }

  hkContext(userId: string): Promise<HkContext | null> {
    // `held` is what this install can open with, and `listed` is what the own pin names. The two
    // can differ.
    return this.#core.withRecord(userId, (record) =>
      certified(record) && record.hk ? { held: heldHkIds(record.hk), listed: [...everHkIds(record.ownPin)] } : null,
    )
  }

  /** Turns the contact red, once every part of the page's report is verified. */
  noteSplitView(userId: string, contactId: string, envelope: SignedEnvelope): Promise<RosterPin | null> {
    return this.#core.withPin(userId, contactId, async (record, pin) => {
      // A contact that is red already keeps its first mark.
      if (!certified(record) || !pin || pin.tampered) return null
      // A malformed envelope makes the check throw, which counts the same as no proof.
      if (!orNull(() => provesSplitView(record, pin, envelope))) return null
      const marked = markSplitView(pin, this.#core.now())
      // Saved before it is returned, so the page doesn't hear of a mark that failed to be stored.
      await this.#core.savePin(record, contactId, marked)
      return marked
    })
  }
}
