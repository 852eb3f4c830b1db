// The checks of one received envelope, in their fixed order. No key is asked for before the signature has verified.

import { gcm } from '@noble/ciphers/aes.js'
import { fromB64 } from '../bytes.ts'
import { orNull } from '../error.ts'
import { KEY_BYTES, NONCE_BYTES, SECRET_SENT_AT_SKEW_MS } from '../limits.ts'
import type { RosterPin } from '../pins/types.ts'
import { messageAad } from './content-key.ts'
import { findKey, type KeySources } from './find-key.ts'
import { type AuditContext, headAudit, type PublicAudit, publicAudit } from './head-audit.ts'
import { decodeHeaderB64, headerVersion, isV2Header } from './header.ts'
import type { OpenFailure } from './open-failure.ts'
import { decodePayload } from './payload.ts'
import { deviceAt, holdsAik, type ListedDevice, type MaybePin, pinV2At } from './pin-views.ts'
import { ctBytes, verifyMessage } from './signature.ts'
import type { MessageHeader, MessagePayload, SecretEnvelope } from './types.ts'

export type OpenWarning = 'removed-device' | 'split-view' | 'downgrade' | 'audience' | 'skew'

export interface OpenContext extends AuditContext, KeySources {
  myUserId: string
  peerId: string
  /** The server's time of the row, or of its last edit. */
  rowAt: number
  /** The sender's chain was fetched for this version of the row. */
  fetched?: boolean
}

export interface OpenedMessage {
  ok: true
  header: MessageHeader
  payload: MessagePayload
  warnings: OpenWarning[]
  deviceLabel: string
  audit?: PublicAudit
  /** For the backfill, which wraps it again. */
  ck: Uint8Array
}

type OpenResult = OpenedMessage | { ok: false; reason: OpenFailure; header?: MessageHeader; audit?: PublicAudit }

/**
 * What the later checks need once the sender is accepted. The recipient's pin may be missing, but
 * the sender's may not.
 */
interface Sender {
  isMine: boolean
  signer: ListedDevice
  senderPin: RosterPin
  recipientPin: MaybePin
}

/**
 * A returned string is the reason for refusal, an object the accepted sender. Nothing is proven
 * yet at this point: the header only claims a device, and the signature is checked against that
 * device's key afterwards.
 */
function judgeSender(
  { from, to }: MessageHeader,
  { myUserId, peerId, pins, fetched }: OpenContext,
): Sender | OpenFailure {
  const isMine = from.userId === myUserId && to.userId === peerId
  // The two accounts must be exactly this thread's pair, in one direction or the other.
  if (!isMine && !(from.userId === peerId && to.userId === myUserId)) return 'wrong-thread'
  const [senderPin, recipientPin] = isMine ? [pins.own, pins.peer] : [pins.peer, pins.own]
  // A missing own pin stays 'stale' even after a fetch, because fetched speaks of the sender's
  // chain only. For a peer the next check turns the same gap into 'unknown-device' once a fetch
  // has brought nothing.
  if (isMine && !senderPin) return 'stale'
  const signer = deviceAt(senderPin, from.aikPub, from.epoch, from.sdId)
  if (!senderPin || signer.kind === 'unknown-aik') return fetched ? 'unknown-device' : 'stale'
  if (signer.kind === 'listed') return { isMine, signer, senderPin, recipientPin }
  // The remaining kinds, such as 'forgotten' or 'pending', are failure reasons under the same name
  // and pass through. A new kind in deviceAt therefore needs an entry in OpenFailure too.
  return signer.kind === 'not-listed' ? 'unknown-device' : signer.kind
}

function readPayload(plain: Uint8Array, header: MessageHeader): MessagePayload | null {
  const payload = orNull(() => decodePayload(plain, header.kind, headerVersion(header)))
  const quoted = payload?.replyTo?.fromUserId
  // A reply may quote only one of the two people in the thread. A quote from anyone else makes the
  // whole payload null, which ends as 'bad-payload'.
  return quoted === undefined || quoted === header.from.userId || quoted === header.to.userId ? payload : null
}

/**
 * A recipient identity that the pin neither has nor held is strange at once. Otherwise an id
 * counts only if both sides clearly answer 'not-listed'; 'forgotten' or 'stale' on either side
 * leaves the question open and gives no warning.
 */
