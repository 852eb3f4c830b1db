import { isolate } from '../../../../shared/bidi.ts'
import { todayKey } from '../../../../shared/days.ts'
import type { CommunityRecord, LeaveSetupRow, SickReportRecord } from '../../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayLabel, timeSpanLabel } from '../../../../shared/time/calendar-days.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { useSickHistory } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { LoadNote } from '../common/index.ts'
import styles from './leave.module.css'
import { MemberSickActions } from './MemberSickActions.tsx'
import { MemberAllowanceField } from './SickAllowances.tsx'

const reportSpan = (fromDay: string, recoveredDay: string | undefined, today: string): string =>
  recoveredDay
    ? timeSpanLabel(fromDay, addCalendarDays(recoveredDay, -1), today)
    : `since ${calendarDayLabel(fromDay, today)}`

function reportLine(report: SickReportRecord, nameOf: (userId: string) => string): string {
  const { userId, fromDay, recoveredDay, minutes, reportedBy } = report
  const filer = reportedBy && reportedBy !== userId && `reported by ${isolate(nameOf(reportedBy))}`
  return [reportSpan(fromDay, recoveredDay, todayKey()), minutes && formatMinutes(minutes), filer]
    .filter(Boolean)
    .join(' · ')
}

interface MemberSickDetailProps {
  community: CommunityRecord
  row: LeaveSetupRow
  name: string
  year: string
  nameOf(userId: string): string
  selfId: string
}

export function MemberSickDetail({ community, row, name, year, nameOf, selfId }: MemberSickDetailProps) {
  const { history, failed, retry } = useSickHistory(community, row)
  const records = useConnectionApi(({ features }) => features.sickReports && features.sickRetention)
  const whose = `${isolate(name)}’s`
  return (
    <div className={styles.stack}>
      <h4>Sick</h4>
      <MemberAllowanceField communityId={community.id} {...{ year, row, name }} />
      {(failed || !history) && (
        <LoadNote
          failed={failed}
          loading="Loading the sick history…"
          failure={history ? `Couldn’t refresh ${whose} sick history.` : `${whose} sick history didn’t load.`}
          onRetry={retry}
        />
      )}
      {history?.length === 0 && <p className="field-note">No sick reports.</p>}
      {history?.[0] && (
        <ul className={styles.list} aria-label={`${name}’s sick reports`}>
          {history.map((report) => (
            <li key={report.id}>{reportLine(report, nameOf)}</li>
          ))}
        </ul>
      )}
      {records && history && row.userId !== selfId && (
        <MemberSickActions communityId={community.id} row={row} name={isolate(name)} history={history} />
      )}
    </div>
  )
}
