// A lost device still knows the AIK, so removing it is not enough: the kept devices move to a new chain and new keys.

import type { LostFrame } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { aikPubOf, generateAik, generateHk, hkFromSecret } from '../../../../shared/secret/keys.ts'
import { signResetLink } from '../../../../shared/secret/roster/account-signatures.ts'
import type { RosterDevice, SecretRosterV2 } from '../../../../shared/secret/roster/types.ts'
import type { VaultCore } from '../core.ts'
import { aikBytes } from '../keys.ts'
import { earlierKeys, sealsFor, signWithHash } from '../publishing/roster-keys.ts'
import { appendPendingHk } from '../publishing/signed-next.ts'
import type { HolderRecord } from '../record.ts'
import { retirePending } from '../retired.ts'

/** The frame that was built on this head for the same kept devices. */
export function earlierLost({ pendingLost, ownPin }: HolderRecord, kept: readonly RosterDevice[]): LostFrame | null {
  if (pendingLost?.prevHash !== ownPin.rosterHash) return null
  return pendingLost.keptSdIds.join() === kept.map(({ sdId }) => sdId).join() ? pendingLost : null
}

/** Stores the new keys as pending. The frame's `claimSig` is still empty. */
export async function mintLost(
  core: VaultCore,
  record: HolderRecord,
  kept: readonly RosterDevice[],
  revokeSdIds: string[],
): Promise<LostFrame> {
  const { userId } = record
  const [aikSk, hkSk] = [generateAik(), generateHk()]
  const aikPub = b64u(aikPubOf(aikSk))
  const { hkPub } = hkFromSecret(hkSk)
  const prevHash = record.ownPin.rosterHash
  const roster: SecretRosterV2 = {
    userId,
    aikPub,
    epoch: 1,
    prevHash,
    linkedStart: true,
    restoredStart: false,
    devices: kept.map((device) => ({ ...device, addedEpoch: 1 })),
    hk: { hkPub, hkEpoch: 1 },
    recovery: null,
  }
  const { signed, hash } = signWithHash(roster, aikSk)
  const request = { ...signed, link: signResetLink(aikBytes(record.aikSk), userId, aikPub, hash) }
  const keys = { seals: sealsFor(record, roster, { aikSk, hkSk }), ...earlierKeys(core, record, hkPub) }
  const keptSdIds = kept.map(({ sdId }) => sdId)
  const frame = { ...request, keys, keptSdIds, revokeSdIds, prevHash, aikPub, claimSig: '' }
  await core.save({
    ...retirePending(record, core.now()),
    pendingAikSk: b64u(aikSk),
    pendingKind: 'reset',
    pendingRequest: request,
    pendingLost: frame,
    pendingHks: appendPendingHk(record, { epoch: 1, hkPub, sk: b64u(hkSk), frame, aikPub }),
  })
  return frame
}
