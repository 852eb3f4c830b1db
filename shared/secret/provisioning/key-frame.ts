// The last two frames, the same in both versions: the sealed key payload, and the newcomer's proof that it opened it.

import { gcm } from '@noble/ciphers/aes.js'
import { randomBytes } from '@noble/hashes/utils.js'
import { b64u, bytesEqual, concat, lp, u8 } from '../bytes.ts'
import { orNull } from '../error.ts'
import { aikPubOf } from '../keys.ts'
import { LABEL_KEY_AAD } from '../labels.ts'
import { HASH_BYTES, NONCE_BYTES } from '../limits.ts'
import { demand, frameB64, frameBytes, PROVISION_FRAME_VERSION, PROVISION_KEY_VERSION } from './frame.ts'
import type { ApproverRun, Hello, NewcomerRun } from './hello.ts'
import type { KeyPayload, KeyPayloadV2, KeyPlain } from './key-payload.ts'
import {
  decodeKeyPlain,
  decodeKeyPlainV2,
  encodeKeyPlain,
  encodeKeyPlainV2,
  KEY_FRAME_OVERHEAD,
} from './key-payload.ts'
import { confirmTag, provisionRunKeys } from './run-keys.ts'

/**
 * Seals the key payload on the approver's side, opens it on the newcomer's, and proves to each
 * that the other derived the same keys. Both derive `encKey` and `confKey` from their own
 * ephemeral private key, the other's public key, the run secret and the transcript. The sealed
 * plaintext contains the approver's tag; once that is checked, the newcomer's tag goes back in the
 * confirm frame. The versions differ in how the payload is encoded and in when a malformed frame
 * is refused.
 */
type Approving = Pick<ApproverRun, 'eph' | 'secret'>
type Joining = Pick<NewcomerRun, 'eph' | 'secret' | 'aPub'>

/**
 * `confKey` is the one derived key that outlives the call. Neither `sendKey` nor
 * `approverCheckConfirm` wipes it, so that is left to the holder.
 */
export interface SentKey {
  data: string
  /** Kept to check the confirm frame. */
  confKey: Uint8Array
}

export interface ReceivedKey<Payload> {
  payload: Payload
  aikPub: string
  confirmData: string
}

/** Zeroes the secret afterwards, also when `use` throws. */
function usingUp<Result>(secret: Uint8Array, use: (secret: Uint8Array) => Result): Result {
  try {
    // `use` must finish synchronously and must not return a view of the secret, because the bytes
    // are zeroed as soon as it returns.
    return use(secret)
  } finally {
    secret.fill(0)
  }
}

/**
 * The transcript is authenticated with the ciphertext but not sent, so a frame from a run with
 * another transcript doesn't open. A nonce must not be used twice with one `encKey`, as GCM
 * depends on that.
 */
const cipher = (encKey: Uint8Array, nonce: Uint8Array, transcript: Uint8Array) =>
  gcm(encKey, nonce, concat(lp(LABEL_KEY_AAD), transcript))

/** `nonce` is for fixed vectors only. */
function sealKeyFrame(
  encKey: Uint8Array,
  transcript: Uint8Array,
  plain: Uint8Array,
  nonce: Uint8Array = randomBytes(NONCE_BYTES),
): string {
  return frameB64(concat(u8(PROVISION_KEY_VERSION), nonce, cipher(encKey, nonce, transcript).encrypt(plain)))
}

function keyFrameBytes(data: unknown): Uint8Array {
  const bytes = frameBytes(data)
  // `frameBytes` also lets version-1 frames through, so the key version must be demanded here.
  demand(bytes[0] === PROVISION_KEY_VERSION && bytes.length >= KEY_FRAME_OVERHEAD, 'key frame')
  return bytes
}

function openKeyFrame(encKey: Uint8Array, transcript: Uint8Array, data: unknown): Uint8Array {
  const bytes = keyFrameBytes(data)
  const nonce = bytes.subarray(1, 1 + NONCE_BYTES)
  // A failed GCM tag makes `decrypt` throw; the null then becomes the module's own error below.
  const plain = orNull(() => cipher(encKey, nonce, transcript).decrypt(bytes.subarray(1 + NONCE_BYTES)))
  demand(plain, 'key frame does not open')
  return plain
}

