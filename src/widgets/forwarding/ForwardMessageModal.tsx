import Forward from 'lucide-react/icons/forward'
import Paperclip from 'lucide-react/icons/paperclip'
import Search from 'lucide-react/icons/search'
import { useState } from 'react'
import { forwardImagesNote } from '../../domains/media/index.ts'
import { Button, classNames, Field, StatusLine } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import { DestinationList } from './DestinationList.tsx'
import styles from './ForwardMessageModal.module.css'
import type { ForwardDestination, ForwardProblem, ForwardState, ForwardTarget } from './types.ts'

const TITLE = 'Forward message'
const SEARCH_LABEL = 'Search conversations'

interface Preview {
  target: ForwardTarget
  carriesMedia: boolean
}

interface WaysOut {
  onRetry(): void
  onSendWithout(): void
}

interface ForwardMessageModalProps extends Preview, WaysOut {
  destinations: readonly ForwardDestination[]
  sending?: ForwardState
  onConfirm(destination: ForwardDestination): void
  onCancel(): void
}

export function ForwardMessageModal(props: ForwardMessageModalProps) {
  const { target, carriesMedia, destinations, sending = { kind: 'idle' }, onConfirm, onCancel } = props
  const [query, setQuery] = useState('')
  const busyName = sending.kind === 'busy' && destinations.find(({ ref }) => ref === sending.destRef)?.name

  return (
    <Modal className={classNames('w2', styles.dialog)} title={TITLE} ariaLabel={TITLE} onClose={onCancel}>
      <div className={styles.top}>
        <WhatGoes target={target} carriesMedia={carriesMedia} />
        {sending.kind === 'problem' && (
          <Problem {...sending} onRetry={props.onRetry} onSendWithout={props.onSendWithout} />
        )}
        <Field
          label={SEARCH_LABEL}
          labelHidden
          icon={Search}
          placeholder={SEARCH_LABEL}
          autoComplete="off"
          spellCheck={false}
          autoFocus
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </div>
      <StatusLine unseen>{busyName && `Forwarding the attachments to ${busyName}…`}</StatusLine>
      <DestinationList destinations={destinations} query={query} sending={sending} onConfirm={onConfirm} />
    </Modal>
  )
}

function WhatGoes({ target: { plainCopy, authorName, body, attachments, priorDropped }, carriesMedia }: Preview) {
  const carried = carriesMedia ? attachments.length : 0
  const note = forwardImagesNote({ attachments: attachments.length, priorDropped, carries: carriesMedia })
  return (
    <>
      <div className={styles.preview}>
        {!plainCopy && (
          <p className={styles.aside}>
            <Forward className="icon s" aria-hidden />
            <span className="cut-line">
              <span>Forwarded from </span>
              <b className="cut">{authorName}</b>
            </span>
          </p>
        )}
        {body.trim() && (
          <p className={styles.words} dir="auto">
            {body.trim()}
          </p>
        )}
        {carried > 0 && (
          <p className={styles.aside}>
            <Paperclip className="icon s" aria-hidden />
            {carried === 1 ? '1 attachment' : `${carried} attachments`}
          </p>
        )}
      </div>
      {note && <p className="note warn">{note}</p>}
    </>
  )
}

const Problem = ({ text, retryable, without, onRetry, onSendWithout }: ForwardProblem & WaysOut) => (
  <div className={classNames('note error', styles.problem)}>
    <p role="alert">{text}</p>
    {retryable && (
      <Button variant="primary" className="small" onClick={() => onRetry()}>
        Try again
      </Button>
    )}
    {without && (
      <Button variant={retryable ? 'ghost' : 'primary'} className="small" onClick={() => onSendWithout()}>
        {without.count === 1 ? 'Forward without it' : 'Forward without them'}
      </Button>
    )}
  </div>
)
