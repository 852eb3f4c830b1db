// The sealed half of a secret message. Its row among the messages has no words, only its place, reactions and pin.
import type { ChatMessage, SealedFields } from '../../../shared/frames/index.ts'
import { SECRET_CT_B64_MAX, SECRET_HK_WRAPS_MAX } from '../../../shared/secret/limits.ts'
import type { MessageKind, OwnedHkWrap, SecretEnvelope } from '../../../shared/secret/message/types.ts'
import { type Address, messageFor } from '../../chat/kinds.ts'
import type { Message } from '../../chat/messages.ts'
import type { Context } from '../../core/context.ts'
import type { Caller } from '../../core/peers.ts'
import type { Frozen } from '../../store/frozen.ts'
import { storedTable, updateRow } from '../../store/table.ts'
import { claimOf } from '../devices.ts'

export type Envelope = Frozen<Required<SealedFields> & { kind: MessageKind; uuid: string; editSeq: number }>

/** By message id. The ciphertext has a row of its own, so that a new wrap doesn't write it again. */
const envelopes = storedTable<Omit<Envelope, 'ct'>>('secret-envelopes')
const ciphertexts = storedTable<string>('secret-ciphertexts')

export function envelopeOf(ctx: Context, messageId: string): Envelope | undefined {
  const envelope = envelopes(ctx).get(messageId)
  return envelope && { ...envelope, ct: ciphertexts(ctx).get(messageId) ?? '' }
}

export function storeEnvelope(ctx: Context, messageId: string, { ct, ...envelope }: Envelope): void {
  envelopes(ctx).set(messageId, envelope)
  ciphertexts(ctx).set(messageId, ct)
}

export function deleteEnvelope(ctx: Context, messageId: string): void {
  envelopes(ctx).delete(messageId)
  ciphertexts(ctx).delete(messageId)
}

export const hasHkWrap = ({ hkWraps }: Envelope, userId: string, hkId: string): boolean =>
  hkWraps.some((each) => each.userId === userId && each.hkId === hkId)

/** Each account keeps its newest wraps. */
export function addHkWrap(ctx: Context, messageId: string, { hkWraps }: Envelope, added: OwnedHkWrap): void {
  const own = [...hkWraps.filter(({ userId }) => userId === added.userId), added].slice(-SECRET_HK_WRAPS_MAX)
  updateRow(envelopes(ctx), messageId, {
    hkWraps: [...hkWraps.filter(({ userId }) => userId !== added.userId), ...own],
  })
}

/** With the wrap of the reader's device and the history wraps of the reader's account, and no others. */
export function envelopeFor(reader: Caller, { header, ct, sig, wraps, hkWraps }: Envelope): SecretEnvelope {
  const own = hkWraps.filter(({ userId }) => userId === reader.userId).map(({ hkId, wrap }) => ({ hkId, wrap }))
  const wrap = wraps.find(({ sdId }) => sdId === claimOf(reader))?.wrap
  return { header, ct, sig, wrap, hkWraps: own.length > 0 ? own : undefined }
}

export const rowFor = (ctx: Context, viewer: Address, { silent, ...message }: Message, envelope?: SecretEnvelope) =>
  ({ ...messageFor(ctx, viewer, message), envelope }) satisfies Frozen<ChatMessage>

/** A page leaves long ciphertexts out; the client asks for each that it shows. */
export function pageRowFor(ctx: Context, reader: Caller, viewer: Address, message: Message): Frozen<ChatMessage> {
  const stored = envelopeOf(ctx, message.id)
  const envelope = stored && envelopeFor(reader, stored)
  const isLong = envelope && envelope.ct.length > SECRET_CT_B64_MAX
  return rowFor(ctx, viewer, message, isLong ? { ...envelope, ct: '', ctLen: envelope.ct.length } : envelope)
}
