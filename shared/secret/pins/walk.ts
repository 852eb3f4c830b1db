// Moves a pin along one AIK's chain. What breaks a rule throws; `finish` alone marks the pin.

import { ensure, SecretError } from '../error.ts'
import { hkIdOf } from '../keys.ts'
import { SECRET_PIN_HASHES_MAX } from '../limits.ts'
import {
  checkSuccessor,
  checkSuccessorV2,
  checkUpgradeSuccessor,
  type RosterDiff,
  sameRecovery,
} from '../roster/chain.ts'
import { openAnyRoster } from '../roster/signed.ts'
import type { OpenedRoster } from '../roster/types.ts'
import { tamper } from './marks.ts'
import { everHkIds, headOf, headV2 } from './queries.ts'
import type { CurrentIdentity, PageResult, PinEvent, PinLogEntry, PinV2, RemovedDevice, RosterPin } from './types.ts'
import { PIN_REMOVED_MAX, START } from './types.ts'

/**
 * Takes a pin forward over roster entries and then holds it against the head that the service
 * claims. For each newer entry `walk` opens it, `step` has it judged and records what changed,
 * `advance` builds the next pin, and `passFloor` tests the floor. Pins are copied rather than
 * changed, but `events` is one shared array that is appended to in place, so a walk that throws
 * leaves the events of earlier entries in it. After a throw `tamperFor` gives the result;
 * otherwise `finish` does.
 */
const FORK = 'fork'

type UnloggedV2 = Omit<PinV2, 'log'>

const newest = <Item>(list: readonly Item[]) => list.slice(-SECRET_PIN_HASHES_MAX)

function trimHashes(hashes: Record<string, string>): Record<string, string> {
  const entries = Object.entries(hashes)
  if (entries.length <= SECRET_PIN_HASHES_MAX) return hashes
  // Sorted as numbers, because as text '10' would come before '9' and the wrong epochs would be
  // dropped.
  return Object.fromEntries(newest(entries.sort(([a], [b]) => Number(a) - Number(b))))
}

function logged(log: readonly PinLogEntry[], entry: PinLogEntry): readonly PinLogEntry[] {
  const last = log.at(-1)
  // For an empty log `last?.hkPub` is undefined, which equals neither a string nor null, so the
  // first entry is written without reading `last.recovery`.
  return last?.hkPub === entry.hkPub && sameRecovery(last.recovery, entry.recovery) ? log : newest([...log, entry])
}

/** Makes the roster the head, unchecked. `v2` is absent for a version-1 roster. */
export function advance(
  pin: RosterPin,
  opened: OpenedRoster,
  removed: readonly RemovedDevice[],
  v2?: UnloggedV2,
): RosterPin {
  const { epoch, devices } = opened.roster
  const moved: RosterPin = { ...pin, epoch, rosterHash: opened.hash, devices, removed }
  if (!v2) return moved

  const { hkIds = [] } = pin
  const hkId = v2.hk && hkIdOf(v2.hk.hkPub)
  const log = logged(pin.v2?.log ?? [], { epoch, hkPub: v2.hk?.hkPub ?? null, recovery: v2.recovery })
  return {
    ...moved,
    v2: { ...v2, log },
    hkIds: hkId && hkId !== hkIds.at(-1) ? newest([...hkIds, hkId]) : hkIds,
    hashes: trimHashes({ ...pin.hashes, [epoch]: opened.hash }),
  }
}

/**
 * The versions of the pin and the entry choose the rules: 1 to 1, the upgrade from 1 to 2, or 2 to
 * 2. Going back from 2 to 1 throws. The returned `v2` is what `advance` stores, and without it the
 * pin stays version 1.
 */
