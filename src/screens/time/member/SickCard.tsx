/*
 * Lets a member report sick, say when they are back, or withdraw the report. SickCard holds the
 * two in-flight trackers and the state of the form, and hands the matching tracker to the report
 * form or to the view of a running report. Each of these calls start() and then the api; neither
 * closes itself on success. The card waits until a current report appears or disappears, then
 * settles both trackers, closes the form and moves the focus to its heading if the member was
 * waiting for it.
 */
import Thermometer from 'lucide-react/icons/thermometer'
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import type { CommunityRecord, SickReportRecord } from '../../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayLabel, isCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { todayNow } from '../../../../shared/time/hours/day-hours.ts'
import { leaveEarliestDay } from '../../../../shared/time/leave/window.ts'
import { sickReportRefusal } from '../../../../shared/time/sick.ts'
import { type InFlight, useInFlight } from '../../../domains/communities/index.ts'
import { type MyTime, useSickReports, useTimeApi } from '../../../domains/time/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { SeparatedText } from '../../../ground/ui/identity/index.ts'
import { focusUnlessWriting } from '../../../ground/ui/overlay/index.ts'
import { Actions, DayField, LoadNote, TimeCard } from '../common/index.ts'
import styles from './member.module.css'
import { WarningLine } from './notes.tsx'

const NO_WORKING_DAYS = 'Your working hours haven’t been set up yet, so there are no working days to report.'

const WITHDRAW_QUESTION = {
  title: 'Withdraw this sick report?',
  body: 'Every day of it goes back to how it was, as if it was never reported — including any leave it gave back.',
  confirmLabel: 'Withdraw',
  cancelLabel: 'Keep it',
}

function OffSick({ t, report, ending }: { t: MyTime; report: SickReportRecord; ending: InFlight }) {
  const endSickReport = useTimeApi((api) => api.endSickReport)
  const confirm = useConfirm()
  const { fromDay, expectedBackDay, reportedBy } = report
  const today = todayNow(t)
  // A report can be entered by somebody else. Then the member sees by whom, and withdrawing is
  // left to the one who reported, or to an owner.
  const isOwn = reportedBy === t.actor.userId

  // The day is the first one back at work, so it no longer counts as sick.
  function backOn(day: string) {
    ending.start()
    endSickReport(t.communityId, report.id, day)
  }
  const action = (label: string, onClick: () => void, variant?: 'ghost') => (
    <Button type="button" className="small" variant={variant} unavailable={ending.busy} onClick={onClick}>
      {label}
    </Button>
  )
  // Withdrawing is ending the report on its own first day, which leaves no sick day: a report from
  // Monday with Monday as the day back covers nothing.
  const withdraw = async () => (await confirm(WITHDRAW_QUESTION)) && backOn(fromDay)

  return (
    <>
      <p>
        You’re off sick since <b>{calendarDayLabel(fromDay, today)}</b>
        {expectedBackDay && ` · expecting to be back ${calendarDayLabel(expectedBackDay, today)}`}
      </p>
      {!isOwn && (
        <p className={styles.text}>
          Reported for you by <bdi>{t.nameOf(reportedBy)}</bdi>.
        </p>
      )}
      <div className={styles.buttons}>
        {today > fromDay && action('I’m back today', () => backOn(todayNow(t)))}
        {action('Back tomorrow', () => backOn(addCalendarDays(todayNow(t), 1)))}
        {(isOwn || t.actor.isOwner) && action('Withdraw — reported by mistake', withdraw, 'ghost')}
      </div>
      <WarningLine text={ending.error} />
      <p className="field-note">
        Colleagues see you as away. Nobody is told why, and leave on these days is given back.
      </p>
    </>
  )
}

function ReportForm({ t, reporting, onCancel }: { t: MyTime; reporting: InFlight; onCancel(): void }) {
  const reportSick = useTimeApi((api) => api.reportSick)
  const today = todayNow(t)
  // An empty back means the member hasn't said when they expect to return, which is allowed.
  const [days, setDays] = useState({ from: today, back: '' })
  const problemId = useId()
  // A missing schedule comes first, because no choice of dates could mend it. null means the dates
  // can be sent.
  const reason = t.scheduleFrom === null ? NO_WORKING_DAYS : sickReportRefusal(days.from, days.back, today)
  // A problem with the dates as they stand now goes before the error of an earlier attempt.
  const problem = reason ?? reporting.error
  const blocked = reason !== null || reporting.busy

  function change(fields: Partial<typeof days>) {
    setDays({ ...days, ...fields })
    // The error belonged to the dates that were sent, not to the ones now in the fields.
    reporting.clearError()
  }
  function submit(event: FormEvent) {
    event.preventDefault()
    // Checked here as well as on the button, since pressing Enter in a field can submit the form
    // too.
    if (blocked) return
    reporting.start()
    reportSick(t.communityId, days.from, days.back)
  }

  // The day back starts one day after the first sick day, so Monday allows Tuesday at the
  // earliest. While the first field holds no real date there is nothing to count from, and the
  // limit is left out.
  return (
    <form className={styles.column} noValidate onSubmit={submit}>
      <DayField
        autoFocus
        label="First sick day"
        min={leaveEarliestDay(today)}
        max={today}
        value={days.from}
        aria-invalid={problem !== null}
        aria-describedby={problemId}
        onChange={(from) => change({ from })}
      />
      <DayField
        label="Expect to be back (optional)"
        min={isCalendarDay(days.from) ? addCalendarDays(days.from, 1) : undefined}
        value={days.back}
        onChange={(back) => change({ back })}
      />
      <p className="field-note">No reason is asked for or stored. Your manager is told you’re away, not why.</p>
      <WarningLine id={problemId} text={problem} />
      <Actions>
        <Button type="button" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" unavailable={blocked}>
          {reporting.busy ? 'Reporting…' : 'Report sick'}
        </Button>
      </Actions>
    </form>
  )
}

