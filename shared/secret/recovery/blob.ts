// What the server keeps for a restore, sealed to the recovery key:
// 1 | userId | anchor block | AIK secret | HK secret | epoch | roster hash

import { b64u, bytesEqual, concat, fromB64, u8, u32be, utf8 } from '../bytes.ts'
import { ensure, orNull, SecretError } from '../error.ts'
import { type AnchorBlock, encodeAnchorBlock, readAnchorBlock, TOO_MANY_LINKS, walkLinks } from '../history/links.ts'
import { lpId } from '../ids.ts'
import { aikPubOf } from '../keys.ts'
import { CTX_RECOVERY_BLOB_AAD, CTX_RECOVERY_BLOB_INFO } from '../labels.ts'
import { HASH_BYTES, KEY_BYTES, SEAL_OVERHEAD, SECRET_LINKS_MAX, SECRET_RECOVERY_BLOB_MAX_BYTES } from '../limits.ts'
import { Reader } from '../reader.ts'
import { openFrom, RECOVERY_BLOB_VERSION, sealedBytes, sealTo } from '../seal.ts'
import { type RecoveryKeys, recoveryAnchor } from './keys.ts'

const INNER_VERSION = 1
/**
 * Spread into both `sealTo` and `openFrom`, so the two can't drift apart. The order matters: info
 * first, then AAD.
 */
const FORMAT = [CTX_RECOVERY_BLOB_INFO, CTX_RECOVERY_BLOB_AAD] as const

export interface RecoveryBlob extends AnchorBlock {
  userId: string
  /** Of the AIK at the end of the links. */
  aikSk: Uint8Array
  hkSk: Uint8Array
  epoch: number
  rosterHash: string
}

/**
 * Named by the stage that stopped the restore. The first two come before there is a plaintext, the
 * rest from its contents.
 */
export type RecoveryBlobFault = 'shape' | 'no-open' | 'mismatch' | 'anchor' | 'links' | 'aik'
type OpenedRecoveryBlob = { ok: true; contents: RecoveryBlob } | { ok: false; reason: RecoveryBlobFault }

/**
 * Ties the seal to one account and one recovery key. A blob sealed for "ben" does not open for
 * "ada", even under the same recovery key.
 */
const blobBind = (userId: string, recPub: string) => concat(lpId(userId), fromB64(recPub, KEY_BYTES, 'recPub'))

/**
 * Checks only sizes and encodings, not whether anchor, links and AIK belong together.
 * `openRecoveryBlob` judges that, since a blob can come from someone else.
 */
export function sealRecoveryBlob(blob: RecoveryBlob): string {
  const { userId, recPub, aikSk, hkSk } = blob
  const account = lpId(userId)
  ensure(blob.links.length <= SECRET_LINKS_MAX, 'bad-input', 'links')
  ensure(aikSk.length === KEY_BYTES && hkSk.length === KEY_BYTES, 'bad-input', 'blob secrets')
  const anchor = encodeAnchorBlock(blob)
  const head = concat(u32be(blob.epoch), fromB64(blob.rosterHash, HASH_BYTES, 'rosterHash'))
  // `readBlob` reads the fields in exactly this order. A change of order or width needs a new
  // `INNER_VERSION`.
  const plain = concat(u8(INNER_VERSION), account, anchor, aikSk, hkSk, head)
  const recipient = fromB64(recPub, KEY_BYTES, 'recPub')
  const sealed = sealTo(RECOVERY_BLOB_VERSION, plain, ...FORMAT, blobBind(userId, recPub), recipient)
  // The plaintext holds both secrets, so it is wiped once the sealed copy exists. The caller's own
  // `aikSk` and `hkSk` stay as they were.
  plain.fill(0)
  return b64u(sealed)
}

const blobBytes = (text: unknown) =>
  sealedBytes(text, RECOVERY_BLOB_VERSION, SECRET_RECOVERY_BLOB_MAX_BYTES, (length) => length > SEAL_OVERHEAD + 100)

export const isRecoveryBlobShape = (text: unknown): text is string => blobBytes(text) !== null

/**
 * Only parses. A returned string is a fault, an object is a blob whose claims `faultOf` has yet to
 * check.
 */
function readBlob(plain: Uint8Array): RecoveryBlob | RecoveryBlobFault {
  const reader = new Reader(plain, 'bad-seal')
  try {
    if (reader.u8() !== INNER_VERSION) return 'mismatch'
    // Properties of a literal are evaluated from top to bottom, so their order here is the order
    // of the reads. Sorting them would break the format.
    const blob = {
      userId: reader.str(),
      ...readAnchorBlock(reader),
      aikSk: reader.take(KEY_BYTES),
      hkSk: reader.take(KEY_BYTES),
      epoch: reader.u32(),
      rosterHash: reader.b64(HASH_BYTES),
    }
    reader.end()
    return blob
  } catch (error) {
    // Too many links is told apart by its message alone, so that text must stay the shared
    // constant. Whatever else fails to parse is a mismatch.
    return error instanceof SecretError && error.message === TOO_MANY_LINKS ? 'links' : 'mismatch'
  }
}

/**
 * The order carries the proof. The anchor vouches for the first AIK, the links lead from it to the
 * last one, and the secret must belong to that last one. Walking the links before the anchor is
 * checked would start from a key that anyone could have put there.
 */
function faultOf(blob: RecoveryBlob, userId: string, keys: RecoveryKeys): RecoveryBlobFault | null {
  if (blob.userId !== userId || blob.recPub !== keys.recPub) return 'mismatch'
  const anchor = recoveryAnchor(keys.anchorKey, userId, blob.anchorAikPub, blob.recPub)
  if (!bytesEqual(utf8(anchor), utf8(blob.anchor))) return 'anchor'
  const aikPub = walkLinks(userId, blob.anchorAikPub, blob.links)
  if (aikPub === null) return 'links'
  return b64u(aikPubOf(blob.aikSk)) === aikPub ? null : 'aik'
}

/** Proves the AIK. The caller still walks that AIK's chain before it trusts the roster that the blob names. */
export function openRecoveryBlob(text: unknown, userId: string, keys: RecoveryKeys): OpenedRecoveryBlob {
  const bytes = blobBytes(text)
  if (!bytes) return { ok: false, reason: 'shape' }
  const plain = orNull(() =>
    openFrom(bytes, RECOVERY_BLOB_VERSION, ...FORMAT, blobBind(userId, keys.recPub), keys.recSk),
  )
  if (!plain) return { ok: false, reason: 'no-open' }
  const contents = readBlob(plain)
  // Safe for `contents`, because `Reader.take` returned copies of the secrets. With views into
  // `plain`, this line would zero them too.
  plain.fill(0)
  if (typeof contents === 'string') return { ok: false, reason: contents }
  const reason = faultOf(contents, userId, keys)
  return reason ? { ok: false, reason } : { ok: true, contents }
}
