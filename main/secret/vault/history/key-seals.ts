import type { DeviceSeal, OpenedSeals } from '../../../../bridge/secret-records.ts'
import type { ServedKeySeal } from '../../../../shared/frames/secret.ts'
import { sealKeySeal } from '../../../../shared/secret/history/key-seal.ts'
import { heldHk } from '../../../../shared/secret/history/ring.ts'
import { hkIdOf } from '../../../../shared/secret/keys.ts'
import { headV2 } from '../../../../shared/secret/pins/queries.ts'
import type { RosterDevice, SecretRosterV2 } from '../../../../shared/secret/roster/types.ts'
import type { VaultCore } from '../core.ts'
import { aikBytes, sdIdOf } from '../keys.ts'
import type { HolderRecord, SecretAccountRecord } from '../record.ts'
import { awaitingListed, certified, disowned } from '../standing.ts'
import { carryingStart, leaveAwaiting, openSeals } from './open-seals.ts'
import { heldHeadId, ringOf } from './ring-keys.ts'
import type { RingPasses } from './ring-passes.ts'

/** The roster's history key, sealed to the device. Null while this install lacks the key. */
function sealOf(record: HolderRecord, roster: SecretRosterV2, { sdId, xPub }: RosterDevice): string | null {
  const { aikPub, epoch, hk, recovery, linkedStart } = roster
  const hkId = hk && hkIdOf(hk.hkPub)
  const hkSk = hkId && heldHk(ringOf(record), hkId)
  if (!hkId || !hkSk) return null
  return sealKeySeal({ userId: record.userId, aikPub, epoch, hkId, sdId }, xPub, {
    hkSk,
    ...(linkedStart && { aikSk: aikBytes(record.aikSk) }),
    ...(recovery && { anchor: record.anchor }),
  })
}

/**
 * A device that a linked start carried over may still lack the AIK, so it gets the seal of that start. If the history
 * key has changed since, the head's seal follows.
 */
function sealsFor(record: HolderRecord, target: RosterDevice): string[] {
  const head = headV2(record.ownPin)
  if (head.recovery && !record.anchor) return []
  const start = target.addedEpoch === 1 ? carryingStart(record.ownPin) : null
  const rosters = start?.hk?.hkPub === head.hk?.hkPub ? [start ?? head] : [start, head]
  return rosters.flatMap((roster) => (roster && sealOf(record, roster, target)) ?? [])
}

/** Marks what was signed on the current head, so that it no longer blocks another change. */
function markRefused(record: SecretAccountRecord): SecretAccountRecord {
  const { ownPin: head } = record
  if (!head || head.partial) return record
  const isOnHead = (signed: { aikPub?: string; prevHash?: string }) =>
    signed.aikPub === head.aikPub && signed.prevHash === head.rosterHash
  return {
    ...record,
    pendingHks: record.pendingHks?.map((hk) =>
      isOnHead(hk) && hk.epoch === head.epoch + 1 ? { ...hk, refused: true } : hk,
    ),
    signedNext: record.signedNext?.map((next) => (isOnHead(next) ? { ...next, refused: true } : next)),
  }
}

/** How history keys reach this device in seals, and leave it for another one. */
export class KeySeals {
  readonly #core: VaultCore
  readonly #passes: RingPasses
  /** Made once for each device and head. A frame can get lost, so a repeated request gets the same bytes. */
  readonly #resealed = new Map<string, string[]>()

  constructor(core: VaultCore, passes: RingPasses) {
    this.#core = core
    this.#passes = passes
  }

  openKeySeals(userId: string, seals: readonly ServedKeySeal[]): Promise<OpenedSeals> {
    return this.#core.withRecord(userId, async (stored) => {
      const now = this.#core.now()
      const holder = awaitingListed(stored) ? leaveAwaiting(stored, seals, now) : stored
      if (!certified(holder)) {
        if (holder && holder !== stored) await this.#core.save(holder)
        return { added: 0, holdsHead: false }
      }
      const { record, added, owed } = openSeals(holder, seals, now)
      await this.#core.save(record)
      if (owed) this.#passes.owe(userId, owed)
      return { added, holdsHead: heldHeadId(record) !== null }
    })
  }

  /** Only the id comes from the server: the key that the seal is made for is the verified head's. */
  resealFor(userId: string, sdId: string): Promise<DeviceSeal[]> {
    return this.#core.withRecord(userId, (record) => {
      if (!certified(record) || !record.ownPin.v2 || disowned(record) || sdId === sdIdOf(record)) return []
      const { devices, aikPub, epoch } = record.ownPin
      const target = devices.find((device) => device.sdId === sdId)
      if (!target) return []
      const request = JSON.stringify([userId, sdId, aikPub, epoch])
      const seals = this.#resealed.get(request) ?? sealsFor(record, target)
      if (seals.length > 0) this.#resealed.set(request, seals)
      return seals.map((seal) => ({ sdId, seal }))
    })
  }

  /** The server refused a change, and the own chain shows that it didn't land. */
  publishRefused(userId: string): Promise<void> {
    return this.#core.update(userId, markRefused)
  }
}
