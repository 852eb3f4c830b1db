import { useState } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { MAX_REPORT_LEN } from '../../../shared/limits.ts'
import { Button, StatusLine } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import styles from './ReportModal.module.css'

const THANKS = {
  sent: 'Thanks — your report has been sent to the server admin.',
  queued: 'Thanks — your report is waiting for the connection. It goes to the server admin once you’re back online.',
}

const reportEvidenceNote = (name: string): string =>
  `The admin will see your recent messages with ${isolate(name)}, including the pictures, videos and files in them.`

interface ReportModalProps {
  displayName: string
  /** Returns whether the report left at once; otherwise it waits in the outbox. */
  onSubmit(reason: string): boolean
  onClose(): void
}

export function ReportModal({ displayName, onSubmit, onClose }: ReportModalProps) {
  const [outcome, setOutcome] = useState<keyof typeof THANKS | null>(null)
  const title = `Report ${isolate(displayName)}`
  const submit = (reason: string) => setOutcome(onSubmit(reason) ? 'sent' : 'queued')

  return (
    <Modal className="w2" title={title} ariaLabel={title} onClose={onClose}>
      {outcome ? (
        <>
          <div className="body">
            <StatusLine className={styles.thanks}>{THANKS[outcome]}</StatusLine>
          </div>
          <footer>
            <Button variant="primary" autoFocus onClick={onClose}>
              Done
            </Button>
          </footer>
        </>
      ) : (
        <ReportForm displayName={displayName} onSubmit={submit} onCancel={onClose} />
      )}
    </Modal>
  )
}

interface ReportFormProps {
  displayName: string
  onSubmit(reason: string): void
  onCancel(): void
}

function ReportForm({ displayName, onSubmit, onCancel }: ReportFormProps) {
  const [reason, setReason] = useState('')
  return (
    <>
      <div className={`body ${styles.form}`}>
        <p>Tell the admin what's wrong (optional). Reports are reviewed manually.</p>
        <p className="plain-note">{reportEvidenceNote(displayName)}</p>
        <textarea
          className="input"
          aria-label="Report reason"
          placeholder="What happened?"
          rows={4}
          maxLength={MAX_REPORT_LEN}
          dir="auto"
          // biome-ignore lint/a11y/noAutofocus: the dialog was opened to write this
          autoFocus
          value={reason}
          onChange={(event) => setReason(event.target.value)}
        />
        <span className={`num ${styles.counter}`} aria-hidden>
          {reason.length}/{MAX_REPORT_LEN}
        </span>
      </div>
      <footer>
        <Button variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="danger" onClick={() => onSubmit(reason.trim())}>
          Submit report
        </Button>
      </footer>
    </>
  )
}
