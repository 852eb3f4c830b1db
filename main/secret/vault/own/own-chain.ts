/*
 * Moves an install's stored record along the account's own roster chain, one page at a time. A
 * caller gets a starting head, fetches the page that follows it and hands that in; the page is
 * judged against the record, and the result is saved before the outcome is returned. Work on a
 * record goes through the core's withRecord, so a page is judged against what is stored. Whether
 * the walk began certified is kept in the record between pages, because the partial pins cannot
 * show it.
 */
import type { OwnHead, OwnPageResult, UnansweredAddition } from '../../../../bridge/secret-records.ts'
import type { RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { VaultCore } from '../core.ts'
import { aikPub, listsIn } from '../keys.ts'
import type { MaybeRecord, SecretAccountRecord } from '../record.ts'
import { awaitingListed, certified, restorable, stateOf } from '../standing.ts'
import { ackBase, acked, unansweredAdded } from './added.ts'
import { judgeOwnPage } from './judge-page.ts'

const ACKED_ID_MAX_CHARS = 64

/**
 * A restorable entry counts too, but only if its own pin lists it and the page's current roster is
 * under that entry's AIK.
 */
function walkBeganCertified(record: SecretAccountRecord, { current }: RosterPage): boolean {
  if (certified(record) || record.walkFromCertified || awaitingListed(record)) return true
  const entry = restorable(record)
  return entry !== undefined && listsIn(entry.pin, entry) && current?.aikPub === aikPub(entry.aikSk)
}

const headOf = (pin: RosterPin | undefined) => (pin && pin.epoch > 0 ? { aikPub: pin.aikPub, epoch: pin.epoch } : null)

/** A displaced install first asks for its real chain. */
function ownHead(record: MaybeRecord): OwnHead | null {
  const entry = record && restorable(record)
  // An entry whose ask is exactly false no longer steers the walk, so the record's own pin decides
  // again.
  if (!entry || entry.ask === false) return headOf(record?.ownPin)
  // Epoch 0 names the carried AIK before any of its rosters, so the walk covers that chain from
  // the start.
  if (!entry.pin && entry.ownCarried) return { aikPub: entry.ownCarried.aikPub, epoch: 0 }
  return headOf(entry.pin) ?? headOf(record.ownPin)
}

/** Keeps this install's standing true to the account's own chain of rosters. */
export class OwnChain {
  readonly #core: VaultCore

  constructor(core: VaultCore) {
    this.#core = core
  }

  applyOwnPage(userId: string, page: RosterPage): Promise<OwnPageResult> {
    return this.#core.withRecord(userId, async (before) => {
      if (!before) return this.#withoutRecord(userId, page)
      // In a three-page walk from a certified record, page one stores the flag, page two relies on
      // it though the pin is partial, and page three still reports true while clearing it.
      const wasCertified = walkBeganCertified(before, page)
      const { record, ...told } = judgeOwnPage(before, page, this.#core.now())
      // Stored, since the pins between the pages of one walk are partial and certify nobody.
      const goesOn = wasCertified && told.needMore && !told.decertified
      const alertAck = ackBase(record, before) ?? record.alertAck
      await this.#core.save({ ...record, walkFromCertified: goesOn || undefined, alertAck })
      return { ...told, state: stateOf(record), wasCertified }
    })
  }

  /** Where the next own page follows. Null: the current chain from its start. */
  ownHead(userId: string): Promise<OwnHead | null> {
    return this.#core.withRecord(userId, ownHead)
  }

  unansweredAdded(userId: string): Promise<UnansweredAddition[]> {
    return this.#core.withRecord(userId, unansweredAdded)
  }

  ackAdded(userId: string, sdId: string): Promise<void> {
    return this.#core.withRecord(userId, async (record) => {
      if (sdId.length <= ACKED_ID_MAX_CHARS && certified(record)) await this.#core.save(acked(record, sdId))
    })
  }

  async #withoutRecord(userId: string, page: RosterPage): Promise<OwnPageResult> {
    // Only a page that has a current roster and is for this very user marks the account as held.
    if (page.current && page.userId === userId) await this.#core.markHeld(userId)
    return { events: [], needMore: false, decertified: false, state: { kind: 'none' }, wasCertified: false }
  }
}
