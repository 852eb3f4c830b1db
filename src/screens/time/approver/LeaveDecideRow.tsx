import type { LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import type { Ability } from '../../../../shared/time/abilities.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import { type DecisionClock, leaveRequestWhen } from '../../../domains/time/index.ts'
import { SeparatedText } from '../../../ground/ui/identity/index.ts'
import { DecideActions, ErrorLine, Name, RequestChip } from '../common/index.ts'
import styles from './approver.module.css'
import { balanceAfterLine, LEAVE_COSTS_NOTHING, leaveDecideDays, leaveDecideSummary } from './decision-texts.ts'

interface LeaveDecideRowProps {
  request: LeaveRequestRecord
  todayKey: string
  typeName(typeId: string): string
  rosterName(userId: string): string
  decide: Ability
  onDecide(requestId: string, approve: boolean, note?: string): void
  ageLine?: string
  clock?: DecisionClock
}

/** A note or a refusal never passes from one request to the next. */
export const LeaveDecideRow = (props: LeaveDecideRowProps) => <Decision key={props.request.id} {...props} />

function Decision({ request, todayKey, typeName, rosterName, decide, onDecide, ageLine, clock }: LeaveDecideRowProps) {
  const flight = useInFlight('leave-request-decide', request.id)
  const name = rosterName(request.userId)
  const days = leaveDecideDays(request)
  const balanceAfter = balanceAfterLine(request)

  function send(approve: boolean, note?: string) {
    flight.start()
    onDecide(request.id, approve, note)
  }
  return (
    <div className={styles.stack} data-overdue={clock === 'overdue' || undefined}>
      <div className={styles.lines}>
        <div className={styles.title}>
          <Name>{name}</Name>
          <RequestChip state={request.state} kind="leave" />
        </div>
        <p>
          <SeparatedText>{leaveDecideSummary(request, typeName(request.typeId))}</SeparatedText>
        </p>
        <p>
          <SeparatedText>{leaveRequestWhen(request, todayKey)}</SeparatedText>
        </p>
        {ageLine && <p className={styles.age}>{ageLine}</p>}
      </div>
      <ul className={styles.days}>
        {days.map(({ dayKey, text }) => (
          <li key={dayKey}>
            <span className={styles.day}>{calendarDayLabel(dayKey, todayKey)}</span> <span>{text}</span>
          </li>
        ))}
        {days.length === 0 && <li>{LEAVE_COSTS_NOTHING}</li>}
      </ul>
      {balanceAfter && <p>{balanceAfter}</p>}
      {request.note && (
        <p className={styles.quote}>
          “<bdi>{request.note}</bdi>”
        </p>
      )}
      {decide.reason && <p className="field-note">{decide.reason}</p>}
      <ErrorLine>{flight.error}</ErrorLine>
      {request.state === 'pending' && decide.state !== 'hidden' && (
        <DecideActions
          noteLabel={`Note on ${name}'s leave request`}
          disabled={flight.busy || decide.state === 'disabled'}
          onDecide={send}
        />
      )}
    </div>
  )
}
