// One of the member's own requests. Whatever takes it back is confirmed in the row itself.
import type { LucideIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { InFlight } from '../../../domains/communities/index.ts'
import { type LeaveAct, leaveActLabel, type RequestStatus } from '../../../domains/time/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { SeparatedText } from '../../../ground/ui/identity/index.ts'
import { focusUnlessWriting } from '../../../ground/ui/overlay/index.ts'
import { ErrorLine, RequestChip, Sentence } from '../common/index.ts'
import { Quote } from './notes.tsx'
import styles from './requests.module.css'

const OPENER_LABEL = { withdraw: 'Withdraw', cancel: 'Cancel leave', undo: 'Undo' }

/**
 * Tones without an entry add no class to the row.
 */
const TONE_CLASS: Partial<Record<RequestStatus['tone'], string>> = {
  overdue: styles.overdue,
  muted: styles.dim,
  unknown: styles.dim,
}

export interface RowAct {
  act: LeaveAct
  question: string
  /** Why it can't be done. */
  reason?: string
  /**
   * Follows this act from start() until it settles, and holds the error if it failed.
   */
  tracker: InFlight
  send(): void
}

interface RequestRowProps {
  icon: LucideIcon
  kind: 'leave' | 'hours'
  request: { state: string; note?: string }
  title: string
  when: string
  status: RequestStatus
  /** Says why nothing can be done any more. */
  remark?: string
  acts: readonly RowAct[]
  /** Those of all acts, also of the ones that aren't offered now. */
  trackers: readonly InFlight[]
}

/**
 * The second step before an act is sent. It replaces the row of opener buttons, so the one that
 * was pressed no longer exists while this is drawn.
 */
function Confirmation({ of, busy, onKeep, onAct }: { of: RowAct; busy: boolean; onKeep(): void; onAct(): void }) {
  const keep = useRef<HTMLButtonElement>(null)
  // Focus starts on the button that changes nothing, so a repeated Enter doesn't confirm the act.
  useEffect(() => keep.current?.focus(), [])
  return (
    <fieldset className={styles.confirm} aria-label="Confirm">
      <p>{of.question}</p>
      <Button ref={keep} type="button" variant="ghost" className="small" onClick={onKeep}>
        Keep it
      </Button>
      <Button type="button" variant="danger" className="small" unavailable={busy} onClick={onAct}>
        {leaveActLabel(of.act, busy)}
      </Button>
    </fieldset>
  )
}

export function RequestRow({
  icon: Icon,
  kind,
  request,
  title,
  when,
  status,
  remark,
  acts,
  trackers,
}: RequestRowProps) {
  const row = useRef<HTMLDivElement>(null)
  // The act whose question is open, by name rather than as an object, so a new acts array on the
  // next render doesn't lose it.
  const [asking, setAsking] = useState<LeaveAct | null>(null)
  // The act the member last backed out of; its opener gets the focus back.
  const [kept, setKept] = useState<LeaveAct | null>(null)
  // Looked up among the acts offered now: if the act is no longer offered, the confirmation closes
  // even though asking still names it.
  const open = acts.find(({ act }) => act === asking)
  // One act under way holds up the others too, so a request can't be withdrawn and cancelled at
  // once.
  const busy = trackers.some((tracker) => tracker.busy)

  // Clears what belonged to the previous state: waits, errors, the open question and the
  // remembered opener. It goes through trackers rather than acts, because the act that was just
  // carried out is usually no longer offered in the new state.
  const startOver = useStable((_state: string) => {
    for (const tracker of trackers) {
      tracker.settle()
      tracker.clearError()
    }
    // Focus moves only if a question was open, since its buttons are about to go. A change that
    // reaches an idle row leaves the focus alone.
    if (asking) focusUnlessWriting(row.current)
    setAsking(null)
    setKept(null)
  })
  // Runs on mount as well, where nothing is being asked and so no focus moves. The state is passed
  // just to tie the effect to it; startOver doesn't read it.
  useEffect(() => startOver(request.state), [request.state, startOver])

  // kept has to be set along with closing the question: the openers are mounted anew in that
  // render, and autoFocus works only on mounting.
  function keep() {
    setKept(asking)
    setAsking(null)
  }
  function act({ tracker, send }: RowAct) {
    // The row shows the first error it finds among the trackers, so an old one from another act
    // would otherwise stand beside the new attempt.
    for (const other of trackers) other.clearError()
    // The question stays open after sending, so its button can show the progress; the new request
    // state closes it, or an error appears above it and the member can try again.
    tracker.start()
    send()
  }

  // An act with a reason keeps its button, unavailable and with the reason as its title. The
  // remark gives way while a question is open.
  return (
    <div ref={row} tabIndex={-1} className={classNames(styles.row, TONE_CLASS[status.tone])}>
      <Icon className="icon s" aria-hidden />
      <div className={styles.title}>
        <span>
          <SeparatedText>{title}</SeparatedText>
        </span>
        <RequestChip state={request.state} kind={kind} />
      </div>
      {when && (
        <p className={styles.when}>
          <SeparatedText>{when}</SeparatedText>
        </p>
      )}
      <p className={styles.status}>
        <Sentence parts={status.parts} />
      </p>
      <Quote>{request.note}</Quote>
      {remark && !open && <p className="field-note">{remark}</p>}
      <ErrorLine>{trackers.find(({ error }) => error)?.error}</ErrorLine>
      {open && <Confirmation of={open} busy={busy} onKeep={keep} onAct={() => act(open)} />}
      {!open && acts.length > 0 && (
        <div className={styles.acts}>
          {acts.map(({ act, reason }) => (
            <Button
              key={act}
              type="button"
              variant="ghost"
              className="small"
              autoFocus={act === kept}
              title={reason}
              loading={busy}
              unavailable={busy || reason !== undefined}
              onClick={() => setAsking(act)}
            >
              {OPENER_LABEL[act]}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
