// Signs the successor of the own head. These functions run inside their caller's task.

import type { SuccessorFrame } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { type AnchorBlock, walkLinks } from '../../../../shared/secret/history/links.ts'
import { generateHk, hkFromSecret } from '../../../../shared/secret/keys.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import { sealRecoveryBlob } from '../../../../shared/secret/recovery/blob.ts'
import { sameRecovery } from '../../../../shared/secret/roster/chain.ts'
import { signRoster } from '../../../../shared/secret/roster/signed.ts'
import type {
  RecoveryEntry,
  RosterDevice,
  SecretRoster,
  SecretRosterV2,
} from '../../../../shared/secret/roster/types.ts'
import { addAlert } from '../alert-list.ts'
import type { VaultCore } from '../core.ts'
import { aikBytes } from '../keys.ts'
import type { HolderRecord } from '../record.ts'
import { disowned } from '../standing.ts'
import { earlierKeys, headHkSecret, sealsFor, signWithHash } from './roster-keys.ts'
import { appendPendingHk, keepSigned, nextKey, signedOn } from './signed-next.ts'

interface Change {
  devices: readonly RosterDevice[]
  rotate: boolean
  /** Absent keeps the head's entry, and null removes it. */
  recovery?: RecoveryEntry | null
  /** Of a new recovery entry. */
  anchor?: AnchorBlock
  upgrade?: boolean
  /** False for an install that is leaving, which must not keep the key that locks it out. */
  keepHk?: boolean
}

/** A frame, and the record that must be stored before the frame leaves. */
interface Signed {
  frame: SuccessorFrame
  record: HolderRecord
}

export const successorOf = (head: RosterPin, devices: readonly RosterDevice[]): SecretRoster => ({
  userId: head.userId,
  aikPub: head.aikPub,
  epoch: head.epoch + 1,
  prevHash: head.rosterHash,
  devices,
})

async function signOnce(core: VaultCore, record: HolderRecord, key: string, sign: () => Signed | null) {
  const earlier = signedOn(record, key)
  if (disowned(record) || earlier === 'wait') return null
  // A refused frame that goes out again may land after all, so it is held again.
  const signed = earlier ? { frame: earlier, record } : sign()
  if (signed) await core.save(keepSigned(signed.record, key, signed.frame))
  return signed?.frame ?? null
}

const askedRecovery = ({ v2 }: RosterPin, { recovery = v2?.recovery ?? null }: Change) => recovery

/** An entry can only stay listed with the anchor block that a restore will check its blob against. */
function fittingAnchor({ userId, ownPin, anchor: held }: HolderRecord, change: Change): AnchorBlock | undefined {
  const { anchor = held } = change
  if (!anchor || anchor.recPub !== askedRecovery(ownPin, change)?.recPub) return undefined
  return walkLinks(userId, anchor.anchorAikPub, anchor.links) === ownPin.aikPub ? anchor : undefined
}

function signPlain(record: HolderRecord, roster: SecretRosterV2): Signed {
  return { record, frame: signWithHash(roster, aikBytes(record.aikSk)).signed }
}

interface Sealing {
  roster: SecretRosterV2
  hkSk: Uint8Array
  anchor: AnchorBlock | undefined
  carriesEarlier: boolean
  keepHk: boolean
}

function signSealed(core: VaultCore, record: HolderRecord, sealing: Sealing): Signed {
  const { roster, hkSk, anchor, carriesEarlier, keepHk } = sealing
  const { userId, aikPub, epoch, prevHash } = roster
  const { hkPub } = hkFromSecret(hkSk)
  const aikSk = aikBytes(record.aikSk)
  const { signed, hash } = signWithHash(roster, aikSk)
  const frame = {
    ...signed,
    ...(anchor && { blob: sealRecoveryBlob({ ...anchor, userId, aikSk, hkSk, epoch, rosterHash: hash }) }),
    keys: {
      seals: sealsFor(record, roster, { hkSk, anchor }),
      ...(carriesEarlier && earlierKeys(core, record, hkPub)),
    },
  }
  if (!keepHk) return { frame, record }
  const others = record.pendingHks?.filter((entry) => entry.epoch !== epoch)
  const pending = { epoch, hkPub, sk: b64u(hkSk), frame, aikPub, prevHash, anchor }
  return { frame, record: { ...record, pendingHks: appendPendingHk({ pendingHks: others }, pending) } }
}

function signV2(core: VaultCore, before: HolderRecord, change: Change): Signed | null {
  const { ownPin: head } = before
  const { devices, upgrade = false, keepHk = true } = change
  const next = { ...successorOf(head, devices), linkedStart: false, restoredStart: false }
  const asked = askedRecovery(head, change)
  // Nobody is left: an empty roster is final, and has no history key.
  if (devices.length === 0) return signPlain(before, { ...next, hk: null, recovery: asked })

  const listed = head.v2?.recovery
  const anchor = fittingAnchor(before, change)
  const recovery = anchor ? asked : null
  const isDropped = listed && asked && !recovery
  const record = isDropped ? addAlert(before, 'recovery-dropped', head.rosterHash, core.now()) : before
  const recoveryChanges = !sameRecovery(listed, recovery)

  // A device or a recovery key is locked out, or the account has no history key yet: all who stay get a new one.
  if (change.rotate || (listed && recoveryChanges)) {
    const hkSk = generateHk()
    const roster = { ...next, hk: { hkPub: hkFromSecret(hkSk).hkPub, hkEpoch: next.epoch }, recovery }
    return signSealed(core, record, { roster, hkSk, anchor, carriesEarlier: !upgrade, keepHk })
  }
  if (!head.v2?.hk) return null
  const roster = { ...next, hk: head.v2.hk, recovery }
  // Only a device is added, and its approval has brought it the keys.
  if (!recoveryChanges) return signPlain(record, roster)
  // A first recovery entry keeps the history key; the seals bring its anchor block to the other devices.
  const hkSk = headHkSecret(record)
  return hkSk && signSealed(core, record, { roster, hkSk, anchor, carriesEarlier: false, keepHk })
}

/** Null when the head is disowned, another change is out, or the history key is not at hand. */
export function publishV2(core: VaultCore, record: HolderRecord, change: Change): Promise<SuccessorFrame | null> {
  const key = nextKey(change.devices, askedRecovery(record.ownPin, change)?.recPub ?? null)
  return signOnce(core, record, key, () => signV2(core, record, change))
}

/** A change of the device list, in the head's own version. */
export function publishDevices(
  core: VaultCore,
  record: HolderRecord,
  change: Pick<Change, 'devices' | 'rotate' | 'keepHk'>,
): Promise<SuccessorFrame | null> {
  if (record.ownPin.v2) return publishV2(core, record, change)
  const sign = () => ({ record, frame: signRoster(successorOf(record.ownPin, change.devices), aikBytes(record.aikSk)) })
  return signOnce(core, record, nextKey(change.devices, null), sign)
}
