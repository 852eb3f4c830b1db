// Whether the walked chain still has a place for this device, and what becomes of its keys when it doesn't.

import { acceptPinChange } from '../../../../shared/secret/pins/marks.ts'
import { START } from '../../../../shared/secret/pins/types.ts'
import { addAlert } from '../alert-list.ts'
import { aikPub, deviceSecrets, listsIn, mintDeviceSecrets, sdIdOf } from '../keys.ts'
import { withDisowned } from '../keys-changed.ts'
import type { AwaitingKey, RetiredEntry, SecretAccountRecord } from '../record.ts'
import {
  burn,
  dropRetiredAiks,
  requestLists,
  retire,
  retirePending,
  stripBurned,
  stripRetired,
  withoutPending,
} from '../retired.ts'
import { hasId, isClean, isLinkedFrom, isUnderHeld, type OwnWalk } from './walk.ts'

/** How long an AIK from an approving device may be held before the chain must list this device. */
const APPROVAL_LISTED_WITHIN_MS = 10 * 60_000

/** "displaced" alone is unproven: the server may be lying, so the keys are set aside and not destroyed. */
type Departure = 'removed' | 'left-behind' | 'displaced'

const startsLinkedFrom = (walk: OwnWalk, from: string | null) =>
  isClean(walk) && walk.pin.aikPub !== from && isLinkedFrom(walk.pin, from) && walk.pin.v2?.start === START.linked

/** A "no" to the earlier AIK holds for the one that it handed over to. */
function awaitKey(walk: OwnWalk, from: string, saidNo = false): OwnWalk {
  const { record, now } = walk
  const pin = acceptPinChange(walk.pin)
  const no = saidNo || record.keysChangedNo?.includes(from)
  const awaitingKey: AwaitingKey = { aikPub: pin.aikPub, at: now, pin, ...(no && { no: true }) }
  const waiting = { ...(no ? withDisowned(record, [pin.aikPub]) : record), aikSk: undefined, awaitingKey }
  return { ...walk, pin, record: addAlert(waiting, 'keys-changed', pin.aikPub, now) }
}

/** Retires the device's keys as `entry`, burns its id and drops its history keys. */
function burnDevice(record: SecretAccountRecord, entry: Omit<RetiredEntry, 'at'>, now: number): SecretAccountRecord {
  const { hk, anchor, pendingHks, joinHk, ...rest } = retire(record, entry, now)
  return { ...rest, burnedSdIds: burn(record, [sdIdOf(record)]) }
}

const withNewDevice = (walk: OwnWalk, record: SecretAccountRecord): OwnWalk => ({
  ...walk,
  record: { ...record, ...mintDeviceSecrets() },
  decertified: true,
})

function displacedEntry({ record, base }: OwnWalk): Omit<RetiredEntry, 'at'> {
  const { aikSk, seeds, ownCarried, hk, anchor, pendingHks, joinHk } = record
  const pin = [base, record.heldOwnPin].find((own) => isUnderHeld(record, own))
  return { ...deviceSecrets(record), aikSk, pin, seeds, ownCarried, hk, anchor, pendingHks, joinHk }
}

function decertify(walk: OwnWalk, departure: Departure): OwnWalk {
  const { record, now } = walk
  const isFinal = departure !== 'displaced'
  const entry = isFinal ? deviceSecrets(record) : displacedEntry(walk)
  const { aikSk, aikReceivedAt, seeds, ownCarried, ...burnt } = burnDevice(record, entry, now)
  const stripped = isFinal ? stripBurned(burnt) : burnt
  // A removed device's own requests are void.
  if (departure === 'removed')
    return withNewDevice(
      walk,
      stripRetired(stripped, ({ pending }) => pending),
    )
  const { pendingRequest: request, pendingLost } = stripped
  const mayStillLand =
    request?.link && (request.roster === pendingLost?.roster || requestLists(stripped, sdIdOf(record)))
  return withNewDevice(walk, mayStillLand ? retirePending(stripped, now) : stripped)
}

function isRemoved(walk: OwnWalk): boolean {
  const { record, base, pin } = walk
  const sdId = sdIdOf(record)
  if (pin.tampered || !isUnderHeld(record, pin)) return false
  if (hasId(pin.removed, sdId)) return true
  // The list of removed devices forgets its oldest.
  const wasListed = record.aikReceivedAt === undefined && isUnderHeld(record, base) && listsIn(base, record)
  return isClean(walk) && wasListed && !hasId(pin.devices, sdId)
}

function isNeverListed({ record, pin, needMore, now }: OwnWalk): boolean {
  if (record.aikReceivedAt === undefined || now - record.aikReceivedAt <= APPROVAL_LISTED_WITHIN_MS) return false
  const isOwnChain = !pin.tampered && isUnderHeld(record, pin)
  return !(isOwnChain && (needMore || hasId(pin.devices, sdIdOf(record))))
}

/** For an install that holds an AIK. */
export function judgeHolder(walk: OwnWalk): OwnWalk {
  const { record, pin } = walk
  const held = aikPub(record.aikSk)
  if (!held) return walk
  const isCarriedOver = startsLinkedFrom(walk, held) && listsIn(pin, record)
  if (isCarriedOver && !walk.adopted && record.aikReceivedAt === undefined) return awaitKey(walk, held)
  if (isRemoved(walk)) return decertify(walk, 'removed')
  if (isNeverListed(walk)) return decertify(walk, 'left-behind')
  if (!isClean(walk)) return walk
  if (pin.aikPub !== held) return decertify(walk, isLinkedFrom(pin, held) ? 'left-behind' : 'displaced')
  if (!hasId(pin.devices, sdIdOf(record))) return walk
  return { ...walk, record: dropRetiredAiks({ ...record, aikReceivedAt: undefined }) }
}

/** For an install that awaited an AIK before this page. */
export function judgeAwaiting(walk: OwnWalk, awaited: AwaitingKey | undefined): OwnWalk {
  const { record, pin, now } = walk
  if (!awaited || record.aikSk || !isClean(walk)) return walk
  const movedOn = startsLinkedFrom(walk, awaited.aikPub)
  if (listsIn(pin, record)) return movedOn ? awaitKey(walk, awaited.aikPub, awaited.no) : walk
  if (!movedOn && pin.aikPub !== awaited.aikPub) return walk
  return withNewDevice(walk, burnDevice({ ...record, awaitingKey: undefined }, deviceSecrets(record), now))
}

/**
 * For an install without an AIK: another device may have removed it before it learned that its restore had landed.
 * Nobody takes a removed id again. A request for another chain was signed with these keys, and keeps them.
 */
export function judgeRemovedId(walk: OwnWalk): OwnWalk {
  const { record, pin, now } = walk
  const requested = aikPub(record.pendingAikSk)
  if (record.aikSk || (requested && requested !== pin.aikPub)) return walk
  if (!isClean(walk) || !hasId(pin.removed, sdIdOf(record))) return walk
  return withNewDevice(walk, burnDevice(withoutPending(record), deviceSecrets(record), now))
}
