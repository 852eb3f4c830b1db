/*
 * Shows one provisioning run as a note with its words, the numbers to compare and, where the run
 * allows it, a cancel button. A newcomer sees its code only while the run is live, but any
 * fingerprints that the run holds stay visible afterwards. The other role sees its own numbers
 * only during a live run.
 */
import { canCancelRun, type SecretRun, secretRunText } from '../../../domains/secret/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Act } from '../Act.tsx'
import { Digits } from '../Digits.tsx'
import { PANE } from '../words.ts'
import styles from './RunPanel.module.css'

const WORDS = PANE.run

interface RunPanelProps {
  run: SecretRun
  onCancel(): void
  /** False inside a screen that announces the run itself. */
  live?: boolean
}

export function RunPanel({ run, onCancel, live = true }: RunPanelProps) {
  const text = secretRunText(run)
  const newcomer = run.role === 'newcomer'
  // The status role is left out when the surrounding screen announces the run, or a screen reader
  // would speak it twice.
  return (
    <div className={classNames('note', text.tone, styles.panel)} role={live ? 'status' : undefined}>
      <div className={styles.words}>
        <b>{text.title}</b>
        {text.detail && <p>{text.detail}</p>}
        {newcomer && text.live && run.code && <code className={styles.code}>{run.code}</code>}
        {newcomer && <Numbers label={WORDS.ownNumbers} groups={run.fingerprint} />}
        {newcomer && <Numbers label={WORDS.approverNumbers} groups={run.approverFingerprint} />}
        {!newcomer && text.live && (
          <Numbers label={WORDS.approverOwn} tooltip={WORDS.ownNumbers} groups={run.ownFingerprint} />
        )}
      </div>
      {canCancelRun(run) && <Act label={WORDS.cancel} small onAct={onCancel} />}
    </div>
  )
}

function Numbers({ label, tooltip = label, groups }: { label: string; tooltip?: string; groups?: string[] }) {
  // A run may not have these numbers yet, so callers pass what they have without checking.
  if (!groups) return null
  return (
    <p className={styles.numbers}>
      {label} <Digits groups={groups} label={tooltip} />
    </p>
  )
}
