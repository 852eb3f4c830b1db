/*
 * Draws one request to change working hours, with its state, the days it changes, the notes on
 * both sides and the buttons that still apply. The callbacks decide whose view it is: onCancel
 * brings the withdraw button, onDecide the approval actions, and both go once the request is no
 * longer pending. A decision is tracked under the request's id, from the press until the state
 * changes.
 */
import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { HoursChangeRequestRecord } from '../../../../shared/frames/index.ts'
import { HOURS_NO_CHANGES, hoursChangeText, hoursDecideSummary } from '../../../../shared/time/hours/changes.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { DecideActions, ErrorLine, Name, RequestChip } from '../common/index.ts'
import styles from './hours.module.css'
import { Quote } from './notes.tsx'

interface HoursRequestRowProps {
  request: HoursChangeRequestRecord
  labelFor(dayKey: string): string
  nameOf(userId: string): string
  /** Names who asked. */
  showSubject?: boolean
  ageLine?: string
  onCancel?(requestId: string): void
  onDecide?(requestId: string, approve: boolean, note?: string): void
}

export function HoursRequestRow({
  request,
  labelFor,
  nameOf,
  showSubject,
  ageLine,
  onCancel,
  onDecide,
}: HoursRequestRowProps) {
  // decidedBy is absent until somebody has decided; the empty default just gives nameOf a string,
  // and the name is drawn only beside a decision note.
  const { id, userId, state, changes, decidedBy = '', decisionNote } = request
  const { start, settle, busy, error } = useInFlight('schedule-change-decide', id)
  const row = useRef<HTMLDivElement>(null)
  const live = state === 'pending'
  // Ends the wait as soon as the request has left pending, whoever decided it. void makes the
  // effect return undefined, since React would take a returned value for a cleanup function.
  useEffect(() => void (live || settle()), [live, settle])

  /** The button goes once the request is withdrawn, so the row takes the focus. */
  function withdraw() {
    // The row can take this focus because of its tabIndex of -1, which leaves it out of the tab
    // order.
    row.current?.focus()
    onCancel?.(id)
  }
  function decide(approve: boolean, note?: string) {
    // Marked as under way before the decision is handed on, so the actions are disabled against a
    // second press.
    start()
    onDecide?.(id, approve, note)
  }

  return (
    <div ref={row} tabIndex={-1} className={styles.request}>
      <div className={styles.summary}>
        {showSubject && <Name>{nameOf(userId)}</Name>}
        <RequestChip state={state} kind="hours" />
        <span>{hoursDecideSummary(request)}</span>
        {live && onCancel && (
          <Button type="button" variant="ghost" className="small" onClick={withdraw}>
            Withdraw
          </Button>
        )}
      </div>
      {ageLine && <p className="field-note">{ageLine}</p>}
      {changes.length === 0 && <p>{HOURS_NO_CHANGES}</p>}
      {changes.map((change) => (
        <p key={change.dayKey} className={styles.change}>
          <b>{labelFor(change.dayKey)}</b> <span className="num">{hoursChangeText(change)}</span>
        </p>
      ))}
      <Quote>{request.note}</Quote>
      {decisionNote && <p>{`${isolate(nameOf(decidedBy))}: “${isolate(decisionNote)}”`}</p>}
      <ErrorLine>{error}</ErrorLine>
      {live && onDecide && (
        <DecideActions noteLabel={`Note on ${isolate(nameOf(userId))}'s request`} disabled={busy} onDecide={decide} />
      )}
    </div>
  )
}
