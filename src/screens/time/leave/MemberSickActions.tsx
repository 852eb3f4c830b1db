// Recording, ending and withdrawing a sick report on a member's behalf.
import { type Ref, useEffect, useRef, useState } from 'react'
import type { LeaveSetupRow, SickReportRecord } from '../../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayLabel, isCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { leaveEarliestDay } from '../../../../shared/time/leave/window.ts'
import {
  isSickReportOpen,
  MAX_SICK_EXPECTED_BACK_DAYS,
  sickRecoveredRefusal,
  sickReportRefusal,
} from '../../../../shared/time/sick.ts'
import { calendarDayInZone, zoneOrDevice } from '../../../../shared/time/zones.ts'
import { type InFlight, useCommunitiesApi, useInFlight } from '../../../domains/communities/index.ts'
import { useTimeApi } from '../../../domains/time/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { focusIfDropped } from '../../../ground/ui/overlay/index.ts'
import { useInlineEditorFocus } from '../common/InlineEditor.tsx'
import { DayField, useOnline } from '../common/index.ts'
import { InlineForm } from './InlineForm.tsx'
import styles from './leave.module.css'

interface FormProps {
  communityId: string
  /** Ready to stand in a sentence. */
  name: string
  flight: InFlight
  /** Of the form's first field. */
  dayRef: Ref<HTMLInputElement>
  todayOf(): string
}

function EndReportForm({
  communityId,
  name,
  flight,
  report,
  dayRef,
  todayOf,
}: FormProps & { report: SickReportRecord }) {
  const endSickReport = useTimeApi((api) => api.endSickReport)
  const [confirm, online] = [useConfirm(), useOnline()]
  const [chosen, setChosen] = useState<string | null>(null)
  const { id, fromDay } = report
  const dayBackOn = (today: string) => chosen ?? (today > fromDay ? today : addCalendarDays(today, 1))

  const send = useStable((day: string) => {
    if (!online || flight.busy) return
    flight.start()
    endSickReport(communityId, id, day)
  })
  async function end() {
    const day = dayBackOn(todayOf())
    if (!online || flight.busy || sickRecoveredRefusal(fromDay, day, todayOf())) return
    const question = {
      title: `Withdraw ${name}’s sick report?`,
      body: 'Every day of it goes back to how it was, as if it was never reported — including any leave it gave back.',
      confirmLabel: 'Withdraw',
      cancelLabel: 'Keep it',
    }
    if (day !== fromDay || (await confirm(question))) send(day)
  }

  const today = todayOf()
  const day = dayBackOn(today)
  const [check, withdraws] = [sickRecoveredRefusal(fromDay, day, today), day === fromDay]
  const [problem, action] = [check ?? flight.error, withdraws ? 'Withdraw report' : 'End report']
  return (
    <>
      <InlineForm className={styles.labelled} onSave={end}>
        <DayField
          ref={dayRef}
          label="First day back"
          min={fromDay}
          max={addCalendarDays(today, 1)}
          aria-invalid={problem ? true : undefined}
          value={day}
          onChange={(picked) => {
            setChosen(picked)
            flight.clearError()
          }}
        />
        <Button
          type="submit"
          variant={withdraws ? 'ghost' : 'neutral'}
          unavailable={check !== null || flight.busy || !online}
        >
          {flight.busy ? 'Saving…' : action}
        </Button>
      </InlineForm>
      <StatusLine tone={problem ? 'error' : undefined}>
        {problem ?? (withdraws && 'Back on the first sick day withdraws it: no day is counted.')}
      </StatusLine>
    </>
  )
}

