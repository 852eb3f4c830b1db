// Whether a roster may become an account's head, by the rules that the clients apply to what they are served.
import type { RosterKeys } from '../../../shared/frames/index.ts'
import { allDistinct } from '../../../shared/secret/bytes.ts'
import { orNull } from '../../../shared/secret/error.ts'
import { isHkBundleShape } from '../../../shared/secret/history/bundle.ts'
import { isKeySealShape } from '../../../shared/secret/history/key-seal.ts'
import { checkStartShape } from '../../../shared/secret/pins/start.ts'
import { isRecoveryBlobShape } from '../../../shared/secret/recovery/blob.ts'
import { verifyResetLink } from '../../../shared/secret/roster/account-signatures.ts'
import {
  checkChainStart,
  checkChainStartV2,
  checkLinkedStart,
  checkSuccessor,
  checkSuccessorV2,
  checkUpgradeSuccessor,
  listedEver,
} from '../../../shared/secret/roster/chain.ts'
import type { OpenedRoster } from '../../../shared/secret/roster/types.ts'
import { deviceIn, type Head, type Identity } from '../identities.ts'

function passes(check: () => unknown): boolean {
  return orNull(() => [check()]) !== null
}

const headV2 = (head: Head) => ({ roster: head, hash: head.hash })

export const isLinkedStart = (next: OpenedRoster): boolean => next.version === 2 && next.roster.linkedStart

export const isPlainStart = (next: OpenedRoster): boolean =>
  passes(() => (next.version === 1 ? checkChainStart(next.roster) : checkChainStartV2(next.roster)))

export function isSuccessor({ head, removedSdIds, everHkIds }: Identity, next: OpenedRoster): boolean {
  const removed = new Set(removedSdIds)
  if (next.version === 1) return head.version === 1 && passes(() => checkSuccessor(head, next.roster, removed))
  if (head.version === 1) return passes(() => checkUpgradeSuccessor(head, next.roster))
  return passes(() => checkSuccessorV2(headV2(head), next.roster, removed, new Set(everHkIds)))
}

/** A start under a new AIK that carries devices of the head on. */
export const carriesOn = ({ head, everHkIds }: Identity, next: OpenedRoster): boolean =>
  head.version === 2 &&
  next.version === 2 &&
  passes(() => checkLinkedStart(next.roster, headV2(head), new Set(everHkIds)))

/** The start that a recovery key makes after the last device has left. */
export const isRestoredStart = ({ head }: Identity, next: OpenedRoster): boolean =>
  head.devices.length === 0 &&
  next.version === 2 &&
  next.roster.linkedStart &&
  next.roster.restoredStart &&
  passes(() => checkStartShape(next.roster))

/** Contacts take the return of an AIK or of a history key for an attack. */
export const hasNewKeys = ({ chains, everHkIds }: Identity, { aikPub, hk }: Head): boolean =>
  chains.every((chain) => chain.aikPub !== aikPub) && !(hk && listedEver(new Set(everHkIds), hk.hkPub))

export const isLinked = (from: Head, to: Head, link: string | undefined): boolean =>
  verifyResetLink(link, from.userId, from.aikPub, to.aikPub, to.hash)

export function keysFit(next: Head, keys: RosterKeys | undefined): boolean {
  if (!keys) return true
  const { seals, hkBundle } = keys
  return (
    next.hk !== null &&
    allDistinct(seals.map(({ sdId }) => sdId)) &&
    seals.every(({ sdId, seal }) => deviceIn(next, sdId) && isKeySealShape(seal)) &&
    (hkBundle === undefined || isHkBundleShape(hkBundle))
  )
}

/** A new recovery key is of no use without its blob. */
export const blobFits = (head: Head | undefined, { recovery }: Head, blob: string | undefined): boolean =>
  blob === undefined
    ? !recovery || recovery.recPub === head?.recovery?.recPub
    : recovery !== null && isRecoveryBlobShape(blob)
