// The keys that travel with a version-2 roster.

import type { RosterKeys } from '../../../../shared/frames/secret.ts'
import { sealHkBundle } from '../../../../shared/secret/history/bundle.ts'
import { type KeySealContents, sealKeySeal } from '../../../../shared/secret/history/key-seal.ts'
import { emptyRing, heldHk, wouldCarry } from '../../../../shared/secret/history/ring.ts'
import type { HistoryKeyRing, HkListing } from '../../../../shared/secret/history/types.ts'
import { hkFromSecret, hkIdOf } from '../../../../shared/secret/keys.ts'
import { SECRET_HK_ACKS_MAX } from '../../../../shared/secret/limits.ts'
import { pinHkListing } from '../../../../shared/secret/pins/queries.ts'
import { openAnyRoster, signRosterV2 } from '../../../../shared/secret/roster/signed.ts'
import type { SecretRosterV2, SignedRoster } from '../../../../shared/secret/roster/types.ts'
import type { VaultCore } from '../core.ts'
import { ringOf } from '../history/ring-keys.ts'
import { sdIdOf } from '../keys.ts'
import type { PinnedRecord, SecretAccountRecord } from '../record.ts'
import { headHkId } from '../standing.ts'

export function signWithHash(roster: SecretRosterV2, aikSk: Uint8Array): { signed: SignedRoster; hash: string } {
  const signed = signRosterV2(roster, aikSk)
  return { signed, hash: openAnyRoster(signed).hash }
}

/** Null unless the ring's current key is the one that the own head lists. */
export function headHkSecret({ hk = emptyRing(), ownPin }: PinnedRecord): Uint8Array | null {
  const hkId = headHkId(ownPin)
  return hkId && hk.current?.hkId === hkId ? heldHk(hk, hkId) : null
}

/** One seal for each device of the roster but this one. */
export function sealsFor(record: SecretAccountRecord, roster: SecretRosterV2, contents: KeySealContents) {
  const { userId, aikPub, epoch, devices } = roster
  const { hkId } = hkFromSecret(contents.hkSk)
  return devices
    .filter(({ sdId }) => sdId !== sdIdOf(record))
    .map(({ sdId, xPub }) => ({ sdId, seal: sealKeySeal({ userId, aikPub, epoch, hkId, sdId }, xPub, contents) }))
}

/** The ring's listed keys, sealed under a new one. */
export function bundleUnder(
  hkPub: string,
  record: SecretAccountRecord,
  ring: HistoryKeyRing,
  listing: HkListing,
): Pick<RosterKeys, 'hkBundle'> {
  const earlier = wouldCarry(ring, hkIdOf(hkPub), listing)
  return earlier.length > 0 ? { hkBundle: sealHkBundle(earlier, record.userId, hkPub, sdIdOf(record)) } : {}
}

/** What a rotation to this key carries of the keys before it. */
export function earlierKeys(core: VaultCore, record: PinnedRecord, hkPub: string): Omit<RosterKeys, 'seals'> {
  const openedRetained = core.lastOpenedRetained.get(record.userId)?.slice(0, SECRET_HK_ACKS_MAX) ?? []
  return {
    ...bundleUnder(hkPub, record, ringOf(record), pinHkListing(record.ownPin)),
    ...(openedRetained.length > 0 && { openedRetained }),
  }
}
