/*
 * Draws one contract as a list item: its start date, a chip if it is current or upcoming, a
 * summary, and the hours of each weekday that is worked. The caller decides which contract is in
 * force or lies ahead, and carries out both actions. The row itself reads only whether the app is
 * online, which governs removal but not replacement.
 */
import Pencil from 'lucide-react/icons/pencil'
import Trash2 from 'lucide-react/icons/trash-2'
import { DAY_MS, utcDateFormat } from '../../../../shared/days.ts'
import type { HolidayCalendarsFrame, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { dayNumberFromCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { DAY_NAMES, WEEK_DISPLAY_ORDER } from '../../../../shared/time/hours/weeks.ts'
import { formatDayBlocks } from '../../../../shared/time/minutes.ts'
import { calendarLabel, contractSummary } from '../../../domains/time/index.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { SettingsChip, SettingsListItem } from '../../../ground/ui/rows/index.ts'
import { useOnline } from '../common/index.ts'
import styles from './contracts.module.css'

/**
 * Formats in UTC because the start date is passed as a day number times `DAY_MS`, which is
 * midnight UTC. A local format would show the day before in zones behind UTC.
 */
const mediumDate = utcDateFormat({ day: 'numeric', month: 'short', year: 'numeric' })

interface ScheduleRecordRowProps {
  schedule: ScheduleRecord
  /**
   * May be undefined, as the row doesn't wait for the calendars.
   */
  holidays: HolidayCalendarsFrame | undefined
  isActive: boolean
  isFuture: boolean
  canEdit: boolean
  onEdit(): void
  onDelete(): void
}

export function ScheduleRecordRow({
  schedule,
  holidays,
  isActive,
  isFuture,
  canEdit,
  onEdit,
  onDelete,
}: ScheduleRecordRowProps) {
  const { effectiveFrom, blocks } = schedule
  const online = useOnline()
  // A weekday drops out whether its entry is absent or an empty list, and the rest keep the order
  // of the displayed week. If none is left, the list of hours is not drawn.
  const worked = WEEK_DISPLAY_ORDER.filter((weekday) => blocks[weekday]?.length)
  return (
    <SettingsListItem
      title={
        <>
          From {mediumDate(dayNumberFromCalendarDay(effectiveFrom) * DAY_MS)}
          {isActive && <SettingsChip tone="accent">Current</SettingsChip>}
          {isFuture && <SettingsChip>Upcoming</SettingsChip>}
        </>
      }
      meta={contractSummary(schedule, calendarLabel(holidays, schedule.holidayCalendarId))}
      actions={
        canEdit && (
          <>
            <IconButton icon={Pencil} label={`Replace the schedule from ${effectiveFrom}`} onClick={onEdit} />
            <IconButton
              danger
              icon={Trash2}
              label={`Remove the ${isFuture ? 'upcoming ' : ''}schedule from ${effectiveFrom}`}
              unavailable={!online}
              onClick={onDelete}
            />
          </>
        )
      }
    >
      {worked.length > 0 && (
        <dl className={styles.worked}>
          {worked.map((weekday) => (
            <div key={weekday}>
              <dt>{DAY_NAMES[weekday]}</dt>
              <dd className="num">{formatDayBlocks(blocks[weekday] ?? [])}</dd>
            </div>
          ))}
        </dl>
      )}
    </SettingsListItem>
  )
}
