/*
 * Opens one stored message and wraps its content key anew for the own history key, giving the item
 * to send. The result is "later" when the ciphertext is put off, or when the own head or its held
 * key does not match the run's, and null when the row yields no item.
 */
import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import { type BackfillItem, readEnvelope } from '../../../../../shared/frames/secret.ts'
import type { OpenWarning } from '../../../../../shared/secret/message/open-message.ts'
import type { DmCore, Generation } from '../core.ts'
import { otherParty, rowTime } from '../rows.ts'
import { askHkContext, askMessageContext, loadCryptography, threadContext } from '../vault.ts'

/** The own verified head at the start of a run. */
export interface GateHead {
  aikPub: string
  epoch: number
  hkId: string
}

/**
 * A row that opens with one of these warnings gets no wrap, although its text could be read.
 */
const NEVER_PASSED_ON: readonly OpenWarning[] = ['audience', 'split-view', 'downgrade']

/** The row's content key under the own head's history key, never under one that the server names. */
export async function backfillItem(
  dms: DmCore,
  gen: Generation,
  head: GateHead,
  record: ChatMessage,
): Promise<BackfillItem | 'later' | null> {
  const { userId } = gen
  const peerId = otherParty(record, userId)
  if (!record.envelope || !peerId) return null
  const envelope = await dms.ciphertexts.complete(gen, record.id, readEnvelope(record.envelope))
  if (!envelope || envelope === 'later') return envelope

  const pins = await askMessageContext(dms.host, userId, peerId)
  const hkPub = pins?.own?.v2?.hk?.hkPub
  if (!pins?.own || !hkPub) return null
  const { hkIdOf, openMessage, sealHkWrap } = await loadCryptography()
  // The pins are read after a wait, and the own head may have moved since the run began; wrapping
  // would then use a key other than the one named in `hkId`.
  if (pins.own.aikPub !== head.aikPub || pins.own.epoch !== head.epoch || hkIdOf(hkPub) !== head.hkId) return 'later'
  const hks = await askHkContext(dms.host, userId)
  if (!hks) return null
  if (!hks.held.includes(head.hkId)) return 'later'

  const context = threadContext(dms.host, { myUserId: userId, peerId }, pins, hks)
  const opened = await openMessage(envelope, { ...context, rowAt: rowTime(record) })
  if (!opened.ok || opened.warnings.some((warning) => NEVER_PASSED_ON.includes(warning))) return null
  const { from, to, uuid, editSeq } = opened.header
  // A peer's message must be addressed to this identity, at no later epoch than the head's: with
  // the head at 3, epochs 2 and 3 pass and 4 does not.
  if (from.userId === peerId && (to.aikPub !== head.aikPub || to.epoch > head.epoch)) return null
  const wrap = sealHkWrap(opened.ck, from.userId, uuid, editSeq, userId, hkPub)
  return { messageId: record.id, editSeq, hkId: head.hkId, wrap }
}
