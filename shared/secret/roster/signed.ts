// Opening a roster proves only that its own AIK signed it. Its place in a chain is judged in `chain.ts`.

import { sha256 } from '@noble/hashes/sha2.js'
import { isRecord } from '../../json.ts'
import { b64u, canonicalBytes, fromB64 } from '../bytes.ts'
import { ensure } from '../error.ts'
import { aikPubOf, type SecretDeviceKeys, sdIdOf } from '../keys.ts'
import { CTX_ROSTER, CTX_ROSTER_V2 } from '../labels.ts'
import { KEY_BYTES, SECRET_ROSTER_B64_MAX, SECRET_ROSTER_V2_B64_MAX, SIG_BYTES } from '../limits.ts'
import type { SecretPlatform } from '../platform.ts'
import { signCtx, verifyCtx, verifyText } from '../signature.ts'
import { decodeRoster, decodeRosterV2 } from './decode.ts'
import { encodeRoster, encodeRosterV2 } from './encode.ts'
import {
  type Opened,
  type OpenedRoster,
  ROSTER_VERSION,
  type RosterDevice,
  type SecretRoster,
  type SecretRosterV2,
  type SignedRoster,
} from './types.ts'

const WRONG_AIK = 'AIK does not match the roster'

/**
 * Hashes the encoded bytes, not their base64url text. The result has 43 characters, the same form
 * as a `prevHash`.
 */
const rosterHash = (bytes: Uint8Array): string => b64u(sha256(bytes))

/** Unchecked: the encoder judges it. For version 2 the caller adds `via`. */
export const rosterDeviceOf = (
  { xPub, edPub }: Pick<SecretDeviceKeys, 'xPub' | 'edPub'>,
  label: string,
  platform: SecretPlatform,
  addedAt: number,
  addedEpoch: number,
): RosterDevice => ({ sdId: sdIdOf(edPub), xPub: b64u(xPub), edPub: b64u(edPub), label, platform, addedAt, addedEpoch })

export function signRoster(roster: SecretRoster, aikSk: Uint8Array): SignedRoster {
  // Compared before encoding, so a key that does not belong to the roster is refused before
  // anything is signed.
  ensure(b64u(aikPubOf(aikSk)) === roster.aikPub, 'bad-input', WRONG_AIK)
  const bytes = encodeRoster(roster)
  return { roster: b64u(bytes), sig: b64u(signCtx(aikSk, CTX_ROSTER, bytes)) }
}

export function signRosterV2(roster: SecretRosterV2, aikSk: Uint8Array): SignedRoster {
  const bytes = encodeRosterV2(roster)
  ensure(aikSk.length === KEY_BYTES, 'bad-input', 'AIK length')
  const sig = b64u(signCtx(aikSk, CTX_ROSTER_V2, bytes))
  // Checking the new signature against the roster's own `aikPub` also proves that the secret key
  // belongs to it. With another key the check fails and no signed roster is returned.
  const verifies = verifyText(roster.aikPub, sig, CTX_ROSTER_V2, () => bytes)
  ensure(verifies, 'bad-input', WRONG_AIK)
  return { roster: b64u(bytes), sig }
}

function unpack(signed: unknown, maxLength: number) {
  ensure(isRecord(signed), 'bad-roster', 'roster shape')
  const { roster, sig } = signed
  // The text length is limited before decoding, so an oversized string is not turned into bytes.
  // `sig` leaves here unchecked, and the callers decode it to its exact length.
  ensure(typeof roster === 'string' && roster.length <= maxLength, 'bad-roster', 'roster shape')
  return { bytes: canonicalBytes(roster, 'bad-roster', 'roster not base64url', 'roster not canonical base64url'), sig }
}

function ofAccount<Roster extends SecretRoster>(roster: Roster, userId: string | undefined): Roster {
  // Only undefined turns the comparison off; any other value must equal the roster's `userId`.
  ensure(userId === undefined || roster.userId === userId, 'bad-roster', 'roster names another account')
  return roster
}

function verified<Roster extends SecretRoster>(roster: Roster, bytes: Uint8Array, sig: Uint8Array, label: string) {
  // The key comes from the roster itself, so decoding has to come before this step. The label ties
  // a signature to its version: one made for version 1 does not verify as version 2.
  ensure(verifyCtx(fromB64(roster.aikPub, KEY_BYTES, 'aikPub'), sig, label, bytes), 'bad-sig', 'roster signature')
  return { roster, bytes, hash: rosterHash(bytes) }
}

/** Version 1 only. Without `expectedUserId` any account is accepted. */
export function openSignedRoster(signed: unknown, expectedUserId?: string): Opened<SecretRoster> {
  const { bytes, sig } = unpack(signed, SECRET_ROSTER_B64_MAX)
  // A roster for another account is refused before its signature is looked at, so that error wins
  // when both are wrong.
  const roster = ofAccount(decodeRoster(bytes), expectedUserId)
  return verified(roster, bytes, fromB64(sig, SIG_BYTES, 'sig'), CTX_ROSTER)
}

export function openAnyRoster(signed: unknown, expectedUserId?: string): OpenedRoster {
  // The version is not known yet, so the version 2 limit applies to both; `decodeRoster` then
  // applies its own smaller one.
  const { bytes, sig: sigText } = unpack(signed, SECRET_ROSTER_V2_B64_MAX)
  const sig = fromB64(sigText, SIG_BYTES, 'sig')
  // Only a first byte of 1 selects version 1. A 3, for example, goes to `decodeRosterV2` and is
  // refused there for its version.
  return bytes[0] === ROSTER_VERSION
    ? { version: 1, ...verified(ofAccount(decodeRoster(bytes), expectedUserId), bytes, sig, CTX_ROSTER) }
    : { version: 2, ...verified(ofAccount(decodeRosterV2(bytes), expectedUserId), bytes, sig, CTX_ROSTER_V2) }
}
