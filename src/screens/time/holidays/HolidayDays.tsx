/*
 * Shows one calendar's holidays for a chosen year and lets a manager rename, remove or restore
 * each day. The parent owns the year and passes the days of all calendars; the list is narrowed
 * and sorted here on every render. Each row keeps its own renaming flag and its own write, so an
 * error or impact appears under the day that caused it.
 */
import { useRef, useState } from 'react'
import type { HolidayCalendarRecord, HolidayDayRecord } from '../../../../shared/frames/index.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { MAX_HOLIDAY_NAME_LEN } from '../../../../shared/time/limits.ts'
import { useHolidayWrite } from '../../../domains/time/index.ts'
import { Segmented } from '../../../ground/ui/controls/index.ts'
import { Note, RowAction, RowLine, Rows, Stack, useInlineEditorFocus } from '../common/index.ts'
import { WriteFeedback } from './feedback.tsx'
import styles from './holidays.module.css'
import { RenameEditor } from './RenameEditor.tsx'

interface HolidayDaysProps {
  communityId: string
  calendar: HolidayCalendarRecord
  /** Of all calendars. */
  days: readonly HolidayDayRecord[]
  year: number
  thisYear: number
  onYear(year: number): void
}

export function HolidayDays({ communityId, calendar, days, year, thisYear, onYear }: HolidayDaysProps) {
  // The Set drops repeats. With thisYear 2025, a reviewYear of 2026 gives two options and 2028
  // gives three; without a reviewYear the fallback is thisYear, which is dropped as a repeat.
  const years = [...new Set([thisYear, thisYear + 1, calendar.reviewYear ?? thisYear])]
  // Two calendars can hold the same dayKey, so the calendar filter must run before dayKey can
  // serve as the React key. The sort reorders the array that filter made, not the readonly prop.
  const shown = days
    .filter(({ calendarId, dayKey }) => calendarId === calendar.id && dayKey.startsWith(`${year}-`))
    .sort((a, b) => a.dayKey.localeCompare(b.dayKey))
  return (
    <Stack>
      <div className={styles.years}>
        <Segmented
          label="Year"
          options={years.map((value) => ({ value, label: value }))}
          value={year}
          onPick={onYear}
        />
        <h4>Days in {year}</h4>
      </div>
      {shown.length === 0 ? (
        <Note>No holidays in {year} on this calendar.</Note>
      ) : (
        <Rows label={`Days in ${year}`}>
          {shown.map((day) => (
            <DayRow key={day.dayKey} communityId={communityId} day={day} />
          ))}
        </Rows>
      )}
    </Stack>
  )
}

function DayRow({
  communityId,
  day: { calendarId, dayKey, name, removed },
}: {
  communityId: string
  day: HolidayDayRecord
}) {
  const [renaming, setRenaming] = useState(false)
  const toggleButton = useRef<HTMLButtonElement>(null)
  // A removed day has no Rename button, so the toggle button is offered as the focus target
  // instead. It is read inside the function because neither button is mounted while the editor is
  // open.
  const { triggerRef, fieldRef } = useInlineEditorFocus(renaming, () => (removed ? toggleButton.current : null))
  const action = useHolidayWrite(communityId)
  // Rename, remove and restore all spread this object and add their own action, so they address
  // the same day.
  const override = { type: 'holiday-day-override', calendarId, dayKey } as const
  const date = calendarDayLabel(dayKey)
  const lead = <span className={styles.date}>{date}</span>
  const toggle = removed ? 'Restore' : 'Remove'

  return (
    <li>
      {renaming ? (
        <RenameEditor
          {...{ communityId, name, lead, fieldRef }}
          maxLength={MAX_HOLIDAY_NAME_LEN}
          bodyOf={(name) => ({ ...override, action: 'rename', name })}
          onClose={() => setRenaming(false)}
        />
      ) : (
        <RowLine
          lead={lead}
          title={<bdi className={removed ? styles.removed : undefined}>{name}</bdi>}
          meta={removed && 'Removed — not a holiday'}
        >
          {!removed && (
            <RowAction ref={triggerRef} aria-label={`Rename ${name} on ${date}`} onClick={() => setRenaming(true)}>
              Rename
            </RowAction>
          )}
          <RowAction
            ref={toggleButton}
            aria-label={`${toggle} ${name} on ${date}`}
            unavailable={action.locked}
            onClick={() => action.send({ ...override, action: removed ? 'restore' : 'remove' })}
          >
            {toggle}
          </RowAction>
        </RowLine>
      )}
      <WriteFeedback w={action} withActions />
    </li>
  )
}
