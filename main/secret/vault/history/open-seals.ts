// A seal is judged against the roster that the verified own pin recorded, never against anything the server says.

import type { ServedKeySeal } from '../../../../shared/frames/secret.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { type KeySealContents, openKeySeal } from '../../../../shared/secret/history/key-seal.ts'
import type { AnchorBlock } from '../../../../shared/secret/history/links.ts'
import { holds } from '../../../../shared/secret/history/ring.ts'
import { hkIdOf } from '../../../../shared/secret/keys.ts'
import { pinRosterAt } from '../../../../shared/secret/pins/queries.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { SecretRosterV2 } from '../../../../shared/secret/roster/types.ts'
import { addAlert } from '../alert-list.ts'
import { keysOf } from '../keys.ts'
import type { AwaitingKey, PinnedRecord, SecretAccountRecord } from '../record.ts'
import { retirePending } from '../retired.ts'
import { disowned, headHkId } from '../standing.ts'
import { ringOf, withListedHk } from './ring-keys.ts'

/** The bundle that came with the rotation to `hkId` is still to be checked for the key that it replaced. */
export interface OwedJudgement {
  hkId: string
  prevHkId: string
}

interface SealsOpened {
  record: PinnedRecord
  added: number
  owed?: OwedJudgement
}

/** The chain's first roster, when it carried devices over from an earlier AIK. */
export function carryingStart(pin: RosterPin): SecretRosterV2 | null {
  const start = pinRosterAt(pin, pin.aikPub, 1)
  return start?.linkedStart && !start.restoredStart ? start : null
}

/** Only a seal that was made for this roster and holds wrong keys raises an alert. */
function trySeal(
  record: PinnedRecord,
  seal: string,
  roster: SecretRosterV2,
  now: number,
): { record: PinnedRecord; contents?: KeySealContents } {
  const { sdId, xSk } = keysOf(record)
  const opened = openKeySeal(seal, roster, sdId, xSk)
  if (opened.ok) return { record, contents: opened.contents }
  if (opened.reason !== 'bad-key') return { record }
  return { record: addAlert(record, 'failed-seal', `${roster.aikPub}:${roster.epoch}`, now) }
}

function takeAik(record: PinnedRecord, aikSk: Uint8Array, hkSk: Uint8Array, now: number): SecretAccountRecord {
  const holder = { ...withListedHk(record, hkSk), aikSk: b64u(aikSk), awaitingKey: undefined }
  const isUnlinkedReset = record.pendingKind === 'reset' && !record.pendingRequest?.link
  return isUnlinkedReset ? retirePending(holder, now) : holder
}

/** Takes the awaited AIK from a seal of the chain's start, unless the person has disowned it. */
export function leaveAwaiting(
  awaiting: PinnedRecord & { awaitingKey: AwaitingKey },
  seals: readonly ServedKeySeal[],
  now: number,
): SecretAccountRecord {
  const start = carryingStart(awaiting.ownPin)
  let record: PinnedRecord = awaiting
  if (!start) return record
  // The server files a seal that was made later under the head of that time.
  for (const { seal } of seals.filter(({ aikPub }) => aikPub === start.aikPub)) {
    const tried = trySeal(record, seal, start, now)
    record = tried.record
    if (!tried.contents?.aikSk) continue
    if (awaiting.awaitingKey.no || disowned(record)) break
    return takeAik(record, tried.contents.aikSk, tried.contents.hkSk, now)
  }
  return record
}

/**
 * Only a seal of the head's history key replaces the anchor of the head's recovery key. A removed device can forge
 * the older ones, and with a wrong anchor the next publish would silently make that recovery key useless.
 */
function withAnchor(record: PinnedRecord, anchor: AnchorBlock | undefined, hkId: string): PinnedRecord {
  const recPub = record.ownPin.v2?.recovery?.recPub
  const holdsCurrent = recPub !== undefined && record.anchor?.recPub === recPub
  return anchor && (!holdsCurrent || hkId === headHkId(record.ownPin)) ? { ...record, anchor } : record
}

function judgementOwed(record: PinnedRecord, { aikPub, epoch, hkId }: ServedKeySeal): OwedJudgement | undefined {
  if (hkId !== headHkId(record.ownPin) || ringOf(record).judgedPublisher.includes(hkId)) return undefined
  const earlier = pinRosterAt(record.ownPin, aikPub, epoch - 1)?.hk
  const prevHkId = earlier && hkIdOf(earlier.hkPub)
  return prevHkId && prevHkId !== hkId ? { hkId, prevHkId } : undefined
}

function openSeal(sofar: SealsOpened, served: ServedKeySeal, now: number): SealsOpened {
  const roster = pinRosterAt(sofar.record.ownPin, served.aikPub, served.epoch)
  if (!roster?.hk || hkIdOf(roster.hk.hkPub) !== served.hkId) return sofar
  const { record, contents } = trySeal(sofar.record, served.seal, roster, now)
  if (!contents) return { ...sofar, record }
  const next = withListedHk(withAnchor(record, contents.anchor, served.hkId), contents.hkSk)
  if (holds(ringOf(record), served.hkId)) return { ...sofar, record: next }
  return { record: next, added: sofar.added + 1, owed: judgementOwed(record, served) ?? sofar.owed }
}

export const openSeals = (record: PinnedRecord, seals: readonly ServedKeySeal[], now: number): SealsOpened =>
  seals
    .toSorted((a, b) => a.epoch - b.epoch)
    .reduce<SealsOpened>((sofar, served) => openSeal(sofar, served, now), { record, added: 0 })
