// All that can be checked of a sealed message without reading it.
import type { DmRejectReason, SealedFields } from '../../../shared/frames/index.ts'
import { allDistinct, fromB64 } from '../../../shared/secret/bytes.ts'
import { orNull } from '../../../shared/secret/error.ts'
import { KEY_BYTES } from '../../../shared/secret/limits.ts'
import { isHkWrapShape, isMsgWrapShape } from '../../../shared/secret/message/content-key.ts'
import { decodeHeaderB64, headerVersion } from '../../../shared/secret/message/header.ts'
import { ctBytes, verifyMessage } from '../../../shared/secret/message/signature.ts'
import type { HeaderParty, MessageHeader } from '../../../shared/secret/message/types.ts'
import type { Seat } from '../../chat/kinds.ts'
import type { Context } from '../../core/context.ts'
import type { Caller } from '../../core/peers.ts'
import { claimOf } from '../devices.ts'
import { deviceIn, type Head, headOf, hkIdIn } from '../identities.ts'
import type { Envelope } from './envelopes.ts'

/**
 * Undefined from refusalOf means that the message may be stored; a value of this type goes to the
 * sender as the reason.
 */
export type Refusal = DmRejectReason | 'invalid'

interface Sealed {
  envelope: Envelope
  header: MessageHeader
  headerBytes: Uint8Array
}

/**
 * Order doesn't matter but repeats do: ['b', 'a'] equals ['a', 'b'], while ['a', 'a'] and ['a']
 * differ. toSorted leaves the callers' arrays as they were.
 */
const sameIds = (a: readonly string[], b: readonly string[]) => a.toSorted().join() === b.toSorted().join()

/** Undefined unless the header decodes and names the caller's account as the author. */
export function readSealed(caller: Caller, { header, ct, sig, wraps, hkWraps = [] }: SealedFields): Sealed | undefined {
  // A header that doesn't decode gives null here, and the missing userId then differs from the
  // caller's, so one comparison covers both failures.
  const decoded = orNull(() => decodeHeaderB64(header))
  if (decoded?.header.from.userId !== caller.userId) return undefined
  const { kind, uuid, editSeq } = decoded.header
  // Entries are rebuilt field by field, so that nothing else a client put in them gets stored. The
  // kind, uuid and editSeq come from the signed header, not from the frame around it.
  const envelope = {
    ...{ header, ct, sig, kind, uuid, editSeq },
    wraps: wraps.map(({ sdId, wrap }) => ({ sdId, wrap })),
    hkWraps: hkWraps.map(({ userId, hkId, wrap }) => ({ userId, hkId, wrap })),
  }
  return { envelope, header: decoded.header, headerBytes: decoded.bytes }
}

/**
 * A party may leave out its head hash. The head's own hash then stands in and matches itself, so
 * that only the AIK and the epoch decide.
 */
const isCurrent = (party: HeaderParty, head: Head) =>
  party.aikPub === head.aikPub && party.epoch === head.epoch && (party.head ?? head.hash) === head.hash

/**
 * Demands exactly one message wrap for each id in the audience: for a and b, the wraps a, b, b
 * fail. History key wraps may be absent, but there is at most one per account, and it must name
 * the key of that account's present head.
 */
function wrapsFit({ envelope: { wraps, hkWraps }, header }: Sealed, heads: Head[]): boolean {
  const isForHead = (userId: string, hkId: string) =>
    heads.some((head) => head.userId === userId && hkIdIn(head) === hkId)
  return (
    sameIds(
      wraps.map(({ sdId }) => sdId),
      header.audience,
    ) &&
    wraps.every(({ wrap }) => isMsgWrapShape(wrap)) &&
    allDistinct(hkWraps.map(({ userId }) => userId)) &&
    hkWraps.every(({ userId, hkId, wrap }) => isForHead(userId, hkId) && isHkWrapShape(wrap))
  )
}

/**
 * Expects a result of readSealed, which has already tied the author to the caller. The order sets
 * the answer: missing identities come first, then outdated heads as "secret-held", and only a
 * message sealed for the present heads can be "invalid" for its audience, wraps or signature.
 */
export function refusalOf(ctx: Context, caller: Caller, seat: Seat, sealed: Sealed): Refusal | undefined {
  const { envelope, header, headerBytes } = sealed
  const [own, peer] = [headOf(ctx, seat.userId), headOf(ctx, seat.convoId)]
  const device = deviceIn(own, claimOf(caller))
  if (!own || !device) return 'secret-unavailable'
  if (!peer || peer.devices.length === 0) return 'secret-no-identity'
  if (header.to.userId !== peer.userId) return 'invalid'
  // A message that was sealed for an older list may be readable by a device that was removed since.
  if (!isCurrent(header.from, own) || !isCurrent(header.to, peer)) return 'secret-held'

  // The audience has to name the devices of both accounts, the sending one included. With a and b
  // on one side and c on the other, a message for a and c is refused.
  const everyDevice = new Set([...own.devices, ...peer.devices].map(({ sdId }) => sdId))
  const ct = ctBytes(envelope.ct, headerVersion(header))
  // The signature comes last, so it is computed only when the cheaper tests hold and the
  // ciphertext has decoded. Its key is taken from the roster entry of the claimed device, never
  // from the frame.
  const isSound =
    header.from.sdId === device.sdId &&
    sameIds(header.audience, [...everyDevice]) &&
    wrapsFit(sealed, [own, peer]) &&
    ct !== null &&
    verifyMessage(fromB64(device.edPub, KEY_BYTES, 'edPub'), headerBytes, ct, envelope.sig)
  return isSound ? undefined : 'invalid'
}
