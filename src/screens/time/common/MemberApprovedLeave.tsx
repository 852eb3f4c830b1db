// One member's approved leave, for those who may undo it.
import { useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { systemClock } from '../../../../shared/clock.ts'
import { shortDate, todayKey } from '../../../../shared/days.ts'
import type { CommunityRecord, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { type DayRange, rangesOverlap } from '../../../../shared/time/calendar-days.ts'
import { leaveChargedMinutes } from '../../../../shared/time/leave/pricing.ts'
import { MAX_HR_APPROVED_LEAVE_LISTED } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { leaveRequestTitle, leaveRequestWhen, useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRetry } from '../../../ground/ui/rows/index.ts'
import { Actions } from './DecideActions.tsx'
import styles from './MemberApprovedLeave.module.css'
import { LoadNote } from './TimeCard.tsx'

interface Wording {
  name: string
  typeName(typeId: string): string
  typeDeducts(typeId: string): boolean | undefined
  nameOf(userId: string): string
}

function undoEffect(name: string, minutes: number, deducts: boolean | undefined): string {
  if (deducts)
    return `${formatMinutes(minutes)} go back to ${name}’s balance, and the days go back to being working days.`
  return deducts === false
    ? `The days go back to being ${name}’s working days. This leave never came out of their balance.`
    : `The days go back to being ${name}’s working days, and what this leave cost goes back to their balance.`
}

function ApprovedRow({
  request,
  name,
  typeName,
  typeDeducts,
  nameOf,
  onUndo,
}: Wording & { request: LeaveRequestRecord; onUndo(): void }) {
  const { typeId, decidedBy, repricedAt } = request
  const [step, setStep] = useState<'untouched' | 'confirming' | 'kept'>('untouched')
  const focused = useRef<HTMLButtonElement>(null)
  useEffect(() => void (step !== 'untouched' && focused.current?.focus()), [step])

  // Busy until the list brings a new copy of the request.
  const [undoing, setUndoing] = useState<LeaveRequestRecord | null>(null)
  useEffect(
    () => (undoing ? systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => setUndoing(null)) : undefined),
    [undoing],
  )
  const busy = undoing === request
  function undo() {
    setUndoing(request)
    onUndo()
  }

  const when = leaveRequestWhen(request, todayKey())
  return (
    <li className={styles.row}>
      <div>
        {leaveRequestTitle(isolate(typeName(typeId)), request)}
        <p className="field-note">
          {when}
          {decidedBy && ` · approved by ${isolate(nameOf(decidedBy))}`}
          {repricedAt !== undefined && ` · re-priced on ${shortDate(repricedAt)} after a contract change`}
        </p>
      </div>
      {step === 'confirming' ? (
        <fieldset className={styles.confirm} aria-label="Confirm">
          <p>
            {undoEffect(isolate(name), leaveChargedMinutes(request), request.deducts ?? typeDeducts(typeId))} They will
            see that you undid it.
          </p>
          <Actions>
            <Button ref={focused} type="button" variant="ghost" className="small" onClick={() => setStep('kept')}>
              Keep it
            </Button>
            <Button type="button" variant="danger" className="small" unavailable={busy} onClick={undo}>
              {busy ? 'Undoing…' : 'Undo this leave'}
            </Button>
          </Actions>
        </fieldset>
      ) : (
        <Button
          ref={focused}
          type="button"
          variant="ghost"
          className="small"
          aria-label={`Undo ${name}’s ${typeName(typeId)}, ${when}`}
          onClick={() => setStep('confirming')}
        >
          Undo
        </Button>
      )}
    </li>
  )
}

interface MemberApprovedLeaveProps extends Wording {
  community: CommunityRecord
  userId: string
  /** Lists only leave that overlaps these days. */
  within?: DayRange
}

export function MemberApprovedLeave({
  community: { id: communityId },
  userId,
  within,
  ...wording
}: MemberApprovedLeaveProps) {
  const { timedOut, retry } = useTimeReads([{ type: 'leave-member-approved-req', communityId, userId }], {
    refresh: true,
  })
  const held = useTimeApi((api) => api.leaveMemberApproved[communityId]?.[userId])
  const reverseLeaveRequest = useTimeApi((api) => api.reverseLeaveRequest)

  const [undo, setUndo] = useState<{ userId: string; id: string } | null>(null)
  const isUndone = undo?.userId === userId && held?.every(({ id }) => id !== undo.id)

  const name = isolate(wording.name)
  if (!held)
    return (
      <LoadNote
        failed={timedOut}
        loading={`Loading ${name}’s approved leave…`}
        failure={`${name}’s approved leave didn’t load.`}
        onRetry={retry}
      />
    )

  const requests = held.filter((request) => !within || rangesOverlap(request, within))
  function reverse({ id }: LeaveRequestRecord) {
    setUndo({ userId, id })
    reverseLeaveRequest(communityId, id)
  }
  return (
    <div className={styles.approved}>
      {timedOut && (
        <SettingsNote tone="warn" action={<SettingsRetry onRetry={retry} />}>
          Couldn’t refresh {name}’s approved leave — this may be out of date.
        </SettingsNote>
      )}
      {requests.length === 0 ? (
        <p className="field-note">
          {within ? 'No approved leave of theirs covers these days.' : `${name} has no approved leave.`}
        </p>
      ) : (
        <ul className={styles.list}>
          {requests.map((request) => (
            <ApprovedRow key={request.id} request={request} {...wording} onUndo={() => reverse(request)} />
          ))}
        </ul>
      )}
      {!within && held.length >= MAX_HR_APPROVED_LEAVE_LISTED && (
        <p className="field-note">
          Showing the {MAX_HR_APPROVED_LEAVE_LISTED} most recent. Older approved leave isn’t listed here.
        </p>
      )}
      <StatusLine>{isUndone && 'Undone.'}</StatusLine>
    </div>
  )
}
