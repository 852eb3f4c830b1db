/*
 * Creates a holiday calendar, either empty or started from a country and, where it has them, a
 * region. useNewCalendar holds the draft, the country's rules and the write; the components here
 * render that state and hand changes back to it. While the write is busy the fields are locked and
 * cancelling does nothing. After success the new id is stored, the form closes and the parent is
 * told.
 */
import { useRef, useState } from 'react'
import type { HolidayCalendarsFrame, HolidayPlace } from '../../../../shared/frames/index.ts'
import { dayWithYear } from '../../../../shared/time/calendar-days.ts'
import { NOT_PUBLIC_HINT } from '../../../../shared/time/holidays/texts.ts'
import { MAX_HOLIDAY_CALENDAR_NAME_LEN, MAX_HOLIDAY_CALENDARS_PER_COMMUNITY } from '../../../../shared/time/limits.ts'
import { type NewCalendar, useNewCalendar } from '../../../domains/time/index.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { Check, FieldLine, InlineEditor, LoadNote, Note, RowLine, useInlineEditorFocus } from '../common/index.ts'
import { SelectField } from '../member/Choice.tsx'
import { daysButtonId } from './CalendarRow.tsx'
import { FoldedRows } from './FoldedRows.tsx'
import { EditorFoot } from './feedback.tsx'
import { TemplateRecurrencePicker } from './pickers.tsx'

/**
 * Stands in place of the button when the form is closed, and above the form's last lines when it
 * is open.
 */
const FULL = <Note>A company can have at most {MAX_HOLIDAY_CALENDARS_PER_COMMUNITY} calendars.</Note>

interface NewCalendarFormProps {
  held: HolidayCalendarsFrame
  /**
   * Null means the list is not there yet: the form shows its loading note, and the country menu
   * offers only the option without a country.
   */
  countries: readonly HolidayPlace[] | null
  onCreated(calendarId: string): void
}

const optionsOf = (places: readonly HolidayPlace[] | null) =>
  places?.map(({ code, name }) => (
    <option key={code} value={code}>
      {name}
    </option>
  ))

export function NewCalendarForm({ held, countries, onCreated }: NewCalendarFormProps) {
  const [open, setOpen] = useState(false)
  // A ref is enough, since the id is read only when focus is moved and nothing on screen depends
  // on it.
  const createdId = useRef('')
  const { triggerRef, fieldRef } = useInlineEditorFocus(open, () =>
    document.getElementById(daysButtonId(createdId.current)),
  )
  // The id must be stored before the form closes, because the focus callback above looks up the
  // new calendar's button by it.
  const form = useNewCalendar(held, (calendarId = '') => {
    createdId.current = calendarId
    setOpen(false)
    onCreated(calendarId)
  })
  const { draft, write, edit } = form

  // A create request that is under way cannot be taken back here, so cancel waits for its answer.
  // Clearing the id keeps a calendar created earlier from being the focus target.
  function cancel() {
    if (write.busy) return
    createdId.current = ''
    write.reset()
    setOpen(false)
  }

  // The limit replaces only the closed button. A form that is already open stays open when the
  // limit is reached, so what was typed is not lost.
  if (!open && form.isFull) return FULL
  if (!open) {
    return (
      <Button ref={triggerRef} type="button" variant="ghost" onClick={() => setOpen(true)}>
        New calendar
      </Button>
    )
  }
  // Typing a name also sets autoName to false in the same edit. Choosing the option without a
  // country finds no match in the list, so pickCountry receives undefined. The limit note is held
  // back while busy, as the calendar being created may be the one that fills the last place.
  return (
    <InlineEditor label="New calendar" onCancel={cancel}>
      <FieldLine>
        <Field
          ref={fieldRef}
          label="Name"
          placeholder="Netherlands"
          maxLength={MAX_HOLIDAY_CALENDAR_NAME_LEN}
          readOnly={write.busy}
          value={draft.name}
          onChange={({ target }) => edit({ name: target.value, autoName: false })}
        />
        <SelectField
          label="Start from a country"
          disabled={write.busy}
          value={draft.country}
          onChange={({ target }) => form.pickCountry(countries?.find(({ code }) => code === target.value))}
        >
          <option value="">None — company days only</option>
          {optionsOf(countries)}
        </SelectField>
        {draft.regions.length > 0 && (
          <SelectField
            label="Region"
            disabled={write.busy}
            value={draft.region}
            onChange={({ target }) => form.pickRegion(target.value)}
          >
            <option value="">The whole country</option>
            {optionsOf(draft.regions)}
          </SelectField>
        )}
      </FieldLine>
      {!countries && <Note>Loading the country list…</Note>}
      {draft.country && <CountryDays key={draft.country} form={form} />}
      {held.defaultCalendarId ? (
        <Check checked={draft.makeDefault} disabled={write.busy} onChange={(makeDefault) => edit({ makeDefault })}>
          Make this the company default
        </Check>
      ) : (
        <Note>The first calendar becomes the company default.</Note>
      )}
      {form.isFull && !write.busy && FULL}
      <EditorFoot
        w={write}
        refusal={form.refusal}
        label="Create calendar"
        disabled={!form.canCreate}
        onSubmit={form.create}
        onCancel={cancel}
      />
    </InlineEditor>
  )
}

/**
 * The parent keys this by country, so another country mounts it afresh. Missing rules mean either
 * loading or failed, told apart by form.loading alone. Retry picks the current region again, which
 * keeps the user's choice.
 */
function CountryDays({ form }: { form: NewCalendar }) {
  const { rules, region } = form.draft
  if (!rules) {
    return (
      <LoadNote
        failed={!form.loading}
        loading="Loading that country’s holidays…"
        failure="Couldn’t load that country’s holidays."
        onRetry={() => form.pickRegion(region)}
      />
    )
  }
  // An empty list is an answer that did arrive, so it gets a plain note and no retry.
  if (rules.length === 0) return <Note>There are no holidays for that country on the list.</Note>
  return (
    <>
      <Note>Public holidays are on by default. Choose for each other day whether your company gives it.</Note>
      <FoldedRows label="The country’s holidays" rules={rules} typeOf={({ type }) => type}>
        {(rule) => (
          <li key={rule.templateKey}>
            <RowLine
              title={<bdi>{rule.name}</bdi>}
              meta={
                <>
                  {rule.dayKeys.map(dayWithYear).join(' · ')}
                  {rule.type !== 'public' && <p>{NOT_PUBLIC_HINT}</p>}
                </>
              }
            >
              <TemplateRecurrencePicker
                name={rule.name}
                value={form.choiceOf(rule)}
                disabled={form.write.busy}
                onChange={(recurrence) => form.choose(rule.templateKey, recurrence)}
              />
            </RowLine>
          </li>
        )}
      </FoldedRows>
    </>
  )
}
