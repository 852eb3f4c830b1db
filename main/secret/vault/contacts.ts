/*
 * Keeps what an account believes about its contacts' keys, and lets that belief change by
 * directory pages or by the person's answer. Each method but `pin` runs as one task of the core,
 * which loads the record and the pin first, so nothing else in the vault writes between reading
 * and saving. Pages go through applyContactPage, which asks nothing. Whatever raises trust goes
 * through `#trust`, which puts the question and stores the pin after a yes. A re-pin may take
 * several calls, and its unfinished part is held in memory between them.
 */
import type { ContactHead, RepinAnswer } from '../../../bridge/secret-records.ts'
import { ensure, orNull } from '../../../shared/secret/error.ts'
import { SECRET_PROVISION_TTL_MS } from '../../../shared/secret/limits.ts'
import { applyRosterPage } from '../../../shared/secret/pins/apply.ts'
import { acceptPinChange, markPinVerified } from '../../../shared/secret/pins/marks.ts'
import { pinAsk } from '../../../shared/secret/pins/queries.ts'
import { repinWalk } from '../../../shared/secret/pins/repin.ts'
import { isKeyText, type PageResult, type RosterPage, type RosterPin } from '../../../shared/secret/pins/types.ts'
import { openAnyRoster } from '../../../shared/secret/roster/signed.ts'
import { safetyNumber, safetyScanQr, safetyScanQrMatches } from '../../../shared/secret/safety.ts'
import type { VaultCore } from './core.ts'
import { type PinnedRecord, type SecretAccountRecord, seedOf } from './record.ts'
import { certified, seeding } from './standing.ts'

/**
 * `pin` is what stands after the scan: the newly marked one when verified, otherwise the one that
 * was there before.
 */
interface ScanResult {
  result: 'mismatch' | 'declined' | 'verified'
  pin: RosterPin | null
}

/** A re-pin that needs more pages. `at` is the time of its first. */
interface OpenRepin {
  partial: RosterPin
  at: number
}

type TrustQuestion = { kind: 'verify'; scanned?: true } | { kind: 'accept'; linked?: boolean } | { kind: 'repin' }

const NOT_REPINNED: RepinAnswer = { pin: null, needMore: false }

/** With a red pin or an unaccepted change, comparing numbers would mean nothing. */
const isComparable = (pin: RosterPin | null): pin is RosterPin & { tampered?: undefined } =>
  pin !== null && !pin.tampered && !pin.pendingChange

/**
 * Null makes the caller ask from the start of the chain. That is so for a pin at epoch 0 with no
 * `side`, and an epoch of 0 is left out of the answer in the same way.
 */
function headOf(pin: RosterPin): ContactHead | null {
  const { aikPub, sinceEpoch } = pin.side || pin.epoch > 0 ? pinAsk(pin) : {}
  return aikPub ? { aikPub, ...(sinceEpoch && { epoch: sinceEpoch }) } : null
}

/**
 * Gives a copy without this contact's seed. The record passed in stays as it was, and nothing is
 * stored until the caller saves the copy.
 */
function withoutSeed(record: SecretAccountRecord, contactId: string): SecretAccountRecord {
  const { [contactId]: _used, ...seeds } = record.seeds ?? {}
  return { ...record, seeds }
}

/**
 * A first entry that can't be opened counts as not beginning a chain.
 */
const beginsChain = ({ entries }: RosterPage, contactId: string) =>
  orNull(() => openAnyRoster(entries[0], contactId))?.roster.epoch === 1

/** The pins of the account's contacts, and the person's decisions to trust them. */
export class Contacts {
  readonly #core: VaultCore
  readonly #repins = new Map<string, OpenRepin>()

  constructor(core: VaultCore) {
    this.#core = core
  }

  /** Doesn't wait behind an open question. */
  pin(userId: string, contactId: string): Promise<RosterPin | null> {
    return this.#core.pin(userId, contactId)
  }

