// How a pin begins.

import { ensure, orNull } from '../error.ts'
import { checkChainStart, checkChainStartV2, checkLinkedStart } from '../roster/chain.ts'
import { openAnyRoster } from '../roster/signed.ts'
import { type OpenedRoster, type SecretRosterV2, VIA, ZERO_HASH_B64 } from '../roster/types.ts'
import { everHkIds, headV2, walkedPast } from './queries.ts'
import { emptyPin } from './stored.ts'
import { type RosterPage, type RosterPin, START } from './types.ts'
import { advance } from './walk.ts'

type OpenedV2 = Extract<OpenedRoster, { version: 2 }>

function startOf({ restoredStart, linkedStart }: SecretRosterV2) {
  if (restoredStart) return START.restored
  return linkedStart ? START.linked : START.unlinked
}

/** A new pin whose head is this roster. */
export function pinOf(opened: OpenedRoster, userId: string, now: number): RosterPin {
  const pin = emptyPin(userId, opened.roster.aikPub, now)
  const isStart = opened.roster.epoch === 1
  if (opened.version === 1) return advance({ ...pin, ...(isStart && { v1Start: true }) }, opened, [])
  const { epoch, hk, recovery } = opened.roster
  return advance(pin, opened, [], { since: epoch, hk, recovery, ...(isStart && { start: startOf(opened.roster) }) })
}

/** What can be said of a linked start without the chain that it links from. */
export function checkStartShape({ epoch, prevHash, devices, hk, recovery, restoredStart }: SecretRosterV2): void {
  const rule = (holds: boolean, message: string) => ensure(holds, 'bad-chain', message)
  rule(epoch === 1 && prevHash !== ZERO_HASH_B64, 'a linked start names its head')
  rule(
    devices.length > 0 && devices.every(({ addedEpoch }) => addedEpoch === 1),
    'a linked start carries devices at epoch 1',
  )
  rule(hk?.hkEpoch === 1, 'a linked start lists HK at 1')
  rule(!recovery || recovery.recAddedEpoch === 1, 'recAddedEpoch at a linked start')
  rule(
    !restoredStart || (devices.length === 1 && devices[0]?.via === VIA.recovery && Boolean(recovery)),
    'a restored start lists exactly the restoring device and the recovery entry',
  )
}

/** Throws unless the entry is the first roster of a chain of this account. */
export function pinFromStart(entry: unknown, userId: string, now: number): RosterPin {
  const opened = openAnyRoster(entry, userId)
  if (opened.version === 1) checkChainStart(opened.roster)
  else if (opened.roster.linkedStart) checkStartShape(opened.roster)
  else checkChainStartV2(opened.roster)
  return pinOf(opened, userId, now)
}

const isLinkedOrRestored = (opened: OpenedRoster | null): opened is OpenedV2 =>
  opened?.version === 2 && opened.roster.linkedStart && opened.roster.epoch === 1

/** The roster when it is a linked start that is no restore, else null. */
export const asLinkedStart = (opened: OpenedRoster | null): OpenedV2 | null =>
  isLinkedOrRestored(opened) && !opened.roster.restoredStart ? opened : null

export const sdIdsOf = ({ devices }: Pick<RosterPin, 'devices'>): Set<string> =>
  new Set(devices.map(({ sdId }) => sdId))

/** The devices of the linked or restored start that the page begins with; none for any other page. */
export function carriedBy(page: RosterPage): Set<string> {
  const opened = orNull(() => openAnyRoster(page.entries[0], page.userId))
  return isLinkedOrRestored(opened) ? sdIdsOf(opened.roster) : new Set()
}

/** Throws unless the start carries the head of `left` on unchanged. */
export const checkStartAfter = (left: RosterPin, start: SecretRosterV2, everListed: ReadonlySet<string>): void =>
  checkLinkedStart(start, { roster: headV2(left), hash: left.rosterHash }, everListed)

/** Judges a linked start against the pin's head. "unknown": it names a head that the pin never saw. */
export function checkOwnLinkedStart(pin: RosterPin, entry: unknown): 'ok' | 'rollback' | 'unknown' | 'bad' {
  const start = asLinkedStart(orNull(() => openAnyRoster(entry, pin.userId)))?.roster
  if (!start) return 'bad'
  if (start.prevHash !== pin.rosterHash) return walkedPast(pin, start.prevHash) ? 'rollback' : 'unknown'
  try {
    checkStartAfter(pin, start, everHkIds(pin))
    return 'ok'
  } catch {
    return 'bad'
  }
}
