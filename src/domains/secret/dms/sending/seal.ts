/*
 * Seals one message or edit for a peer. sealFor takes both pins from the vault, derives the
 * receiving devices and keys from them, encrypts, and has the host sign the result. It gives back
 * either the sealed fields or a refusal string, which callers tell apart by type. textCap reads
 * the same context to find the length limit.
 */
import type { SealedFields } from '../../../../../shared/frames/secret.ts'
import { MAX_LONG_TEXT_LEN, MAX_TEXT_LEN } from '../../../../../shared/limits.ts'
import { b64u } from '../../../../../shared/secret/bytes.ts'
import { pinSendView } from '../../../../../shared/secret/message/pin-views.ts'
import type { MessageToSeal } from '../../../../../shared/secret/message/seal-message.ts'
import { pinUsable } from '../../../../../shared/secret/pins/queries.ts'
import type { RosterPin } from '../../../../../shared/secret/pins/types.ts'
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import type { DmCore, Generation } from '../core.ts'
import type { SealRefusal } from '../state.ts'
import { askMessageContext, loadCryptography } from '../vault.ts'

type Content = Pick<MessageToSeal, 'kind' | 'uuid' | 'editSeq' | 'payload'>

/**
 * The sender's own devices are included, so they can open the message too. Peer devices a and b
 * with b dropped, plus own device c, give a and c. An sdId that occurs twice is kept once, with
 * the later xPub.
 */
function audienceOf(own: RosterPin, peer: RosterPin): MessageToSeal['audience'] {
  const { dropped } = pinSendView(peer)
  const devices = [...peer.devices.filter(({ sdId }) => !dropped.has(sdId)), ...own.devices]
  return [...new Map(devices.map(({ sdId, xPub }) => [sdId, { sdId, xPub }])).values()]
}

/**
 * Heads are set only when both sides have v2. Each side without a key is left out of hkWrapsTo, so
 * it holds zero to two entries.
 */
function v2Shape(own: RosterPin, peer: RosterPin): Pick<MessageToSeal, 'heads' | 'hkWrapsTo'> {
  const wrapTo = ({ userId }: RosterPin, hkPub: string | null | undefined) => (hkPub ? [{ userId, hkPub }] : [])
  return {
    ...(own.v2 && peer.v2 && { heads: { from: own.rosterHash, to: peer.rosterHash } }),
    hkWrapsTo: [...wrapTo(own, own.v2?.hk?.hkPub), ...wrapTo(peer, pinSendView(peer).hkPub)],
  }
}

/** Seals for the chat as the vault has pinned it now. The vault checks the header again before it signs. */
export async function sealFor(
  dms: DmCore,
  gen: Generation,
  peerId: string,
  content: Content,
): Promise<SealedFields | SealRefusal> {
  const { host } = dms
  const context = await askMessageContext(host, gen.userId, peerId)
  if (!dms.live(gen)) return 'failed'
  if (!context?.own) return 'not-certified'
  const { sdId, own, peer } = context
  if (!peer || !pinUsable(peer)) return 'peer-loading'

  const fields = await guardedAnswer('sealing a secret message', async () => {
    const { sealMessage } = await loadCryptography()
    const {
      headerB64: header,
      ct,
      ctHash,
      wraps,
      hkWraps,
    } = sealMessage({
      ...content,
      sentAt: dms.clock.now(),
      from: { userId: gen.userId, sdId, aikPub: own.aikPub, epoch: own.epoch },
      to: { userId: peerId, aikPub: peer.aikPub, epoch: peer.epoch },
      audience: audienceOf(own, peer),
      ...v2Shape(own, peer),
    })
    // The signature covers the header and the ciphertext's hash, so both must be final here.
    // Without a signature nothing is returned and the seal counts as failed.
    const sig = await host.signMessage(gen.userId, header, b64u(ctHash))
    return sig ? { header, ct, sig, wraps, ...(hkWraps.length > 0 && { hkWraps }) } : null
  })
  // The generation may have ended while sealing; its result is then dropped.
  return fields && dms.live(gen) ? fields : 'failed'
}

/** The most characters that the next send to that peer may hold. */
export async function textCap({ gen, host }: DmCore, peerId: string): Promise<number> {
  // One side without v2, an unusable peer pin or no generation gives the shorter limit.
  const context = gen && (await askMessageContext(host, gen.userId, peerId))
  return context?.own?.v2 && context.peer?.v2 && pinUsable(context.peer) ? MAX_LONG_TEXT_LEN : MAX_TEXT_LEN
}
