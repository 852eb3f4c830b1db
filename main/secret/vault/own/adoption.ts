// An AIK that was minted here becomes this install's own only when the account's chain shows it and lists this device.

import { orNull } from '../../../../shared/secret/error.ts'
import { addHeld, heldAikOf, heldRosterOf, rememberAll } from '../../../../shared/secret/pins/held.ts'
import { acceptPinChange } from '../../../../shared/secret/pins/marks.ts'
import { carriedBy } from '../../../../shared/secret/pins/start.ts'
import type { RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import { openAnyRoster } from '../../../../shared/secret/roster/signed.ts'
import type { SecretRosterV2 } from '../../../../shared/secret/roster/types.ts'
import { aikPub, deviceSecrets, listsIn, sdIdOf } from '../keys.ts'
import type { DeviceSecrets, RetiredEntry, SecretAccountRecord } from '../record.ts'
import { burn, isBurned, retire, takeRetired, withoutPending } from '../retired.ts'
import { restorable } from '../standing.ts'
import { idsOf, isClean, isLinkedFrom, isUnderHeld, type OwnWalk, walkOwn } from './walk.ts'

/** The page's first entry, when it is the version-2 start of a chain. */
function v2StartOf({ entries }: RosterPage, userId: string): SecretRosterV2 | null {
  const opened = orNull(() => openAnyRoster(entries[0], userId))
  return opened?.version === 2 && opened.roster.epoch === 1 ? opened.roster : null
}

/** Burns the devices of the chain that the record leaves, but for those that live on. */
function burnLeftBehind(record: SecretAccountRecord, pin: RosterPin | undefined, kept: string[]): SecretAccountRecord {
  if (!record.aikSk) return record
  const chain = isUnderHeld(record, pin) ? pin : record.heldOwnPin
  const left = idsOf(chain?.devices).filter((sdId) => !kept.includes(sdId))
  return { ...record, burnedSdIds: burn(record, left) }
}

const takePending = (record: SecretAccountRecord): SecretAccountRecord => ({
  ...withoutPending(record),
  aikSk: record.pendingAikSk,
})

/** A burnt device's keys never come back this way. */
const findOwnRequest = (record: SecretAccountRecord, aik: string, isListed: (entry: RetiredEntry) => boolean) =>
  record.retired?.find(
    (entry) => entry.pending && aikPub(entry.aikSk) === aik && !isBurned(record, sdIdOf(entry)) && isListed(entry),
  )

function takeRequest(record: SecretAccountRecord, request: RetiredEntry, now: number): SecretAccountRecord {
  const taken = takeRetired(record, request)
  return request.xSk === record.xSk ? taken : retire(taken, deviceSecrets(record), now)
}

/** By a page that holds the whole new chain. Null when nothing is adopted. */
export function adoptBeforeWalk(
  record: SecretAccountRecord,
  page: RosterPage,
  now: number,
): SecretAccountRecord | null {
  const { userId, ownPin } = record
  const current = page.current?.aikPub
  if (!current || restorable(record)) return null
  const freshLists = (secrets: DeviceSecrets) => {
    const fresh = walkOwn(userId, page, now)
    return isClean(fresh) && listsIn(fresh.pin, secrets)
  }

  if (aikPub(record.pendingAikSk) === current && freshLists(record)) {
    return takePending(burnLeftBehind(record, ownPin, [sdIdOf(record), ...carriedBy(page)]))
  }
  if (record.aikSk) return null
  const isWalked = ownPin?.aikPub === current && !ownPin.tampered && !ownPin.partial && !ownPin.floor
  const request = findOwnRequest(record, current, (entry) => (isWalked && listsIn(ownPin, entry)) || freshLists(entry))
  return request ? { ...takeRequest(record, request, now), aikReceivedAt: undefined } : null
}

function adoptedRecord({ record, base, pin, now }: OwnWalk): SecretAccountRecord | null {
  const burnt = burnLeftBehind(record, base, idsOf(pin.devices))
  if (!restorable(record) && aikPub(record.pendingAikSk) === pin.aikPub && listsIn(pin, record)) {
    return { ...takePending(burnt), pendingLost: undefined }
  }
  if (isUnderHeld(record, pin) || !isLinkedFrom(pin, aikPub(record.aikSk))) return null
  const request = findOwnRequest(record, pin.aikPub, (entry) => listsIn(pin, entry))
  return request ? takeRequest(burnt, request, now) : null
}

/** By the pin at the end of a walk of any length. */
export function adoptAfterWalk(walk: OwnWalk): OwnWalk {
  const record = !walk.adopted && isClean(walk) ? adoptedRecord(walk) : null
  return record ? { ...walk, record: { ...record, heldOwnPin: undefined }, adopted: true } : walk
}

/** A change to an AIK that this install holds needs nobody's acceptance. */
export const acceptOwnChange = (walk: OwnWalk): OwnWalk =>
  isUnderHeld(walk.record, walk.pin) ? { ...walk, pin: acceptPinChange(walk.pin) } : walk

/** A walk from the new chain's start knows nothing of the old one, whose messages must still be judged. */
export function keepLeftRoster(walk: OwnWalk, before: SecretAccountRecord, page: RosterPage): OwnWalk {
  const { pin } = walk
  const { ownPin: left } = before
  if (!walk.adopted || !isClean(walk) || !left || left.partial || left.tampered || left.aikPub === pin.aikPub)
    return walk
  if (pin.heldRosters?.some((held) => held.aikPub === left.aikPub)) return walk
  // A fresh start names no earlier head, so the left chain must be the one whose AIK was held here.
  const isNamed = v2StartOf(page, pin.userId)?.prevHash === left.rosterHash
  if (!isNamed && !isUnderHeld(before, left)) return walk
  const heldRosters = addHeld(left.heldRosters, [heldRosterOf(left, new Set(idsOf(pin.devices)), isNamed)])
  return { ...walk, pin: { ...pin, heldRosters } }
}

/** So that a return to an earlier AIK is seen as a rollback. */
export function keepLeftAiks(walk: OwnWalk, left: RosterPin | undefined): OwnWalk {
  const { pin } = walk
  if (!walk.adopted || !left || left.aikPub === pin.aikPub) return walk
  const earlier = [...left.heldAiks, heldAikOf(left)].filter((held) => held.aikPub !== pin.aikPub)
  return { ...walk, pin: { ...pin, heldAiks: rememberAll(pin.heldAiks, earlier) } }
}
