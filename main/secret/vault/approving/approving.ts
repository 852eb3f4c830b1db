/*
 * Takes a new device from an invitation to a place in the signed roster. `approveBegin` opens a
 * run in the shared slot, `approveHello` attaches a proven hello to it, `approveConsent` asks the
 * person and returns the key frame, and `approveFinish` checks the newcomer's confirmation and
 * signs. The run can end during an await, so it is checked again afterwards. What was approved
 * last outlives the run, so that `approveRetry` can sign once more if another device took the
 * epoch.
 */
import type { ApproveBegun, HelloResult, SuccessorFrame } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { demand } from '../../../../shared/secret/provisioning/frame.ts'
import { approverCheckConfirm } from '../../../../shared/secret/provisioning/key-frame.ts'
import { rosterDeviceOf } from '../../../../shared/secret/roster/signed.ts'
import { type RosterDevice, VIA } from '../../../../shared/secret/roster/types.ts'
import { deviceFingerprint } from '../../../../shared/secret/safety.ts'
import type { VaultCore } from '../core.ts'
import { acked } from '../own/added.ts'
import { heldOnHead } from '../publishing/signed-next.ts'
import { publishDevices } from '../publishing/successor.ts'
import type { HolderRecord, MaybeRecord } from '../record.ts'
import type { ApprovingRun, ProvenHello, RunSlot } from '../run.ts'
import { type CertifiedRecord, certified, disowned, fingerprintOf } from '../standing.ts'
import { judgeHello, type Rejection, refusalOf } from './hello.ts'
import { contactsToCarry, keyFrameFor } from './key-frame.ts'
import { invitationOf, newApprovingRun, type OfferHow, type PairBegun, type PairHow } from './start.ts'

/** The device that was approved last, and the head at that time. */
interface LastAdd {
  userId: string
  aikPub: string
  /**
   * The epoch before the newcomer was added. A retry makes sense just when the head has gone
   * beyond it.
   */
  epoch: number
  device: RosterDevice
  at: number
}

/**
 * The fingerprint is computed from the key in the hello, the same key that the roster entry will
 * list.
 */
const describe = ({ label, platform, nEdPub }: ProvenHello) => ({
  label,
  platform,
  fingerprint: deviceFingerprint(b64u(nEdPub)),
})

/** After an upgrade during the run, the newcomer would get the AIK, and no roster could list it. */
const canStillAdd = (record: MaybeRecord, { v2 }: ApprovingRun): record is CertifiedRecord =>
  certified(record) && !disowned(record) && Boolean(record.ownPin.v2) === v2

/** Lets a new device of the account in: checks its hello, hands it the keys, and signs the roster that lists it. */
export class Approving {
  readonly #core: VaultCore
  readonly #runs: RunSlot
  /**
   * Kept in memory alone: set by `approveFinish` and used up by `approveRetry`.
   */
  #lastAdd: LastAdd | null = null

  constructor(core: VaultCore, runs: RunSlot) {
    this.#core = core
    this.#runs = runs
  }

