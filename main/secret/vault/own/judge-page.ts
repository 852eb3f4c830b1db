// One page of the account's own chain, from the record before it to the record after it.

import { SECRET_RESTORE_SEED_MS } from '../../../../shared/secret/limits.ts'
import type { RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import { addAlert, dropAlerts } from '../alert-list.ts'
import { aikPub } from '../keys.ts'
import type { SecretAccountRecord } from '../record.ts'
import { certified, loneWithoutKey, restorable } from '../standing.ts'
import { acceptOwnChange, adoptAfterWalk, adoptBeforeWalk, keepLeftAiks, keepLeftRoster } from './adoption.ts'
import { judgeDisplaced } from './displaced.ts'
import { judgeAwaiting, judgeHolder, judgeRemovedId } from './membership.ts'
import { settlePendingHks } from './settle-keys.ts'
import { askAgain, isLinkedFrom, isUnderHeld, type OwnOutcome, type OwnWalk, walkOwn } from './walk.ts'

/** A chain under another AIK was being walked, and the server is back at the held one. */
function backAtHeld(record: SecretAccountRecord, { current }: RosterPage): OwnOutcome | null {
  const { ownPin, heldOwnPin, ownCarried } = record
  const held = aikPub(record.aikSk)
  if (!held || current?.aikPub !== held || !ownPin || ownPin.aikPub === held) return null
  // ownCarried under the held AIK is enough to return with. ownPin then becomes undefined, and the
  // next walk starts from ownCarried.
  if (!heldOwnPin && ownCarried?.aikPub !== held) return null
  // Afterwards ownPin is under the held AIK or absent, so the check above lets the next page
  // through and this can't repeat endlessly.
  return askAgain({ ...record, ownPin: heldOwnPin, heldOwnPin: undefined })
}

/** The own pin, unless the awaited chain is back after another one took its place. */
function baseOf({ ownPin, awaitingKey, aikSk }: SecretAccountRecord, { current }: RosterPage): RosterPin | undefined {
  if (!awaitingKey || aikSk || current?.aikPub !== awaitingKey.aikPub) return ownPin
  // A pin that is linked from the awaited AIK has moved on rightly and stays the base. Any other
  // foreign pin gives way to the one saved with awaitingKey.
  return ownPin?.aikPub === awaitingKey.aikPub || isLinkedFrom(ownPin, awaitingKey.aikPub) ? ownPin : awaitingKey.pin
}

/**
 * Until the last page, a chain under another AIK is only being looked at, and the held pin must
 * survive it.
 */
const isPagedForeign = ({ record, pin, needMore }: OwnWalk) =>
  record.aikSk !== undefined && needMore && !isUnderHeld(record, pin)

/** A broken foreign chain says nothing about the held one, and a newcomer has no chain yet that could turn red. */
function isReverted(walk: OwnWalk): boolean {
  const { record, pin } = walk
  // An established install keeps a tampered pin under its held AIK, which is how it stays red.
  // While aikReceivedAt is set, even that pin is put back.
  if (!record.aikSk || !pin.tampered || isPagedForeign(walk)) return false
  return !isUnderHeld(record, pin) || record.aikReceivedAt !== undefined
}

function placePin(walk: OwnWalk): SecretAccountRecord {
  const { record, base, pin } = walk
  if (isPagedForeign(walk)) {
    // On the first foreign page the base is still the held pin and is saved. On later pages the
    // base is the foreign pin itself, so the saved one is carried along.
    return { ...record, ownPin: pin, heldOwnPin: isUnderHeld(record, base) ? base : record.heldOwnPin }
  }
  if (isReverted(walk)) {
    // An established install may get a tampered held pin back, since a foreign chain must not wash
    // the red away. A newcomer takes only an untampered one, or none.
    const isEstablished = record.aikReceivedAt === undefined
    const ownPin = [record.heldOwnPin, base].find(
      (own) => isUnderHeld(record, own) && (isEstablished || !own?.tampered),
    )
    return { ...record, ownPin, heldOwnPin: undefined }
  }
  return { ...record, ownPin: pin, heldOwnPin: undefined, ownCarried: pin.floor && record.ownCarried }
}

function noteCertified(record: SecretAccountRecord, now: number): SecretAccountRecord {
  if (!certified(record)) return { ...record, certifiedAt: undefined }
  // The first time of certification is kept from page to page. Losing the certification clears it,
  // so a later one gets a new time.
  const { ownPin, certifiedAt = now } = record
  const noted = { ...record, certifiedAt, nudgeDismissed: loneWithoutKey(ownPin) ? record.nudgeDismissed : undefined }
  return ownPin.v2?.recovery ? dropAlerts(noted, ({ kind }) => kind === 'recovery-dropped') : noted
}

/** A change of keys after a loss starts a chain without the recovery entry. */
function noteDroppedRecovery(record: SecretAccountRecord, before: SecretAccountRecord, now: number) {
  const { pendingLost } = before
  // The AIK must have changed with this very page and be the one that pendingLost names. Otherwise
  // the alert would be raised again on later pages.
  const landed = pendingLost && record.aikSk !== before.aikSk && aikPub(record.aikSk) === pendingLost.aikPub
  const dropped = landed && before.ownPin?.v2?.recovery && certified(record) && !record.ownPin.v2?.recovery
  return dropped ? addAlert(record, 'recovery-dropped', pendingLost.prevHash, now) : record
}

function openSeeding(record: SecretAccountRecord, before: SecretAccountRecord, now: number): SecretAccountRecord {
  const { restoreSeed } = record
  const landed = before.pendingKind === 'restore' && !record.pendingKind && record.aikSk
  // The restore landed with this page if its pendingKind is gone and an AIK is held. An until that
  // is already set is left alone, so the period can't be prolonged.
  if (!landed || !restoreSeed || restoreSeed.until !== undefined) return record
  return { ...record, restoreSeed: { ...restoreSeed, until: now + SECRET_RESTORE_SEED_MS } }
}

/** An install that was certified in another way waits no longer. */
function followAwaited(record: SecretAccountRecord): SecretAccountRecord {
  if (certified(record)) return { ...record, awaitingKey: undefined }
  const { awaitingKey, ownPin: pin } = record
  // A partial pin isn't saved, because baseOf may have to start a walk from this one.
  if (!awaitingKey || pin?.aikPub !== awaitingKey.aikPub || pin.partial) return record
  return { ...record, awaitingKey: { ...awaitingKey, pin } }
}

function afterWalk(record: SecretAccountRecord, before: SecretAccountRecord, now: number): SecretAccountRecord {
  const noted = noteDroppedRecovery(noteCertified(settlePendingHks(record), now), before, now)
  return followAwaited(openSeeding(noted, before, now))
}

function walkPage(before: SecretAccountRecord, page: RosterPage, now: number): OwnOutcome {
  const adopted = adoptBeforeWalk(before, page, now)
  const record = adopted ?? before
  // adoptBeforeWalk takes a key only by a page with the whole new chain, so that chain is walked
  // from its start, without the old base or ownCarried.
  const base = adopted ? undefined : baseOf(before, page)
  const { pin, events, needMore, ask } = walkOwn(
    record.userId,
    page,
    now,
    base,
    adopted ? undefined : record.ownCarried,
  )
  const told = { events, needMore, ...(needMore && ask && { ask }), decertified: false }
  if (!pin) return { ...told, record: afterWalk(record, before, now) }

  // The order matters. keepLeftRoster serves only a key taken before the walk, so it precedes
  // adoptAfterWalk, which sets the same flag. acceptOwnChange comes after both, when the new AIK
  // is the held one, and keepLeftAiks needs the final flag. judgeHolder may itself start an await,
  // so judgeAwaiting is given the one from before the page.
  let walk: OwnWalk = { record, base, pin, needMore, adopted: adopted !== null, decertified: false, now }
  walk = keepLeftRoster(walk, before, page)
  walk = acceptOwnChange(adoptAfterWalk(walk))
  walk = keepLeftAiks(walk, before.ownPin)
  walk = judgeRemovedId(judgeAwaiting(judgeHolder(walk), before.awaitingKey))
  // A reverted pin is not stored, so its events are withheld too: they would report a chain that
  // the record doesn't keep.
  return {
    ...told,
    ...(isReverted(walk) && { events: [] }),
    decertified: walk.decertified,
    record: afterWalk(placePin(walk), before, now),
  }
}

/**
 * A set-aside AIK has the first say, then a return to the held chain. Only a page that neither
 * claims is walked from the record's own pin.
 */
export function judgeOwnPage(record: SecretAccountRecord, page: RosterPage, now: number): OwnOutcome {
  const entry = restorable(record)
  const displaced = entry && judgeDisplaced({ record, entry, page, now })
  return displaced ?? backAtHeld(record, page) ?? walkPage(record, page, now)
}