function judgeSuccessor(pin: RosterPin, opened: OpenedRoster, events: PinEvent[]): RosterDiff & { v2?: UnloggedV2 } {
  const removedEver = new Set(pin.removed.map(({ sdId }) => sdId))
  if (opened.version === 1) {
    ensure(!pin.v2, 'bad-chain', 'a v1 roster after a v2 roster')
    return checkSuccessor(headOf(pin), opened.roster, removedEver)
  }
  const { epoch, hk, recovery } = opened.roster
  if (!pin.v2) {
    checkUpgradeSuccessor(headOf(pin), opened.roster)
    // An upgrade reports no device changes, so `step` emits no device events for it. `start` is
    // set only if the pin saw the version-1 start.
    return { added: [], removed: [], v2: { since: epoch, hk, recovery, ...(pin.v1Start && { start: START.unlinked }) } }
  }
  const head = { roster: headV2(pin), hash: pin.rosterHash }
  const { added, removed, recovery: change } = checkSuccessorV2(head, opened.roster, removedEver, everHkIds(pin))
  if (change !== 'kept' && change !== 'none') events.push({ kind: 'recovery', change, epoch })
  // The spread keeps `since` and `start` from the upgrade. It also brings the old `log` along,
  // which `advance` overwrites with the new one.
  return { added, removed, v2: { ...pin.v2, hk, recovery } }
}

/** One successor; what it changed is appended to `events`. */
function step(pin: RosterPin, opened: OpenedRoster, events: PinEvent[]): RosterPin {
  const { epoch } = opened.roster
  const { added, removed, v2 } = judgeSuccessor(pin, opened, events)
  for (const device of added) events.push({ kind: 'added', device, epoch })
  for (const device of removed) events.push({ kind: 'removed', device, epoch })
  const gone = [...pin.removed, ...removed.map((device) => ({ ...device, removedEpoch: epoch }))]
  // New removals go to the end, so the cut drops the oldest ones.
  return advance(pin, opened, gone.slice(-PIN_REMOVED_MAX), v2)
}

/**
 * With a floor at epoch 5, a pin at 4 keeps it, a pin at 5 must have the floor's hash or it is a
 * fork, and a pin at 6 drops it. `walk` calls this after each step, so the hash is compared when
 * the pin stands on the floor's epoch.
 */
export function passFloor(pin: RosterPin): RosterPin {
  const { floor, ...passed } = pin
  if (!floor || pin.epoch < floor.epoch) return pin
  ensure(pin.epoch > floor.epoch || pin.rosterHash === floor.rosterHash, 'bad-chain', FORK)
  return passed
}

/** Entries that the pin has passed are skipped. */
export function walk(pin: RosterPin, entries: readonly unknown[], userId: string, events: PinEvent[]): RosterPin {
  return entries.reduce((at: RosterPin, entry) => {
    const opened = openAnyRoster(entry, userId)
    const { aikPub, epoch } = opened.roster
    // For a pin at epoch 7, entry 8 is a step, entry 7 must have the head's hash, and entry 6 is
    // skipped once its AIK matches.
    if (at.epoch === 0 || epoch > at.epoch) return passFloor(step(at, opened, events))
    ensure(aikPub === at.aikPub, 'bad-chain', 'foreign entry')
    ensure(epoch < at.epoch || opened.hash === at.rosterHash, 'bad-chain', FORK)
    return at
  }, pin)
}

/** The result for an error of a walk. `onOwnAik`: the walk was on the pin's AIK, which thus signed any fork. */
export function tamperFor(error: unknown, pin: RosterPin | null, now: number, onOwnAik: boolean): PageResult {
  // A fork is recognised by the message alone, since it shares the code 'bad-chain' with other
  // broken rules. Both throws must therefore use `FORK`.
  const isFork = error instanceof SecretError && error.message === FORK
  return tamper(pin, isFork ? 'fork' : 'bad-chain', now, onOwnAik)
}

/** Holds the walked pin against the head that the service claims. A mark keeps the page's progress. */
export function finish(
  walked: RosterPin,
  current: CurrentIdentity,
  more: boolean | undefined,
  events: PinEvent[],
  now: number,
): PageResult {
  // An old `partial` mark is dropped first and set again only if this page too leaves the pin
  // short of the head.
  const { partial, ...pin } = walked
  if (pin.epoch > current.epoch) return tamper(pin, 'bad-chain', now)
  if (pin.epoch !== current.epoch) {
    // Being behind the claimed head is normal while pages follow. Once the service says there are
    // no more, the head can't be reached and the pin is marked.
    return more ? { pin: { ...pin, partial: true }, events, needMore: true } : tamper(pin, 'no-chain', now)
  }
  if (pin.rosterHash !== current.hash) return tamper(pin, 'fork', now)
  // `walk` drops a floor that it reaches, so one that remains at the claimed head, say floor 9 at
  // head 7, means that the service shows an older state than was already known.
  return pin.floor ? tamper(pin, 'rollback', now) : { pin, events, needMore: false }
}
