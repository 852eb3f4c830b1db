// The blob proves an AIK and one roster of its chain. The walk proves that the server's head follows from them.

import type { RestoreVerdict } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { orNull } from '../../../../shared/secret/error.ts'
import { addCached, emptyRing, heldHks, setCurrent } from '../../../../shared/secret/history/ring.ts'
import type { HistoryKeyRing, HkListing } from '../../../../shared/secret/history/types.ts'
import { aikPubOf, hkFromSecret } from '../../../../shared/secret/keys.ts'
import { applyRosterPage } from '../../../../shared/secret/pins/apply.ts'
import { addHeld } from '../../../../shared/secret/pins/held.ts'
import { askAfter, pinHkListing } from '../../../../shared/secret/pins/queries.ts'
import type { PinAsk, RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { RecoveryBlob } from '../../../../shared/secret/recovery/blob.ts'
import type { RecoveryKeys } from '../../../../shared/secret/recovery/keys.ts'
import { openAnyRoster } from '../../../../shared/secret/roster/signed.ts'
import type { RecoveryEntry } from '../../../../shared/secret/roster/types.ts'
import {
  type BackStep,
  type BackWalk,
  backWalkPage,
  type ChainStart,
  chainStartOf,
  type EarlierChains,
  entriesOf,
  walkBackFrom,
} from './back-walk.ts'

/** A head that the recovery key may restore on. */
interface Restorable {
  pin: RosterPin
  recovery: RecoveryEntry
}

export interface Walked extends Restorable {
  listing: HkListing
  /** The head's history key is not the blob's. */
  stale: boolean
}

/** Where a walk stands between two pages. */
export type Walking =
  { at: 'start' } | { at: 'forward'; pin: RosterPin; start: ChainStart } | ({ at: 'back'; back: BackWalk } & Restorable)

/**
 * A step has one of three shapes, and the caller tells them apart by key: `ask` goes with the
 * state to resume from, `walked` ends the walk well, and `refusal` ends it with a verdict.
 */
type WalkStep =
  { walking: Walking; ask: PinAsk } | { walked: Walked } | { refusal: Exclude<RestoreVerdict['kind'], 'ok'> }

export const blobAikOf = ({ aikSk }: RecoveryBlob): string => b64u(aikPubOf(aikSk))

/**
 * Checks that the first entry of the first page is the start the blob expects: a roster at epoch 1
 * under the blob's AIK. Null for a missing or unreadable entry too, which the caller turns into
 * "rollback".
 */
function startOf(page: RosterPage, blob: RecoveryBlob): ChainStart | null {
  const opened = orNull(() => openAnyRoster(entriesOf(page)[0], blob.userId))
  if (opened?.roster.aikPub !== blobAikOf(blob) || opened.roster.epoch !== 1) return null
  const lastLink = blob.links.at(-1)
  // The blob's last link must lead to exactly this roster. A blob without links has nothing to
  // compare, so the roster is taken as it is.
  return lastLink && lastLink.toRosterHash !== opened.hash ? null : chainStartOf(opened, page)
}

/**
 * The pin keeps the rosters of earlier chains next to its own, but the listing's order is worked
 * out from the earlier ones alone, by swapping `heldRosters` for `held`.
 */
const walkedTo = ({ pin, recovery }: Restorable, { held, complete }: EarlierChains, blob: RecoveryBlob): Walked => ({
  pin: held.length > 0 ? { ...pin, heldRosters: addHeld(pin.heldRosters, held) } : pin,
  recovery,
  listing: { order: pinHkListing({ ...pin, heldRosters: held }).order, complete },
  stale: pin.v2?.hk?.hkPub !== hkFromSecret(blob.hkSk).hkPub,
})

const afterBackStep = ({ pin, recovery }: Restorable, step: BackStep, blob: RecoveryBlob): WalkStep =>
  'back' in step
    ? { walking: { at: 'back', pin, recovery, back: step.back }, ask: step.ask }
    : { walked: walkedTo({ pin, recovery }, step, blob) }

export function walkPage(
  walking: Walking,
  page: RosterPage,
  blob: RecoveryBlob,
  keys: RecoveryKeys,
  now: number,
): WalkStep {
  // On the way back the head has already passed every check below, so its pin and recovery entry
  // are carried along and the page goes to the back walk alone.
  if (walking.at === 'back') return afterBackStep(walking, backWalkPage(walking.back, page), blob)
  const { userId, epoch, rosterHash } = blob
  const aikPub = blobAikOf(blob)
  if (page.current?.aikPub !== aikPub || page.chainAikPub !== undefined) return { refusal: 'out-of-date' }
  // The start is judged once, on the first page. Later forward pages continue from the pin and
  // start stored in the walking state.
  const { pin: base, start } = walking.at === 'forward' ? walking : { pin: null, start: startOf(page, blob) }
  if (!start) return { refusal: 'rollback' }

  // The blob's own epoch and roster hash serve as the floor, so the server's chain is measured
  // against what the blob already proves.
  const floor = { userId, aikPub, epoch, rosterHash, verified: false, tampered: false, heldAiks: [] }
  const { pin, needMore, ask } = applyRosterPage(base, page, now, userId, floor, { quiet: false })
  if (pin?.aikPub !== aikPub || pin.tampered) return { refusal: 'rollback' }
  // Has to come before the floor and partial checks, which judge a finished chain and not one that
  // still waits for pages.
  if (needMore) return { walking: { at: 'forward', pin, start }, ask: ask ?? askAfter(pin) }
  if (pin.floor || pin.partial) return { refusal: 'rollback' }
  const recovery = pin.v2?.recovery
  // Both public keys must match. A head without a recovery entry gives undefined here and is
  // refused as "replaced" as well.
  if (recovery?.recPub !== keys.recPub || recovery.recAuthPub !== keys.recAuthPub) return { refusal: 'replaced' }
  return afterBackStep({ pin, recovery }, walkBackFrom(start, userId), blob)
}

/** The blob's key, and those that an earlier attempt accepted. */
export function startingRing({ hkSk }: RecoveryBlob, { stale }: Walked, kept = emptyRing()): HistoryKeyRing {
  // A stale blob key goes in as a cached key, because the head uses another one. It becomes the
  // current key only if the head still names it.
  const ring = stale ? addCached(emptyRing(), { ...hkFromSecret(hkSk), sk: hkSk }) : setCurrent(emptyRing(), hkSk)
  return [...heldHks(kept)].reduce((all, [hkId, sk]) => addCached(all, { hkId, sk }), ring)
}
