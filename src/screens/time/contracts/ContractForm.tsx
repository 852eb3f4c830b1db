/*
 * Edits a draft of a member's work schedule and saves it, either as a new contract or in place of
 * an existing one. The typed draft is the one state the fields share: each field reports a partial
 * change through `edit`, and the payload, the weekly tally and the first problem are worked out
 * again from the draft on every render. Saving may take two rounds. If the server answers with an
 * impact on leave, the form shows it, and a second submit confirms it. The form closes when the
 * save has landed.
 */
import { type FormEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { todayKey } from '../../../../shared/days.ts'
import type { HolidayCalendarsFrame, RosterMember, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { parseScheduleMode } from '../../../../shared/frames/time-schedules.ts'
import {
  type ContractDraft,
  draftFrom,
  firstContractDefault,
  HOURS_STEP,
} from '../../../../shared/time/hours/contracts.ts'
import { DAY_NAMES, WEEK_DISPLAY_ORDER } from '../../../../shared/time/hours/weeks.ts'
import { MAX_CONTRACTED_WEEKLY_MINUTES } from '../../../../shared/time/limits.ts'
import { deviceTimeZone, listTimeZones } from '../../../../shared/time/zones.ts'
import {
  calendarLabel,
  draftError,
  needsLeaveManager,
  payloadOf,
  useContractSave,
  useNameOf,
  useTimeApi,
  weekTally,
  withInherited,
} from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useLasting } from '../../../ground/state/lasting.ts'
import { Button, Field, StatusLine, UNREAD_MS } from '../../../ground/ui/controls/index.ts'
import { DayEditor, ErrorLine, OfflineNote, StickyActions, useOnline } from '../common/index.ts'
import { SelectField } from '../member/Choice.tsx'
import { ContractRulesFields } from './ContractRulesFields.tsx'
import styles from './contracts.module.css'
import { ImpactPreview } from './RepricePreview.tsx'

export type ContractMember = Pick<RosterMember, 'userId' | 'displayName' | 'position'>

/**
 * `edit` takes only the fields that change. Fields that belong together must go in one call, since
 * each call builds on the draft of the current render and a second one in the same event would
 * undo the first.
 */
interface DraftProps {
  draft: ContractDraft
  edit(change: Partial<ContractDraft>): void
}

/**
 * An empty value stands for the company's default calendar. A chosen calendar that the frame does
 * not contain gets an option of its own; without it the select would have nothing matching its
 * value. Any pick, even of the default, ends inheriting.
 */
function CalendarField({ draft: { calendar }, edit, frame }: DraftProps & { frame: HolidayCalendarsFrame }) {
  return (
    <SelectField
      label="Public holidays"
      value={calendar}
      onChange={({ target }) => edit({ calendar: target.value, inherit: false })}
    >
      <option value="">{calendarLabel(frame) ?? 'The company default'}</option>
      {calendar && !calendarLabel(frame, calendar) && <option value={calendar}>A calendar not loaded here</option>}
      {frame.calendars.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </SelectField>
  )
}

function ZoneField({ draft: { zone }, edit }: DraftProps) {
  // Keeps the zone of the first render, so the long list of options is built once and not again
  // after each pick.
  const [firstZone] = useState(zone)
  const options = useMemo(() => listTimeZones(firstZone).map((name) => <option key={name}>{name}</option>), [firstZone])
  return (
    <SelectField label="Time zone" value={zone} onChange={({ target }) => edit({ zone: target.value })}>
      {options}
    </SelectField>
  )
}

/**
 * The fields for holidays and working rules appear only once their frame is there and has at least
 * one entry to choose.
 */
function TermFields({ communityId, draft, edit }: DraftProps & { communityId: string }) {
  const calendars = useTimeApi((api) => api.holidayCalendars[communityId])
  const rules = useTimeApi((api) => api.workingRules[communityId])
  const date = useRef<HTMLInputElement>(null)
  // Runs on mounting only, so the focus starts at the date and is not pulled back there by later
  // edits.
  useEffect(() => date.current?.focus(), [])
  return (
    <div className={styles.terms}>
      <Field
        ref={date}
        type="date"
        label="Applies from"
        value={draft.effectiveFrom}
        onChange={({ target }) => edit({ effectiveFrom: target.value })}
      />
      <Field
        type="number"
        label="Contracted hours a week"
        min={0}
        max={MAX_CONTRACTED_WEEKLY_MINUTES / 60}
        step={HOURS_STEP}
        value={draft.hours}
        onChange={({ target }) => edit({ hours: target.value })}
      />
      <SelectField
        label="Counted in"
        value={draft.mode}
        onChange={({ target }) => edit({ mode: parseScheduleMode(target.value) })}
      >
        <option value="fullDays">Whole days</option>
        <option value="partialDays">Days and hours</option>
      </SelectField>
      {calendars?.calendars[0] && <CalendarField draft={draft} edit={edit} frame={calendars} />}
      {rules?.sets[0] && (
        <ContractRulesFields
          draft={draft}
          frame={rules}
          onChange={(rules, core) => edit({ rules, core, rulesInherit: false })}
        />
      )}
      <ZoneField draft={draft} edit={edit} />
    </div>
  )
}

/**
 * `blocks` is indexed by weekday number, whatever the order of display. `with` returns a copy, so
 * the previous draft stays unchanged.
 */
function WeekFields({ draft: { blocks }, edit }: DraftProps) {
  return (
    <div className={`${styles.days} ${styles.week}`}>
      {WEEK_DISPLAY_ORDER.map((weekday) => (
        <DayEditor
          key={weekday}
          name={DAY_NAMES[weekday] ?? ''}
          blocks={blocks[weekday] ?? []}
          onChange={(day) => edit({ blocks: blocks.with(weekday, day) })}
        />
      ))}
    </div>
  )
}

interface ContractFormProps {
  communityId: string
  member: ContractMember
  history: readonly ScheduleRecord[]
  /** Absent for a new contract. */
  replaces?: ScheduleRecord
  /**
   * When false, the save is held back; the fields themselves can still be changed.
   */
  canEdit: boolean
  onClose(): void
}

export function ContractForm({ communityId, member, history, replaces, canEdit, onClose }: ContractFormProps) {
  // Runs for the first render only: a history or member that changes later does not restart the
  // draft. A first day is suggested only when there is no history yet; otherwise the suggestion is
  // empty.
  const [typed, setTyped] = useState(() => {
    const firstDay = history.length === 0 ? firstContractDefault(member.position?.startDate, todayKey()) : ''
    return draftFrom(replaces, deviceTimeZone(), firstDay)
  })
  // Worked out anew on each render, so inherited values can follow the history while the form is
  // open.
  const draft = withInherited(typed, history)
  // Spreads `draft` and not `typed`, so an edit also stores the inherited values that were on
  // screen at that moment.
  const edit = (change: Partial<ContractDraft>) => setTyped({ ...draft, ...change })
  const body = payloadOf(
    draft,
    useConnectionApi((api) => api.features),
  )

  const saver = useContractSave({ communityId, userId: member.userId, history, body, onLanded: onClose })
  const { impact, busy } = saver
  // Becomes true only after an impact has stood for `UNREAD_MS`, so the second click of a double
  // click cannot confirm a summary that has just appeared.
  const isRead = useLasting(impact !== null, UNREAD_MS)
  const [problem, tally, online] = [draftError(draft), weekTally(body), useOnline()]
  // Without an impact this is the first round and nothing needs confirming. With one, it must have
  // been on screen long enough and must not need a leave manager.
  const mayConfirm = impact === null || (isRead && !needsLeaveManager(impact))
  const refused = !canEdit || !online || problem !== null || !tally.balances || !mayConfirm
  // Checks `refused` itself, because Enter in a field can submit a form too. `noValidate` turns
  // off the browser's own checks, which leaves `problem` and the tally to hold back a bad draft.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (!refused) saver.save()
  }

  const [titleId, nameOf] = [useId(), useNameOf(communityId)]
  return (
    <form className={styles.form} aria-labelledby={titleId} noValidate onSubmit={submit}>
      <h3 id={titleId}>{replaces ? 'Replace this schedule' : 'New schedule'}</h3>
      <TermFields communityId={communityId} draft={draft} edit={edit} />
      <StatusLine tone={tally.balances ? 'ok' : undefined} className={styles.tally}>
        {tally.text}
      </StatusLine>
      <WeekFields draft={draft} edit={edit} />
      <div className={styles.foot}>
        <ErrorLine>{saver.error}</ErrorLine>
        <ImpactPreview frame={impact} name={member.displayName} nameOf={nameOf} />
        <OfflineNote />
      </div>
      <StickyActions refusal={problem} answer={impact ?? saver.error}>
        <Button type="button" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" loading={busy} unavailable={refused || busy}>
          {saver.label}
        </Button>
      </StickyActions>
    </form>
  )
}
