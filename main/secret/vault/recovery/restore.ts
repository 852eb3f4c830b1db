import type {
  RestoreBlobResult,
  RestoreFrame,
  RestorePageResult,
  RestoreVerdict,
  RingReply,
  RingStep,
} from '../../../../bridge/secret-records.ts'
import { heldHks } from '../../../../shared/secret/history/ring.ts'
import { doneLoopSteps, type RingPass } from '../../../../shared/secret/history/ring-pass.ts'
import type { HistoryKeyRing } from '../../../../shared/secret/history/types.ts'
import { hkFromSecret } from '../../../../shared/secret/keys.ts'
import type { RosterPage } from '../../../../shared/secret/pins/types.ts'
import type { SecretPlatform } from '../../../../shared/secret/platform.ts'
import { openRecoveryBlob, type RecoveryBlob } from '../../../../shared/secret/recovery/blob.ts'
import {
  type ParsedRecoveryCode,
  parseRecoveryCode,
  parseRecoveryQr,
  type RecoveryCodeFault,
} from '../../../../shared/secret/recovery/code.ts'
import {
  deriveRecoveryKeys,
  type RecoveryKeys,
  signRestoreAuth,
  zeroRecovery,
} from '../../../../shared/secret/recovery/keys.ts'
import { named } from '../../questions/requests.ts'
import type { VaultCore } from '../core.ts'
import { mergeRing } from '../history/merge-ring.ts'
import { claimSigOf, sdIdOf } from '../keys.ts'
import type { SecretAccountRecord } from '../record.ts'
import {
  afterRefusal,
  type BuiltRestore,
  buildRestore,
  builtOn,
  type Restoring,
  resumeRestore,
} from './restore-frame.ts'
import { blobAikOf, startingRing, type Walked, type Walking, walkPage } from './restore-walk.ts'

const RESTORE_RUN_MS = 15 * 60_000

/** After a walk that ended well: the keys collected so far, and at last the frame. */
interface Ready {
  at: 'ready'
  walked: Walked
  ring: HistoryKeyRing
  pass?: RingPass
  frame?: RestoreFrame
}

interface RestoreRun {
  keys: RecoveryKeys
  started: number
  blob?: RecoveryBlob
  /** The server's time of the blob. */
  updatedAt?: number
  stage: Walking | Ready | { at: 'refused' }
  /** What the attempt before a "stale" refusal had collected. */
  keptRing?: HistoryKeyRing
}

/** `qr` is for a host with a camera. */
type RecoveryInput = { code: string } | { qr: string }

function parseInput(input: RecoveryInput, userId: string): ParsedRecoveryCode {
  if ('code' in input) return parseRecoveryCode(input.code)
  const rk = parseRecoveryQr(input.qr, userId)
  return rk ? { ok: true, rk } : { ok: false, reason: 'chars' }
}

/** No key will come once another chain has taken the place of the awaited one. */
const awaitsKey = ({ awaitingKey, ownPin }: SecretAccountRecord) =>
  awaitingKey !== undefined && awaitingKey.aikPub === ownPin?.aikPub

function zeroBlob({ blob }: RestoreRun): void {
  blob?.aikSk.fill(0)
  blob?.hkSk.fill(0)
}

const verdictOf = ({ pin: { devices }, stale }: Walked, blobUpdatedAt: number | undefined): RestoreVerdict => ({
  kind: 'ok',
  stale,
  empty: devices.length === 0,
  others: devices.map(({ sdId, label, platform }) => ({ sdId, label, platform })),
  ...(blobUpdatedAt !== undefined && { blobUpdatedAt }),
})

function newPass(record: SecretAccountRecord, blob: RecoveryBlob, { walked, ring }: Ready): RingPass {
  const { pin, stale, listing } = walked
  // The server keeps the last key's bundles as the head's when the roster after it is empty.
  const head = stale && pin.devices.length > 0 ? null : hkFromSecret(blob.hkSk)
  return doneLoopSteps(ring, { userId: record.userId, mySdId: sdIdOf(record), head, listing, canPut: false })
}

/** Brings the account back with its recovery key. The page drives it: blob, chain pages, ring steps, frame. */
export class Restore {
  readonly #core: VaultCore
  readonly #runs = new Map<string, RestoreRun>()

  constructor(core: VaultCore) {
    this.#core = core
  }