function hasStrangeAudience({ from, to, audience }: MessageHeader, { senderPin, recipientPin }: Sender): boolean {
  if (recipientPin?.aikPub && to.aikPub !== recipientPin.aikPub && !holdsAik(recipientPin, to.aikPub)) return true
  return audience.some(
    (sdId) =>
      deviceAt(senderPin, from.aikPub, from.epoch, sdId).kind === 'not-listed' &&
      deviceAt(recipientPin, to.aikPub, to.epoch, sdId).kind === 'not-listed',
  )
}

/** Asked of the newest list: the signer picks the identity in its header, and may pick one that it left in good standing. */
function wasRemoved({ device: { sdId }, held }: ListedDevice, { devices, side }: RosterPin): boolean {
  // A device that a side walk is about to drop counts as gone already, though the list still names
  // it.
  const isListedNow = devices.some((device) => device.sdId === sdId) && !side?.dropped.includes(sdId)
  return !isListedNow || held?.removed === true
}

function warningsOf(header: MessageHeader, sender: Sender, isSplit: boolean, rowAt: number): OpenWarning[] {
  const { from, to } = header
  const { signer, senderPin, recipientPin } = sender
  // A version 1 header is a downgrade only if both pins were at version 2 by the epochs it names,
  // so messages from before an upgrade stay without a warning.
  const bothV2 = pinV2At(senderPin, from.aikPub, from.epoch) && pinV2At(recipientPin, to.aikPub, to.epoch)
  // This order is the order of the result. The skew limit itself is still allowed: ten minutes
  // apart gives no warning, one millisecond more does.
  const checks: [OpenWarning, unknown][] = [
    ['removed-device', wasRemoved(signer, senderPin)],
    ['split-view', isSplit],
    ['downgrade', headerVersion(header) === 1 && bothV2],
    ['audience', hasStrangeAudience(header, sender)],
    ['skew', Math.abs(header.sentAt - rowAt) > SECRET_SENT_AT_SKEW_MS],
  ]
  return checks.filter(([, applies]) => applies).map(([warning]) => warning)
}

/** Never throws for a bad envelope. Take the envelope from `readEnvelope`. */
export async function openMessage(envelope: SecretEnvelope, context: OpenContext): Promise<OpenResult> {
  const decoded = orNull(() => decodeHeaderB64(envelope.header))
  if (!decoded) return { ok: false, reason: 'bad-header' }
  const { header, bytes } = decoded
  const refused = (reason: OpenFailure) => ({ ok: false, reason, header }) as const

  const sender = judgeSender(header, context)
  if (typeof sender === 'string') return refused(sender)
  const { device } = sender.signer
  // The ciphertext must parse first because the signature check takes it as input. Bad encoding or
  // size thus gives 'bad-ct' before the signature is looked at.
  const ct = ctBytes(envelope.ct, headerVersion(header))
  if (!ct) return refused('bad-ct')
  const edPub = orNull(() => fromB64(device.edPub, KEY_BYTES, 'edPub'))
  if (!edPub || !verifyMessage(edPub, bytes, ct, envelope.sig)) return refused('bad-sig')

  // The audit draws conclusions from the signed heads, so it has to stay below the signature
  // check. Version 1 headers carry none and give null.
  const audit = isV2Header(bytes) ? headAudit(header, sender.isMine, sender.signer, sender.senderPin, context) : null
  const audited = audit && { audit: publicAudit(audit) }
  const key = await findKey(header, envelope, context)
  // A missing key does not void what the signed header says, so the audit goes out with this
  // refusal too.
  if (typeof key === 'string') return { ...refused(key), ...audited }

  // Decryption throws if the tag does not match, and orNull turns that into null. The header bytes
  // go in through messageAad, so a ciphertext made for another header fails here even when it was
  // signed together with this one.
  const plain = orNull(() =>
    gcm(key.encKey, fromB64(header.nonce, NONCE_BYTES, 'nonce'), messageAad(bytes)).decrypt(ct),
  )
  if (!plain) return refused('bad-ct')
  const payload = readPayload(plain, header)
  if (!payload) return refused('bad-payload')
  const warnings = warningsOf(header, sender, audit?.split ?? false, context.rowAt)
  return { ok: true, header, payload, warnings, deviceLabel: device.label, ...audited, ck: key.ck }
}
