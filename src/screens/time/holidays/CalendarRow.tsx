/*
 * Draws one holiday calendar as a row with its actions, and below it the notices about years that
 * need attention. Making it the default, deleting it and answering a notice share one write, so
 * they lock together and report in one place under the row. Renaming swaps the row for an inline
 * editor, which gets its own frame builder. Showing the days is no write: it goes to the parent
 * through `onSelect`, with a year when it comes from the review notice.
 */
import { useState } from 'react'
import type { HolidayCalendarRecord } from '../../../../shared/frames/index.ts'
import { MAX_HOLIDAY_CALENDAR_NAME_LEN } from '../../../../shared/time/limits.ts'
import { useHolidayWrite } from '../../../domains/time/index.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'
import { RowAction, RowLine, useConfirmDelete, useInlineEditorFocus } from '../common/index.ts'
import { WriteFeedback } from './feedback.tsx'
import styles from './holidays.module.css'
import { RenameEditor } from './RenameEditor.tsx'

/**
 * Built in one place, so that code outside the row can find its Days button by calendar id.
 */
export const daysButtonId = (calendarId: string) => `holiday-days-${calendarId}`

interface CalendarRowProps {
  communityId: string
  calendar: HolidayCalendarRecord
  countryLabel: string
  /**
   * The default calendar has no button to make it so, but can still be offered for deletion.
   */
  isDefault: boolean
  isSelected: boolean
  /** Puts the calendar on show, at that year if one is given. */
  onSelect(year?: number): void
}

export function CalendarRow({
  communityId,
  calendar,
  countryLabel,
  isDefault,
  isSelected,
  onSelect,
}: CalendarRowProps) {
  // The two years are independent, so neither, either or both notices can show. They stand outside
  // the switch between row and editor and stay visible during a rename.
  const { id: calendarId, name, reviewYear, heldYear } = calendar
  const [renaming, setRenaming] = useState(false)
  // One ref is for the Rename button and the other for the editor's field. Only one of the two is
  // mounted at a time, so the focus has to be handed over when `renaming` flips.
  const { triggerRef, fieldRef } = useInlineEditorFocus(renaming)
  const action = useHolidayWrite(communityId)
  // The base that each change extends with its own field, such as `makeDefault: true`. `as const`
  // keeps `type` a literal, without which the spread objects would have a plain string there.
  const change = { type: 'holiday-calendar-set', calendarId } as const
  // Pressing Delete only opens the question. The frame is sent from the callback, once the
  // deletion is confirmed.
  const remove = useConfirmDelete(
    name,
    {
      body: 'Its days and rules go with it. A calendar that contracts use cannot be deleted — move those contracts first.',
    },
    () => action.send({ type: 'holiday-calendar-delete', calendarId }),
  )

  return (
    <li>
      {renaming ? (
        <RenameEditor
          {...{ communityId, name, fieldRef }}
          maxLength={MAX_HOLIDAY_CALENDAR_NAME_LEN}
          bodyOf={(name) => ({ ...change, name })}
          onClose={() => setRenaming(false)}
        />
      ) : (
        <RowLine
          title={
            <>
              <bdi>{name}</bdi>
              {isDefault && <SettingsChip tone="accent">Default</SettingsChip>}
            </>
          }
          meta={countryLabel}
        >
          <RowAction
            id={daysButtonId(calendarId)}
            aria-label={`Show the days of ${name}`}
            aria-pressed={isSelected}
            onClick={() => onSelect()}
          >
            Days
          </RowAction>
          <RowAction ref={triggerRef} aria-label={`Rename ${name}`} onClick={() => setRenaming(true)}>
            Rename
          </RowAction>
          {!isDefault && (
            <RowAction
              aria-label={`Make default: ${name}`}
              unavailable={action.locked}
              onClick={() => action.send({ ...change, makeDefault: true })}
            >
              Make default
            </RowAction>
          )}
          <RowAction variant="ghost-danger" aria-label={`Delete ${name}`} unavailable={action.locked} onClick={remove}>
            Delete
          </RowAction>
        </RowLine>
      )}
      {reviewYear !== undefined && (
        <div role="status" className={`note info ${styles.notice}`}>
          <span>
            Holidays for {reviewYear} were added to <bdi>{name}</bdi> — check them.
          </span>
          <RowAction onClick={() => onSelect(reviewYear)}>Show them</RowAction>
          <RowAction unavailable={action.locked} onClick={() => action.send({ ...change, markReviewed: true })}>
            Looks right
          </RowAction>
        </div>
      )}
      {heldYear !== undefined && (
        <div role="status" className={`note warn ${styles.notice}`}>
          <span>
            Holidays for {heldYear} are ready for <bdi>{name}</bdi>, but they fall on approved leave. Write them out to
            add them and recalculate that leave.
          </span>
          <RowAction unavailable={action.locked} onClick={() => action.send({ ...change, writeHeldYear: true })}>
            Write out {heldYear}
          </RowAction>
        </div>
      )}
      <WriteFeedback w={action} withActions />
    </li>
  )
}
