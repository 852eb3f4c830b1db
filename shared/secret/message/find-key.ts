// The page holds no private key: it asks the vault to open a wrap, and holds the answer against the signed commitment.

import { bytesEqual, fromB64 } from '../bytes.ts'
import { HASH_BYTES, KEY_BYTES, SECRET_HK_WRAPS_MAX } from '../limits.ts'
import { messageKeys } from './content-key.ts'
import type { MessageHeader, SecretEnvelope } from './types.ts'

interface UnwrapAsk {
  fromUserId: string
  uuid: string
  editSeq: number
  wrap: string
}

type Unwrapped = Uint8Array | null | undefined

export interface KeySources {
  mySdId: string
  unwrap(ask: UnwrapAsk): Promise<Unwrapped>
  hk?: {
    held: ReadonlySet<string>
    /** Every history key that the own verified chain ever listed. */
    listed: ReadonlySet<string>
    unwrap(ask: UnwrapAsk & { hkId: string }): Promise<Unwrapped>
  }
}

interface FoundKey {
  ck: Uint8Array
  encKey: Uint8Array
}

/**
 * The three header fields here are the ones tryKey feeds into messageKeys, so the answer to an ask
 * is checked against the same sender, message and edit that it was asked for.
 */
const askOf = ({ from, uuid, editSeq }: MessageHeader, wrap: string) => ({
  fromUserId: from.userId,
  uuid,
  editSeq,
  wrap,
})

/**
 * Null means that no usable key came back: none at all, or one of another length than KEY_BYTES. A
 * key of the right length whose derived commitment differs from the signed one gives 'bad-commit'
 * instead, so callers can tell absence from contradiction.
 */
function tryKey(ck: Unwrapped, { from, uuid, editSeq, keyCommit }: MessageHeader): FoundKey | 'bad-commit' | null {
  if (ck?.length !== KEY_BYTES) return null
  const keys = messageKeys(ck, from.userId, uuid, editSeq)
  return bytesEqual(keys.keyCommit, fromB64(keyCommit, HASH_BYTES, 'keyCommit'))
    ? { ck, encKey: keys.encKey }
    : 'bad-commit'
}

async function throughHistoryKeys(header: MessageHeader, { hkWraps }: SecretEnvelope, { hk }: KeySources) {
  if (!hk || !hkWraps) return null
  let isWaiting = false
  let openedBadly = false
  // The cut bounds how many unwrap calls one row can cause. Entries whose key is not held use up
  // places too, so a sound wrap beyond the limit is never tried.
  for (const { hkId, wrap } of hkWraps.slice(0, SECRET_HK_WRAPS_MAX)) {
    if (!hk.held.has(hkId)) {
      isWaiting ||= hk.listed.has(hkId)
      continue
    }
    const found = tryKey(await hk.unwrap({ ...askOf(header, wrap), hkId }), header)
    if (found === 'bad-commit') openedBadly = true
    else if (found) return found
  }
  // Waiting outranks a bad commitment, because the listed key that is still to come may open its
  // wrap properly.
  if (isWaiting) return 'no-key'
  return openedBadly ? 'bad-commit' : null
}

export async function findKey(
  header: MessageHeader,
  envelope: SecretEnvelope,
  sources: KeySources,
): Promise<FoundKey | 'bad-commit' | 'no-key' | 'not-for-device'> {
  const isAddressed = header.audience.includes(sources.mySdId)
  // A 'bad-commit' from the own wrap is a string, not null, so the ?? chain below ends there and
  // the history wraps are not tried. Only a null result moves on to them.
  const own = isAddressed && envelope.wrap ? tryKey(await sources.unwrap(askOf(header, envelope.wrap)), header) : null
  return own ?? (await throughHistoryKeys(header, envelope, sources)) ?? (isAddressed ? 'no-key' : 'not-for-device')
}