  restoreBegin(
    userId: string,
    input: RecoveryInput,
    label: string,
    platform: SecretPlatform,
  ): Promise<{ ok: true } | { ok: false; reason: 'state' | RecoveryCodeFault }> {
    return this.#core.serial(async () => {
      const record = await this.#core.ensure(userId, label, platform)
      this.#core.ensureSameLogin()
      if (record.aikSk || awaitsKey(record)) return { ok: false, reason: 'state' }
      const parsed = parseInput(input, userId)
      if (!parsed.ok) return parsed
      const keys = deriveRecoveryKeys(parsed.rk, userId)
      parsed.rk.fill(0)
      this.restoreEnd(userId)
      this.#runs.set(userId, { keys, started: this.#core.now(), stage: { at: 'start' } })
      return { ok: true }
    })
  }

  /** A blob that opens starts the walk anew; any other leaves the run as it was. */
  restoreBlob(userId: string, blob: string | null, updatedAt?: number): Promise<RestoreBlobResult> {
    return this.#core.serial(() => {
      const run = this.#live(userId)
      if (!run) return { ok: false, reason: 'state' }
      if (blob === null) return { ok: false, reason: 'none' }
      const opened = openRecoveryBlob(blob, userId, run.keys)
      if (!opened.ok) return opened
      zeroBlob(run)
      run.blob = opened.contents
      run.updatedAt = updatedAt
      run.stage = { at: 'start' }
      return { ok: true, ask: { aikPub: blobAikOf(opened.contents), sinceEpoch: 0 } }
    })
  }

  restorePage(userId: string, page: RosterPage): Promise<RestorePageResult> {
    return this.#core.serial(() => {
      const run = this.#live(userId)
      if (!run?.blob || run.stage.at === 'ready' || run.stage.at === 'refused' || page.userId !== userId) {
        return { verdict: null }
      }
      const step = walkPage(run.stage, page, run.blob, run.keys, this.#core.now())
      if ('ask' in step) {
        run.stage = step.walking
        return { ask: step.ask }
      }
      if ('refusal' in step) {
        run.stage = { at: 'refused' }
        return { verdict: { kind: step.refusal } }
      }
      run.stage = { at: 'ready', walked: step.walked, ring: startingRing(run.blob, step.walked, run.keptRing) }
      return { verdict: verdictOf(step.walked, run.updatedAt) }
    })
  }

  /** What the pass accepts stays in memory until the frame is built. */
  restoreRingStep(userId: string, step: RingStep): Promise<RingReply<{ held: number }>> {
    return this.#core.withRecord(userId, (record) => {
      const { blob, stage } = this.#runs.get(userId) ?? {}
      if (!record || !blob || stage?.at !== 'ready') return { done: null }
      const pass = 'begin' in step && step.begin ? newPass(record, blob, stage) : stage.pass
      // Taken out first, so that a pass that throws is over.
      stage.pass = undefined
      const next = pass?.next('answer' in step ? step.answer : undefined)
      if (!next) return { done: null }
      if (!next.done) {
        stage.pass = pass
        return { ask: next.value }
      }
      stage.ring = mergeRing(stage.ring, next.value.ring)
      return { done: { held: heldHks(stage.ring).size } }
    })
  }

  /** `oldClaims` are the devices that were last seen before the blob was made, which the question points out. */
  restorePublish(
    userId: string,
    sessionId: string,
    nonce: string,
    { oldClaims = [] }: { oldClaims?: readonly string[] } = {},
  ): Promise<RestoreFrame | null> {
    return this.#core.withRecord(userId, async (record) => {
      const run = this.#live(userId)
      if (!run?.blob || run.stage.at !== 'ready' || !record || record.aikSk) return null
      const { blob, stage, keys } = run
      const isOpen = () => this.#runs.get(userId) === run
      if (!stage.frame) {
        const built = await this.#build({ ...stage, record, blob, now: this.#core.now() }, oldClaims, isOpen)
        if (!built) return null
        await this.#core.save(built.record)
        stage.frame = built.frame
      }
      if (!isOpen()) return null
      const recAuthSig = signRestoreAuth(keys.recAuthSk, userId, sessionId, nonce, stage.frame.rosterHash)
      return { ...stage.frame, claimSig: claimSigOf(record, sessionId, nonce), recAuthSig }
    })
  }

  /** After "stale" the run stays, for another attempt on the new head. */
  restoreRefused(userId: string, reason: string): Promise<void> {
    return this.#core.withRecord(userId, async (record) => {
      if (record?.pendingKind === 'restore' && !record.aikSk)
        await this.#core.save(afterRefusal(record, this.#core.now()))
      const run = this.#runs.get(userId)
      if (!run || reason !== 'stale') return this.restoreEnd(userId)
      if (run.stage.at === 'ready') run.keptRing = run.stage.ring
      run.stage = { at: 'start' }
    })
  }

  /** At once, also while a question is open. What was stored for a frame that may still land stays. */
  restoreEnd(userId: string): void {
    const run = this.#runs.get(userId)
    if (!run) return
    zeroRecovery(run.keys)
    zeroBlob(run)
    this.#runs.delete(userId)
  }

  endAll(): void {
    for (const userId of this.#runs.keys()) this.restoreEnd(userId)
  }

  #live(userId: string): RestoreRun | undefined {
    const run = this.#runs.get(userId)
    if (run && this.#core.now() - run.started > RESTORE_RUN_MS) this.restoreEnd(userId)
    return this.#runs.get(userId)
  }

  async #build(
    restoring: Restoring,
    oldClaims: readonly string[],
    isOpen: () => boolean,
  ): Promise<BuiltRestore | null> {
    const earlier = builtOn(restoring)
    if (earlier) return resumeRestore(restoring, earlier)
    const { record, walked } = restoring
    const { devices } = walked.pin
    const answer = await this.#core.confirm({
      kind: 'restore',
      label: record.label,
      platform: record.platform,
      others: devices.map(named),
      stale: walked.stale,
      oldClaims: devices.filter(({ sdId }) => oldClaims.includes(sdId)).map(({ label }) => label),
    })
    // A run that ended meanwhile has zeroed the blob's keys.
    if (!answer || !isOpen()) return null
    return buildRestore({ ...restoring, now: this.#core.now() }, answer === true || answer.removeOthers)
  }
}