  approveBegin(userId: string, how: OfferHow): Promise<ApproveBegun>
  approveBegin(userId: string, how: PairHow): Promise<PairBegun>
  approveBegin(userId: string, how: OfferHow | PairHow): Promise<ApproveBegun | PairBegun> {
    return this.#core.withRecord(userId, (record) => {
      // These checks come before `open`, so a refused start doesn't touch the slot.
      this.#core.ensureSameLogin()
      demand(certified(record), 'not a certified device')
      demand(!disowned(record), 'keys disowned here')
      demand(!heldOnHead(record), 'a change is pending')
      const run = newApprovingRun(record, how, this.#core.now())
      this.#runs.open(run)
      return invitationOf(run, record)
    })
  }

  /** The server names the session that redeemed the link or the ticket. */
  approveExpectSession(sessionId: string): Promise<'ok' | 'compromised' | 'none'> {
    return this.#core.serial(() => {
      const run = this.#runs.find('approver')
      if (run?.run.flow !== 'link') return 'none'
      // The name may arrive before or after the hello. If before, `judgeHello` applies it; if
      // after, the comparison below does.
      run.expectFrom = sessionId
      if (!run.hello || run.hello.from === sessionId) return 'ok'
      this.#runs.end()
      return 'compromised'
    })
  }

  approveHello(fromSession: string, data: string): Promise<HelloResult> {
    return this.#core.serial(async () => {
      const run = this.#runs.live('approver')
      const hello = judgeHello(run, fromSession, data)
      if ('kind' in hello) return this.#reject(run, hello)
      const record = await this.#core.load(run.userId)
      // The run may have ended while the record was loading.
      if (!this.#runs.holds(run) || !certified(record)) return this.#reject(run, { kind: 'closed' })
      // Refuses before the person is asked. `#add` repeats this check, since the roster can change
      // in between.
      const reason = refusalOf(record, { sdId: hello.nSdId, xPub: b64u(hello.nXPub) })
      if (reason) return this.#reject(run, { kind: 'refused', reason })
      run.hello = { ...hello, from: fromSession }
      return { kind: 'ok', ...describe(hello), sdId: hello.nSdId }
    })
  }

  /** The question waits outside the vault's order, so that a second device's hello can still end the run. */
  async approveConsent(): Promise<{ toSession: string; key: string } | null> {
    const { run, hello, own } = await this.#core.serial(() => this.#openQuestion())
    // `asking` is cleared even when the question fails, or the run could never be asked about
    // again.
    const agreed = await this.#core.confirm({ kind: 'approve', ...describe(hello), own, via: run.via }).finally(() => {
      run.asking = false
    })
    if (!agreed || !this.#runs.holds(run)) return this.#giveUp(run)

    return this.#core.withRecord(run.userId, async (record) => {
      const contacts = record ? await contactsToCarry(this.#core, record) : []
      // Loading the contacts takes time, so the run, its hello and its age are checked once more
      // right before the key is made.
      if (!this.#runs.holds(run) || run.hello !== hello || this.#runs.isOver(run.started)) return this.#giveUp(run)
      // With no session named yet, the run stays open and consent can be asked for again. A
      // different name ends it.
      if (run.run.flow === 'link' && hello.from !== run.expectFrom) return run.expectFrom ? this.#giveUp(run) : null
      const sent = canStillAdd(record, run) && keyFrameFor(run, hello, record, contacts)
      if (!sent) return this.#giveUp(run)
      // From here on further hellos are "bad", and `approveFinish` has the key to check the
      // confirmation.
      run.consented = { confKey: sent.confKey }
      return { toSession: hello.from, key: sent.data }
    })
  }

  approveFinish(fromSession: string, data: string): Promise<SuccessorFrame | null> {
    return this.#core.serial(async () => {
      const run = this.#runs.live('approver')
      const { userId, hello, consented } = run
      if (!consented || hello?.from !== fromSession) return null
      const isConfirmed = approverCheckConfirm(consented.confKey, hello.transcript, data)
      // Ended before the result is looked at, so a run gets one confirmation, right or wrong.
      this.#runs.end()
      const record = isConfirmed ? await this.#core.load(userId) : null
      if (!canStillAdd(record, run)) return null

      const { aikPub, epoch } = record.ownPin
      const at = this.#core.now()
      const entry = rosterDeviceOf(
        { xPub: hello.nXPub, edPub: hello.nEdPub },
        hello.label,
        hello.platform,
        at,
        epoch + 1,
      )
      const device = run.v2 ? { ...entry, via: VIA[run.via] } : entry
      // Noted before anything is saved or signed, so that a retry remains possible if either
      // fails.
      this.#lastAdd = { userId, aikPub, epoch, device, at }
      const answered = { ...record, alertAck: acked(record, device.sdId).alertAck }
      // Saved apart, since the roster may have to wait. Without the mark the person is only asked once more.
      await this.#core.save(answered).catch(() => {})
      return this.#add(answered, device)
    })
  }

  /** Once, after another device's change took the epoch: the newcomer holds the AIK already and must be listed. */
  approveRetry(userId: string): Promise<SuccessorFrame | 'listed' | null> {
    return this.#core.withRecord(userId, async (record) => {
      if (this.#lastAdd?.userId !== userId || !certified(record)) return null
      const { aikPub, epoch, device, at } = this.#lastAdd
      const { ownPin: head } = record
      // Forgotten before the checks below, so whichever way they go there is no second retry.
      this.forgetLastAdd()
      if (head.aikPub !== aikPub) return null
      if (head.devices.some(({ sdId }) => sdId === device.sdId)) return 'listed'
      const wasUpgraded = head.v2 && device.via === undefined
      // If the device was approved on epoch 4, a head still at 4 gives null, as the first roster
      // may yet land. A head at 5 without the device leads to a new roster for 6.
      return head.epoch <= epoch || this.#runs.isOver(at) || wasUpgraded ? null : this.#add(record, device)
    })
  }

  forgetLastAdd(): void {
    this.#lastAdd = null
  }

  /**
   * Sets `addedEpoch` anew, because on a retry the stored entry still names the epoch that was
   * lost.
   */
  async #add(record: HolderRecord, device: RosterDevice): Promise<SuccessorFrame | null> {
    if (refusalOf(record, device)) return null
    const { devices, epoch } = record.ownPin
    return publishDevices(this.#core, record, {
      devices: [...devices, { ...device, addedEpoch: epoch + 1 }],
      rotate: false,
    })
  }

  async #openQuestion() {
    const run = this.#runs.live('approver')
    const { hello } = run
    demand(hello && !run.consented && !run.asking, 'no hello')
    // Set before the await, so that a second consent or a replacing hello is turned away while the
    // record loads.
    run.asking = true
    // A failed load costs just the own fingerprint in the question. The record is read again after
    // the yes.
    const record = await this.#core.load(run.userId).catch(() => null)
    return { run, hello, own: record ? fingerprintOf(record) : [] }
  }

  #reject(run: ApprovingRun, rejection: Rejection): Rejection {
    // A bad hello leaves the run open for the real newcomer.
    if (rejection.kind !== 'bad') this.#runs.endIfOpen(run)
    return rejection
  }

  #giveUp(run: ApprovingRun): null {
    this.#runs.endIfOpen(run)
    return null
  }
}
