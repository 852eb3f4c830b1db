// Carried hours that were paid out in money. Payroll pays them; this only records it.
import { useId, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { todayKey } from '../../../../shared/days.ts'
import type { LeaveBalanceRecord, LeavePayout, LeavePots } from '../../../../shared/frames/index.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { leaveCarryExpiryLabel } from '../../../../shared/time/leave/carry-policy.ts'
import { leaveYearOfDay } from '../../../../shared/time/leave/window.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import { usePayoutRecord, useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { useInlineEditorFocus } from '../common/InlineEditor.tsx'
import {
  Actions,
  ErrorLine,
  HoursField,
  LoadNote,
  type ParsedHours,
  parseEntitlementHours,
  useOnline,
} from '../common/index.ts'
import { keepFocus } from './focus.ts'
import { InlineForm } from './InlineForm.tsx'
import styles from './leave.module.css'

const UNCONFIRMED = 'Couldn’t confirm that it was recorded. Press Record again — it won’t be paid twice.'
const NO_PAYOUTS: readonly LeavePayout[] = []

function carriedLine(carried: LeavePots['carried'], year: string): string {
  const { remainingMinutes: left = 0, atRiskMinutes, expiresOn } = carried ?? {}
  const line = `Carried hours for ${year}: ${formatMinutes(left)} ${left < 0 ? 'over' : 'left'}`
  return expiresOn && atRiskMinutes
    ? `${line} · ${formatMinutes(atRiskMinutes)} expires on ${leaveCarryExpiryLabel(expiresOn, year)}`
    : line
}

function payoutProblem(parsed: ParsedHours, left: number): string | null {
  if (!parsed) return null
  if (parsed.error) return 'Enter a number of hours, for example 16.'
  if (parsed.minutes === 0) return 'Enter more than 0 hours.'
  return parsed.minutes > left ? `Only ${formatMinutes(Math.max(0, left))} of carried hours is left.` : null
}

function PayoutRow({
  payout: { id, minutes, dayKey },
  name,
  onRemove,
}: {
  payout: LeavePayout
  name: string
  onRemove(): void
}) {
  const [flight, online] = [useInFlight('leave-payout-delete', id), useOnline()]
  const [confirming, setConfirming] = useState(false)
  const { fieldRef: keepButton, triggerRef: removeButton } = useInlineEditorFocus<HTMLButtonElement>(confirming)
  const [amount, day] = [formatMinutes(minutes), calendarDayLabel(dayKey, todayKey())]
  function remove() {
    flight.start()
    onRemove()
  }
  return (
    <li className={styles.line}>
      <div className={styles.named}>
        Paid out {amount} <span className="field-note">Recorded {day}</span>
      </div>
      {confirming ? (
        <fieldset className={styles.confirm} aria-label="Confirm">
          <p>
            {amount} go back into {name}’s carried hours. Only remove a payout that was recorded by mistake.
          </p>
          <Actions>
            <Button
              ref={keepButton}
              type="button"
              variant="ghost"
              className="small"
              onClick={() => setConfirming(false)}
            >
              Keep it
            </Button>
            <Button
              type="button"
              variant="danger"
              className="small"
              unavailable={flight.busy || !online}
              onClick={remove}
            >
              {flight.busy ? 'Removing…' : 'Remove payout'}
            </Button>
          </Actions>
        </fieldset>
      ) : (
        <Button
          ref={removeButton}
          type="button"
          variant="ghost"
          className="small"
          aria-label={`Remove the ${amount} payout recorded ${day}`}
          onClick={() => setConfirming(true)}
        >
          Remove
        </Button>
      )}
      <ErrorLine>{flight.error}</ErrorLine>
    </li>
  )
}

interface PayoutFormProps {
  name: string
  left: number
  text: string
  write: ReturnType<typeof usePayoutRecord>
  onType(text: string): void
  onRecord(minutes: number): void
}

function PayoutForm({ name, left, text, write, onType, onRecord }: PayoutFormProps) {
  const [id, online, parsed] = [useId(), useOnline(), parseEntitlementHours(text)]
  const problem = payoutProblem(parsed, left)
  const minutes = online && !write.busy && !problem ? parsed?.minutes : undefined
  return (
    <div className="field">
      <label htmlFor={id}>Record a payout</label>
      <InlineForm onSave={() => minutes && onRecord(minutes)}>
        <HoursField
          id={id}
          label="Record a payout"
          placeholder="Hours"
          readOnly={write.busy}
          value={text}
          onChange={onType}
        />
        <Button type="submit" unavailable={!minutes}>
          {write.busy ? 'Saving…' : 'Record'}
        </Button>
      </InlineForm>
      <StatusLine tone="error">{write.refusal ?? problem ?? (write.unconfirmed && UNCONFIRMED)}</StatusLine>
      <p className="field-note">
        The money is paid through payroll; this records it, so the hours stop showing as {name}’s to take.
      </p>
    </div>
  )
}

interface MemberPayoutsProps {
  communityId: string
  userId: string
  name: string
  year: string
}

function PayoutPanel({
  communityId,
  userId,
  name,
  year,
  balance,
}: MemberPayoutsProps & { balance: LeaveBalanceRecord }) {
  const { payouts = NO_PAYOUTS, pots } = balance
  const deleteLeavePayout = useTimeApi((api) => api.deleteLeavePayout)
  const panel = useRef<HTMLDivElement>(null)
  const [thisYear] = useState(() => leaveYearOfDay(todayKey()))
  const [text, setText] = useState('')
  /** The latest write of this panel: the id of a removed payout, or a record that has landed. */
  const [latest, setLatest] = useState<{ id: string } | 'recorded' | null>(null)

  const write = usePayoutRecord({
    ...{ communityId, userId, year, payouts },
    onLanded() {
      setText('')
      setLatest('recorded')
      keepFocus(panel.current)
    },
  })
  const isRemoved = latest !== 'recorded' && latest !== null && payouts.every(({ id }) => id !== latest.id)

  if (!pots?.carried && payouts.length === 0) return null
  const left = pots?.carried?.remainingMinutes ?? 0
  function remove(id: string) {
    setLatest({ id })
    deleteLeavePayout(communityId, id)
  }
  return (
    <div ref={panel} tabIndex={-1} className={styles.stack}>
      <h4>{carriedLine(pots?.carried, year)}</h4>
      <StatusLine unseen>{latest === 'recorded' ? 'Payout recorded.' : isRemoved && 'Payout removed.'}</StatusLine>
      {payouts.length > 0 && (
        <ul className={styles.list} aria-label="Payouts">
          {payouts.map((payout) => (
            <PayoutRow key={payout.id} payout={payout} name={name} onRemove={() => remove(payout.id)} />
          ))}
        </ul>
      )}
      {year === thisYear && left > 0 && (
        <PayoutForm
          {...{ name, left, text, write }}
          onType={(typed) => {
            setText(typed)
            write.renew()
          }}
          onRecord={(minutes) => {
            setLatest(null)
            write.record(minutes)
          }}
        />
      )}
    </div>
  )
}

export function MemberPayouts(props: MemberPayoutsProps) {
  const { communityId, userId, year } = props
  const { timedOut, retry } = useTimeReads([{ type: 'leave-balance-req', communityId, userId, leaveYear: year }], {
    refresh: true,
  })
  const balance = useTimeApi((api) => api.leaveBalances[communityId]?.[userId]?.[year])
  const name = isolate(props.name)
  if (balance) return <PayoutPanel {...props} name={name} balance={balance} />
  return (
    <LoadNote
      failed={timedOut}
      loading={`Loading ${name}’s carried hours…`}
      failure={`${name}’s carried hours didn’t load.`}
      onRetry={retry}
    />
  )
}
