/*
 * Leads this install through being approved, from a shown code or a scanned QR to the stored
 * account key. With a code, `joinBegin` opens the run, `joinOffer` adds an exchange for each
 * approving session, and `joinKey` finishes with one of them. With a scanned QR the approver is
 * known at once, so the run opens with its single exchange and goes straight to `joinKey`. The run
 * slot holds this state between calls, and the public steps work inside `core.serial`. The stored
 * record takes on the account key and any takeover keys only when `#adopt` saves.
 */
import type { Fingerprint, JoinBegun, LinkMaterial } from '../../../../bridge/secret-records.ts'
import { b64u, bytesEqual, fromB64 } from '../../../../shared/secret/bytes.ts'
import { KEY_BYTES, SECRET_LINK_SECRET_BYTES } from '../../../../shared/secret/limits.ts'
import type { SecretPlatform } from '../../../../shared/secret/platform.ts'
import {
  buildApprovalQr,
  encodeApprovalCode,
  formatApprovalCode,
  newApprovalSecret,
  parsePairQr,
} from '../../../../shared/secret/provisioning/codes.ts'
import { demand } from '../../../../shared/secret/provisioning/frame.ts'
import { deviceFingerprint } from '../../../../shared/secret/safety.ts'
import type { VaultCore } from '../core.ts'
import { keysOf, sdIdOf } from '../keys.ts'
import type { JoiningRun, RunExchange, RunSlot } from '../run.ts'
import { certified, fingerprintOf } from '../standing.ts'
import { adopted, clearedForKey, takeoverKeys } from './adoption.ts'
import { type Approver, newExchange, openKey, type Received, readOffer } from './exchange.ts'

/** Approving sessions that one run deals with at once. */
const MAX_OFFERS = 4
/**
 * Key of the only exchange in a scanned run. The QR names a device and no session, so `joinKey`
 * must find the exchange whichever session sends the frame.
 */
const ANY_SESSION = '*'

interface Scanned {
  hello: string
  toSdId: string
  fingerprint: Fingerprint
}

type Newcomer = [userId: string, label: string, platform: SecretPlatform]

/** Being approved as a new device of the account. */
export class Joining {
  readonly #core: VaultCore
  readonly #runs: RunSlot

  constructor(core: VaultCore, runs: RunSlot) {
    this.#core = core
    this.#runs = runs
  }