function RecordForm({
  communityId,
  name,
  flight,
  userId,
  dayRef,
  todayOf,
  onCancel,
}: FormProps & { userId: string; onCancel(): void }) {
  const reportSick = useTimeApi((api) => api.reportSick)
  const [today, online] = [todayOf(), useOnline()]
  const [days, setDays] = useState({ from: today, back: '' })

  const check = sickReportRefusal(days.from, days.back, today)
  const problem = check ?? flight.error
  const backIsWrong = check !== null && sickReportRefusal(days.from, '', today) === null
  function record() {
    if (!online || flight.busy || sickReportRefusal(days.from, days.back, todayOf())) return
    flight.start()
    reportSick(communityId, days.from, days.back, userId)
  }
  return (
    <>
      <InlineForm className={styles.labelled} onSave={record}>
        <DayField
          ref={dayRef}
          label="First sick day"
          min={leaveEarliestDay(today)}
          max={today}
          aria-invalid={problem && !backIsWrong ? true : undefined}
          value={days.from}
          onChange={(from) => setDays({ ...days, from })}
        />
        <DayField
          label="Expected back (optional)"
          min={isCalendarDay(days.from) ? addCalendarDays(days.from, 1) : undefined}
          max={addCalendarDays(today, MAX_SICK_EXPECTED_BACK_DAYS)}
          aria-invalid={backIsWrong || undefined}
          value={days.back}
          onChange={(back) => setDays({ ...days, back })}
        />
        <Button type="submit" unavailable={check !== null || flight.busy || !online}>
          {flight.busy ? 'Recording…' : 'Record'}
        </Button>
        <Button type="button" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
      </InlineForm>
      <StatusLine tone={problem ? 'error' : undefined}>
        {problem ?? `No reason is asked for or stored. ${name} sees that you recorded it.`}
      </StatusLine>
    </>
  )
}

/** Why nothing can be recorded, if so. */
function obstacle(
  { hasContract }: LeaveSetupRow,
  history: readonly SickReportRecord[],
  name: string,
  today: string,
): string | null {
  const back = history.find(
    ({ fromDay, recoveredDay = '' }) => recoveredDay > today && recoveredDay > fromDay,
  )?.recoveredDay
  if (back) return `${name} is back ${calendarDayLabel(back, today)}.`
  return hasContract ? null : `${name} has no working hours set up yet, so there are no working days to record sick.`
}

interface MemberSickActionsProps extends Pick<FormProps, 'communityId' | 'name'> {
  row: LeaveSetupRow
  history: readonly SickReportRecord[]
}

export function MemberSickActions({ communityId, row, name, history }: MemberSickActionsProps) {
  const open = history.find(isSickReportOpen)
  const zone = useCommunitiesApi((api) => api.communityRosters[communityId]?.[row.userId]?.workingHours?.zone)
  // The member's day, since it is they who are sick on it. HR may sit in another zone.
  const todayOf = () => calendarDayInZone(Date.now(), zoneOrDevice(zone))
  const form = { communityId, name, todayOf }
  const [recording, ending] = [useInFlight('sick-report', row.userId), useInFlight('sick-recovered', open?.id)]
  const [formOpen, setFormOpen] = useState(false)
  const [said, say] = useState('')
  const { fieldRef: firstDay, triggerRef: recordButton } = useInlineEditorFocus(formOpen)
  const dayBack = useRef<HTMLInputElement>(null)

  const follow = useStable((isSick: boolean) => {
    const flight = isSick ? recording : ending
    setFormOpen(false)
    ending.clearError()
    if (!flight.busy) return say('')
    flight.settle()
    say(isSick ? `Recorded: ${name} is off sick.` : `Ended ${name}’s sick report.`)
    focusIfDropped(isSick ? dayBack.current : recordButton.current)
  })
  const isSick = open !== undefined
  useEffect(() => follow(isSick), [isSick, follow])

  function showForm(shown: boolean) {
    setFormOpen(shown)
    recording.settle()
    recording.clearError()
    say('')
  }
  function control() {
    if (open) return <EndReportForm key={open.id} {...form} flight={ending} report={open} dayRef={dayBack} />
    const note = obstacle(row, history, name, todayOf())
    if (note) return <p className="field-note">{note}</p>
    if (formOpen)
      return (
        <RecordForm
          {...form}
          flight={recording}
          dayRef={firstDay}
          userId={row.userId}
          onCancel={() => showForm(false)}
        />
      )
    return (
      <Button
        ref={recordButton}
        type="button"
        variant="ghost"
        className={`small ${styles.action}`}
        onClick={() => showForm(true)}
      >
        Record sick for {name}
      </Button>
    )
  }
  return (
    <>
      {control()}
      <StatusLine unseen>{!ending.busy && said}</StatusLine>
    </>
  )
}
