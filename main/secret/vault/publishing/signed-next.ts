// One successor for each head: two that were both signed would be a fork, which the server could show to anyone.

import type { SuccessorFrame } from '../../../../bridge/secret-records.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { RosterDevice } from '../../../../shared/secret/roster/types.ts'
import type { PendingHk, PinnedRecord, SecretAccountRecord, SignedNext } from '../record.ts'

const SIGNED_NEXT_MAX = 8
const PENDING_HKS_MAX = 4

export const nextKey = (devices: readonly RosterDevice[], recPub: string | null): string =>
  JSON.stringify([devices.map(({ sdId }) => sdId).sort(), recPub])

export const follows = ({ aikPub, prevHash }: SignedNext | PendingHk, head: RosterPin): boolean =>
  aikPub === head.aikPub && prevHash === head.rosterHash

/** The successor that was signed on the own head and may still land. */
export const heldOnHead = ({ signedNext = [], ownPin }: PinnedRecord): SignedNext | undefined =>
  signedNext.find((entry) => follows(entry, ownPin) && !entry.refused)

/** The frame of this same change, or "wait" while a different one is out. */
export function signedOn(record: PinnedRecord, key: string): SuccessorFrame | 'wait' | null {
  const same = record.signedNext?.find((entry) => follows(entry, record.ownPin) && entry.key === key)
  if (same) return same.frame
  return heldOnHead(record) ? 'wait' : null
}

export function keepSigned(record: PinnedRecord, key: string, frame: SuccessorFrame): PinnedRecord {
  const { signedNext = [], ownPin: head } = record
  const others = signedNext.filter((entry) => !follows(entry, head))
  const entry = { aikPub: head.aikPub, prevHash: head.rosterHash, key, frame }
  return { ...record, signedNext: [...others, entry].slice(-SIGNED_NEXT_MAX) }
}

/** The new list for `pendingHks`. */
export const appendPendingHk = ({ pendingHks = [] }: Pick<SecretAccountRecord, 'pendingHks'>, entry: PendingHk) =>
  [...pendingHks, entry].slice(-PENDING_HKS_MAX)