  joinBegin(userId: string, label: string, platform: SecretPlatform): Promise<JoinBegun> {
    return this.#core.serial(async () => {
      const { record, run } = await this.#prepare([userId, label, platform], newApprovalSecret(), false)
      this.#open(run)
      // On a takeover the code, QR and fingerprint must already show the new keys, since the
      // record still holds the old ones.
      const device = run.takeover ?? record
      const sdId = sdIdOf(device)
      const code = formatApprovalCode(encodeApprovalCode(run.secret))
      return { code, qr: buildApprovalQr(userId, sdId, run.secret), sdId, fingerprint: fingerprintOf(device) }
    })
  }

  /** For a host with a camera, which scanned the sign-in link's QR. */
  async joinFromLink(userId: string, link: LinkMaterial, label: string, platform: SecretPlatform): Promise<Scanned> {
    const secret = fromB64(link.s, SECRET_LINK_SECRET_BYTES, 'link secret')
    const approver = { aSdId: link.sdId, aPub: fromB64(link.aPub, KEY_BYTES, 'aPub'), v2: link.v === 2 }
    return this.#joinScanned([userId, label, platform], secret, approver)
  }

  /** Likewise. Null for anything but this account's pair QR. The hello goes out once the ticket is redeemed. */
  async joinFromPair(
    userId: string,
    raw: string,
    label: string,
    platform: SecretPlatform,
  ): Promise<(Scanned & { ticket: string }) | null> {
    const qr = parsePairQr(raw, userId)
    if (!qr) return null
    // Spreading `qr` also hands on the ticket, which makes `helloFor` build a pair hello.
    return {
      ticket: qr.ticket,
      ...(await this.#joinScanned([userId, label, platform], qr.secret, { ...qr, v2: true })),
    }
  }

  joinOffer(fromSession: string, data: string): Promise<{ hello: string; approverFingerprint: Fingerprint } | null> {
    return this.#core.serial(async () => {
      const open = this.#runs.find('newcomer')
      // The code has ended, but the exchanges that it began have their own minute.
      if (open && open.subs.size > 0 && this.#runs.isOver(open.started)) return null
      // `find` above looks without judging the time. `live` throws once the code has run out,
      // which is right only when no exchange was begun.
      const run = this.#runs.live('newcomer')
      // A scanned run has its approver already. A session that is known may offer again even when
      // all four places are taken, because it replaces its own entry.
      if (run.scanned || (!run.subs.has(fromSession) && run.subs.size >= MAX_OFFERS)) return null
      const offer = readOffer(run, data)
      const record = offer && (await this.#core.load(run.userId))
      // The run may have ended or been replaced while the record was loading, and an exchange
      // added to it then would be lost.
      if (!offer || !record || !this.#runs.holds(run)) return null

      const { exchange, hello } = newExchange(run, record, offer, this.#core.now())
      const approver = deviceFingerprint(b64u(offer.aEdPub))
      // The replaced exchange can't be finished any more, so its ephemeral secret is wiped before
      // the map lets go of it.
      run.subs.get(fromSession)?.run.eph.sk.fill(0)
      run.subs.set(fromSession, { ...exchange, approver })
      return { hello, approverFingerprint: approver }
    })
  }

  /** Ends the run, whatever comes of it, unless the session has no exchange. */
  joinKey(fromSession: string, data: string): Promise<{ confirm: string; aikPub: string } | null> {
    return this.#core.serial(async () => {
      const run = this.#runs.find('newcomer')
      demand(run, 'no run')
      const exchange = run.subs.get(run.scanned ? ANY_SESSION : fromSession)
      if (!exchange) return null
      this.#runs.ensureInTime(exchange.at)
      const received = openKey(exchange, data)
      try {
        // The order matters: the frame must open before the person is asked, and nothing is stored
        // before the answer.
        if (!received || !(await this.#agrees(run, exchange)) || !(await this.#adopt(run, exchange, received)))
          return null
        return { confirm: received.confirmData, aikPub: received.aikPub }
      } finally {
        // The record holds base64 copies by now, so the raw keys can be wiped. This also runs when
        // the save throws, and the run ends then too.
        received?.payload.aikSk.fill(0)
        received?.payload.hkSk?.fill(0)
        this.#runs.endIfOpen(run)
      }
    })
  }

  /** Whoever saw the code could have answered it, so the person compares the approver's numbers. */
  async #agrees({ takeover }: JoiningRun, { approver, at }: RunExchange): Promise<boolean> {
    // Only `joinOffer` sets `approver`. In a scanned run the approver's key came from the QR
    // itself, so there are no numbers to compare.
    if (!approver) return true
    const agreed = await this.#core.confirm({ kind: 'join', approver, ...(takeover && { takeover: true }) })
    // The question may stay open for long, so the exchange's minute is checked again after the
    // answer.
    return agreed !== false && !this.#runs.isOver(at)
  }

  async #adopt(run: JoiningRun, exchange: RunExchange, received: Received): Promise<boolean> {
    // Loaded anew, because the record may have changed since the hello, for instance by an
    // identity made meanwhile.
    const before = await this.#core.load(run.userId)
    const now = this.#core.now()
    const cleared = before && this.#runs.holds(run) && clearedForKey(before, run.takeover, now)
    // With other device keys than the hello's, the approver would list a device that doesn't exist.
    if (!cleared || !bytesEqual(keysOf(cleared).edPub, exchange.run.nEdPub)) return false
    const { record, seeded } = adopted(cleared, received, now)
    // The null entries remove the stored pins of the seeded contacts. They share one save with the
    // record, so a contact isn't left with both a seed and an old pin, or with neither.
    await this.#core.save(
      record,
      seeded.map((contactId) => [contactId, null]),
    )
    return true
  }

  #joinScanned(newcomer: Newcomer, secret: Uint8Array, approver: Approver): Promise<Scanned> {
    return this.#core.serial(async () => {
      const { record, run } = await this.#prepare(newcomer, secret, true)
      const { exchange, hello } = newExchange(run, record, approver, run.started)
      // The exchange goes in before the run opens, so a scanned run is never visible without it.
      run.subs.set(ANY_SESSION, exchange)
      this.#open(run)
      return { hello, toSdId: approver.aSdId, fingerprint: fingerprintOf(run.takeover ?? record) }
    })
  }

  async #prepare(newcomer: Newcomer, secret: Uint8Array, scanned: boolean) {
    const record = await this.#core.ensure(...newcomer)
    const { userId } = record
    // Runs before the certified check, so a red install that is the only one listed gets its own
    // error. The minted keys live only in the run until the key frame is adopted.
    const takeover = takeoverKeys(record)
    demand(!certified(record), 'already certified')
    const started = this.#core.now()
    const run: JoiningRun = { role: 'newcomer', userId, started, secret, subs: new Map(), scanned, takeover }
    return { record, run }
  }

  #open(run: JoiningRun): void {
    // Preparing the run had to wait for the record, and the login may have changed in that time.
    this.#core.ensureSameLogin()
    this.#runs.open(run)
  }
}