/**
 * True for a report that has been given an end but still covers today: sick from Monday, seen on
 * Tuesday, back on Wednesday. On Wednesday it turns false. A report without an end falls back to
 * '', which sorts before any day, and one ended on its first day is left out by the second
 * comparison. Comparing as text relies on day keys that sort by date.
 */
const endsAfter = ({ fromDay, recoveredDay = '' }: SickReportRecord, today: string) =>
  recoveredDay > today && recoveredDay > fromDay

export function SickCard({ community, t }: { community: CommunityRecord; t: MyTime }) {
  const { enabled, mine, current, failed, retry } = useSickReports(community)
  const reporting = useInFlight('sick-report')
  // Tied to the id of the current report, so the wait and error of one report aren't taken for
  // those of another.
  const ending = useInFlight('sick-recovered', current?.id)
  // 'cancelled' looks the same as 'closed' but gives the focus back to the report button. On first
  // load the card is 'closed' and takes no focus.
  const [form, setForm] = useState<'closed' | 'open' | 'cancelled'>('closed')
  const heading = useRef<HTMLSpanElement>(null)

  const land = useStable((isSick: boolean) => {
    // Which wait counts depends on the direction: a report appearing answers the report form, one
    // disappearing answers an ending. An open form counts even if nothing was sent, because it
    // vanishes under the member. A change nobody here waited for leaves the focus where it is.
    const wasAwaited = isSick ? reporting.busy || form === 'open' : ending.busy
    if (wasAwaited) focusUnlessWriting(heading.current)
    reporting.settle()
    ending.settle()
    ending.clearError()
    setForm('closed')
  })
  const isSick = current !== undefined
  // Keyed to whether there is a report at all, so an update to a running report, such as a new
  // expected day, doesn't reset the card.
  useEffect(() => land(isSick), [isSick, land])

  function cancel() {
    // Ends the wait as well, so the form isn't still blocked when it is opened again.
    reporting.settle()
    reporting.clearError()
    setForm('cancelled')
  }
  function open() {
    reporting.clearError()
    setForm('open')
  }

  // The order of the cases matters. Nothing can be said before the reports have loaded, and a
  // running report goes before the form. A report that ends tomorrow still covers today, so it
  // hides the report button until that day has come.
  function body() {
    const today = todayNow(t)
    if (!mine)
      return (
        <LoadNote
          failed={failed}
          loading="Loading…"
          failure="Your sick reports didn’t load."
          retryLabel="Retry"
          onRetry={retry}
        />
      )
    if (current) return <OffSick t={t} report={current} ending={ending} />
    if (mine.some((report) => endsAfter(report, today))) {
      return (
        <p>
          Off sick today · back <b>{calendarDayLabel(addCalendarDays(today, 1), today)}</b>
        </p>
      )
    }
    if (form === 'open') return <ReportForm t={t} reporting={reporting} onCancel={cancel} />
    return (
      <div className={styles.buttons}>
        <Button type="button" variant="ghost" autoFocus={form === 'cancelled'} onClick={open}>
          <Thermometer className="icon s" aria-hidden />
          Report sick
        </Button>
      </div>
    )
  }

  // Stands after the hooks, since React needs the same hooks to run on each render, whether or not
  // sick reports are enabled.
  if (!enabled) return null
  // A state of 'none' is treated like no sentence at all, so the line is left out. When it is
  // drawn, an empty secondary part is filtered away and leaves no stray separator.
  const figure = t.sickSentence?.state === 'none' ? undefined : t.sickSentence
  return (
    <TimeCard
      title={
        <span ref={heading} tabIndex={-1}>
          Sick
        </span>
      }
    >
      {figure && (
        <p className={styles.text}>
          <SeparatedText>
            {[figure.headline, figure.secondary, 'only you and HR see this'].filter(Boolean).join(' · ')}
          </SeparatedText>
        </p>
      )}
      {body()}
    </TimeCard>
  )
}
