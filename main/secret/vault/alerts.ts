/*
 * Answers what an account record still has open for the person: its stored alerts, a doubt about
 * changed keys, and a reminder about recovery. Questions read the record through the core's
 * `withRecord`, while each change hands `update` a function that returns the next record. Nothing
 * is cached here, so an answer reflects the record as the core supplies it.
 */
import type { RecoveryNudge, VaultAlert } from '../../../bridge/secret-records.ts'
import { SECRET_NUDGE_AFTER_MS } from '../../../shared/secret/limits.ts'
import type { HeadAlert } from '../../../shared/secret/message/head-audit.ts'
import { addAlert, dropAlerts } from './alert-list.ts'
import type { VaultCore } from './core.ts'
import { answerKeysChanged } from './keys-changed.ts'
import type { MaybeRecord, SecretAccountRecord } from './record.ts'
import { certified, disowned, loneWithoutKey } from './standing.ts'

const isDroppedRecovery = ({ kind }: VaultAlert) => kind === 'recovery-dropped'

/**
 * A dropped recovery outranks the plain reminder. A record without `certifiedAt` counts as
 * certified just now, so its age is 0.
 */
function nudgeOf(record: MaybeRecord, now: number): RecoveryNudge | null {
  if (!certified(record)) return null
  if (record.b2Alerts?.some(isDroppedRecovery)) return { kind: 'dropped' }
  const isDue = now - (record.certifiedAt ?? now) >= SECRET_NUDGE_AFTER_MS
  return isDue && !record.nudgeDismissed && loneWithoutKey(record.ownPin) ? { kind: 'single' } : null
}

/** What the person still has to see or answer. It is stored, and so survives a restart. */
export class Alerts {
  readonly #core: VaultCore

  constructor(core: VaultCore) {
    this.#core = core
  }

  b2Alerts(userId: string): Promise<VaultAlert[]> {
    return this.#core.withRecord(userId, (record) => [...(record?.b2Alerts ?? [])])
  }

  /**
   * The peer's id serves as the alert's key, so a repeat of the same kind for the same peer adds
   * nothing.
   */
  noteHeadAlert(userId: string, alert: HeadAlert, peerId: string): Promise<void> {
    return this.#core.update(userId, (record) =>
      certified(record) ? addAlert(record, alert, peerId, this.#core.now()) : record,
    )
  }

  /** "keys-changed" goes only by an answer. */
  ackB2Alert(userId: string, kind: string, key: string): Promise<void> {
    return this.#core.update(userId, (record) =>
      dropAlerts(record, (alert) => alert.kind !== 'keys-changed' && alert.kind === kind && alert.key === key),
    )
  }

  /** Whether a yes about this AIK, or about any, would answer something. */
  awaitsKeysAnswer(userId: string, aikPub?: string): Promise<boolean> {
    // Without an AIK the key is compared with itself, so any "keys-changed" alert matches.
    const isAsked = ({ kind, key }: VaultAlert) => kind === 'keys-changed' && key === (aikPub ?? key)
    return this.#core.withRecord(userId, (record) => {
      if (record?.b2Alerts?.some(isAsked)) return true
      // A disowned head also awaits an answer after its alert is gone, but just when the caller
      // names its AIK.
      return certified(record) && disowned(record) && record.ownPin.aikPub === aikPub
    })
  }

  /** The caller has had a yes confirmed by the person. */
  answerKeysChanged(userId: string, yes: boolean, aikPub?: string): Promise<void> {
    return this.#core.update(userId, (record) => answerKeysChanged(record, yes, aikPub))
  }

  nudge(userId: string): Promise<RecoveryNudge | null> {
    return this.#core.withRecord(userId, (record) => nudgeOf(record, this.#core.now()))
  }

  /**
   * "single" sets a lasting flag, whereas "dropped" removes the alerts themselves, so a later drop
   * is shown again.
   */
  dismissNudge(userId: string, kind: RecoveryNudge['kind']): Promise<void> {
    return this.#core.update(
      userId,
      (record): SecretAccountRecord =>
        kind === 'single' ? { ...record, nudgeDismissed: true } : dropAlerts(record, isDroppedRecovery),
    )
  }
}