  /** Asking from a seed's AIK lets the server add its reset link, when the contact has moved on. */
  contactHead(userId: string, contactId: string): Promise<ContactHead | null> {
    return this.#core.withPin(userId, contactId, (record, pin) => {
      if (pin) return headOf(pin)
      const seed = record && seedOf(record, contactId)
      return seed ? { aikPub: seed.aikPub } : null
    })
  }

  applyContactPage(userId: string, contactId: string, page: RosterPage): Promise<PageResult> {
    return this.#core.withPin(userId, contactId, async (record, before) => {
      ensure(record && contactId !== userId, 'bad-input', 'no vault for this account')
      const now = this.#core.now()
      // A seed counts only while there is no pin, so it can't override what was learned since.
      const seed = before ? undefined : seedOf(record, contactId)
      // While seeding is still owed, a contact with neither pin nor seed would be pinned by first
      // use, although a seed for him may yet arrive. The page is left unapplied instead.
      const mustWait = !before && !seed && seeding(record, now)
      if (!certified(record) || mustWait) return { pin: before, events: [], needMore: false }
      const result = applyRosterPage(before, page, now, contactId, seed)
      // The seed goes in the same write that stores the pin. With two writes, a stop between them
      // could leave a used seed behind or lose it unused.
      if (result.pin) await this.#core.savePin(seed ? withoutSeed(record, contactId) : record, contactId, result.pin)
      return result
    })
  }

  safetyQr(userId: string, contactId: string): Promise<string | null> {
    return this.#core.withPin(userId, contactId, (record, pin) =>
      certified(record) && isComparable(pin) ? safetyScanQr(record.ownPin, pin) : null,
    )
  }

  /** `scanned` is what a camera read off the contact's screen. */
  verifyByScan(userId: string, contactId: string, scanned: string): Promise<ScanResult> {
    return this.#core.withPin(userId, contactId, async (record, pin): Promise<ScanResult> => {
      // All three refusals look alike to the caller, and come before any question.
      if (!certified(record) || !isComparable(pin) || !safetyScanQrMatches(scanned, record.ownPin, pin)) {
        return { result: 'mismatch', pin }
      }
      const verified = await this.#trust(record, markPinVerified(pin, true), { kind: 'verify', scanned: true })
      return verified ? { result: 'verified', pin: verified } : { result: 'declined', pin }
    })
  }

  acceptChange(userId: string, contactId: string): Promise<RosterPin | null> {
    return this.#core.withPin(userId, contactId, (record, pin) => {
      if (!certified(record) || !pin) return null
      const change = pin.pendingChange
      // `linked` is passed on so that the question can tell a change that the old keys vouch for
      // from one that they don't.
      return this.#trust(record, acceptPinChange(pin), { kind: 'accept', ...(change && { linked: change.linked }) })
    })
  }

  /** Taking the mark back asks nothing. */
  setVerified(userId: string, contactId: string, verified: boolean): Promise<RosterPin | null> {
    return this.#core.withPin(userId, contactId, async (record, pin) => {
      if (!certified(record) || !pin) return null
      const marked = markPinVerified(pin, verified)
      if (verified) return this.#trust(record, marked, { kind: 'verify' })
      await this.#core.savePin(record, contactId, marked)
      return marked
    })
  }

  /** One page of the contact's current chain, on the only way out of a red pin. */
  reverifyContact(userId: string, contactId: string, page: RosterPage): Promise<RepinAnswer> {
    return this.#core.withPin(userId, contactId, async (record, old): Promise<RepinAnswer> => {
      const key = `${userId}\n${contactId}`
      const open = this.#repins.get(key)
      // Taken out before any check, so a refused or failing page also ends the walk. It is put
      // back below only when more pages are needed.
      this.#repins.delete(key)
      if (!certified(record) || !old || !page.current) return NOT_REPINNED

      const now = this.#core.now()
      const { aikPub } = page.current
      const isLive = open?.partial.aikPub === aikPub && now - open.at <= SECRET_PROVISION_TTL_MS
      // A first page always starts afresh, even when an earlier walk is still live. Otherwise a
      // person who begins again would have epoch 1 applied on top of, say, epoch 16.
      const continued = isLive && !beginsChain(page, contactId) ? open : undefined
      const { pin, needMore } = repinWalk(old, page, now, aikPub, continued?.partial)
      if (!pin) return NOT_REPINNED
      if (!needMore) return { pin: await this.#trust(record, pin, { kind: 'repin' }), needMore }
      // The time of the first page is kept, so further pages don't extend the limit: it holds for
      // the walk as a whole.
      this.#repins.set(key, { partial: pin, at: continued?.at ?? now })
      return { pin: null, needMore, aikPub: pin.aikPub, epoch: pin.epoch }
    })
  }

  /** Asks with the safety number of exactly the pin that a yes stores. Null when nothing was stored. */
  async #trust(record: PinnedRecord, pin: RosterPin, question: TrustQuestion): Promise<RosterPin | null> {
    if (pin.tampered || !isKeyText(pin.aikPub)) return null
    const safety = safetyNumber(record.ownPin, pin)
    if (!(await this.#core.confirm({ ...question, contactId: pin.userId, safety }))) return null
    await this.#core.savePin(record, pin.userId, pin)
    return pin
  }
}