const encodeConfirm = (tag: Uint8Array): string => frameB64(concat(u8(PROVISION_FRAME_VERSION), tag))

function decodeConfirm(data: unknown): Uint8Array {
  const bytes = frameBytes(data)
  demand(bytes.length === 1 + HASH_BYTES && bytes[0] === PROVISION_FRAME_VERSION, 'confirm')
  return bytes.subarray(1)
}

/**
 * A malformed frame gives null, which the comparison turns into false, so bad shape and wrong tag
 * look alike to the caller. The letters 'n' and 'a' keep the two sides' tags distinct, so the
 * approver's tag can't serve as the newcomer's answer.
 */
export const approverCheckConfirm = (confKey: Uint8Array, transcript: Uint8Array, data: unknown): boolean =>
  orNull(() => bytesEqual(decodeConfirm(data), confirmTag(confKey, 'n', transcript))) === true

function sendKey(
  { eph, secret }: Approving,
  nPub: Uint8Array,
  transcript: Uint8Array,
  encode: (confirmA: Uint8Array) => Uint8Array,
  nonce?: Uint8Array,
): SentKey {
  const { encKey, confKey } = provisionRunKeys(eph.sk, nPub, secret, transcript)
  const seal = (plain: Uint8Array) => sealKeyFrame(encKey, transcript, plain, nonce)
  // The payload is encoded inside the outer call, so `encKey` is wiped even if encoding throws.
  // The plaintext is wiped once it is sealed.
  return { data: usingUp(encKey, () => usingUp(encode(confirmTag(confKey, 'a', transcript)), seal)), confKey }
}

function receiveKey<Payload extends KeyPayload>(
  { eph, aPub, secret }: Joining,
  transcript: Uint8Array,
  data: unknown,
  decode: (plain: Uint8Array) => KeyPlain<Payload>,
): ReceivedKey<Payload> {
  const { encKey, confKey } = provisionRunKeys(eph.sk, aPub, secret, transcript)
  // Both tags are computed inside, so the newcomer's `confKey` can be wiped on return.
  return usingUp(confKey, () => {
    const plain = usingUp(encKey, () => openKeyFrame(encKey, transcript, data))
    const { payload, confirmA } = usingUp(plain, decode)
    // The payload is handed on only after this proof that the approver holds the same `confKey`.
    demand(bytesEqual(confirmA, confirmTag(confKey, 'a', transcript)), 'approver confirmation')
    const confirmData = encodeConfirm(confirmTag(confKey, 'n', transcript))
    // The public key is computed from the private key received, so the two can't disagree.
    return { payload, aikPub: b64u(aikPubOf(payload.aikSk)), confirmData }
  })
}

export const approverKeyFrame = (
  run: Approving,
  { nPub }: Pick<Hello, 'nPub'>,
  transcript: Uint8Array,
  payload: KeyPayload,
  nonce?: Uint8Array,
): SentKey => sendKey(run, nPub, transcript, (confirmA) => encodeKeyPlain(payload, confirmA), nonce)

export const approverKeyFrameV2 = (
  run: Approving,
  nPub: Uint8Array,
  transcript: Uint8Array,
  payload: KeyPayloadV2,
  ownUserId: string,
  nonce?: Uint8Array,
): SentKey => sendKey(run, nPub, transcript, (confirmA) => encodeKeyPlainV2(payload, confirmA, ownUserId), nonce)

export function newcomerOpenKey(run: Joining, transcript: Uint8Array, data: unknown): ReceivedKey<KeyPayload> {
  // Version 1 refuses a malformed frame before it derives any key.
  keyFrameBytes(data)
  return receiveKey(run, transcript, data, decodeKeyPlain)
}

/**
 * A malformed frame is refused here by `openKeyFrame`, after the keys are derived, and both keys
 * are still wiped.
 */
export const newcomerOpenKeyV2 = (run: Joining, transcript: Uint8Array, data: unknown, ownUserId: string) =>
  receiveKey(run, transcript, data, (plain) => decodeKeyPlainV2(plain, ownUserId))
