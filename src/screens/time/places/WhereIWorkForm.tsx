import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { calendarDayLabel, type DayRange } from '../../../../shared/time/calendar-days.ts'
import { MAX_WORK_PLACE_LEN } from '../../../../shared/time/limits.ts'
import { WORK_LOCATION_GLYPH, WORK_LOCATION_PART_LABEL } from '../../../../shared/time/work-location.ts'
import { useWhereIWorkForm, type WhereIWork, type WorkLocationRead } from '../../../domains/time/index.ts'
import { Field } from '../../../ground/ui/controls/index.ts'
import { DayField, TimeCard, useTellDirty } from '../common/index.ts'
import { Choice, SelectField } from '../member/Choice.tsx'
import { FormFoot } from './FormFoot.tsx'
import styles from './places.module.css'
import { ZoneField } from './ZoneField.tsx'

const KIND_OPTIONS = [
  { value: 'home', label: `${WORK_LOCATION_GLYPH.home} Home` },
  { value: 'office', label: `${WORK_LOCATION_GLYPH.office} Office` },
  { value: 'away', label: `${WORK_LOCATION_GLYPH.away} Somewhere else` },
] as const

const PART_OPTIONS = [
  { value: 'day', label: 'Whole day' },
  { value: 'am', label: WORK_LOCATION_PART_LABEL.am },
  { value: 'pm', label: WORK_LOCATION_PART_LABEL.pm },
] as const

export const stretchLabel = ({ fromDay, toDay }: DayRange, today: string): string =>
  `${calendarDayLabel(fromDay, today)} – ${calendarDayLabel(toDay, today)}`

export interface WhereIWorkFormProps {
  community: CommunityRecord
  userId: string
  day: string
  todayKey: string
  read: WorkLocationRead
  onDirtyChange?(dirty: boolean): void
}

export function WhereIWorkForm({ community, userId, day, todayKey, read, onDirtyChange }: WhereIWorkFormProps) {
  const form = useWhereIWorkForm(community, userId, day, read)
  const { draft, stretch, oneDay, set } = form
  useTellDirty(form.dirty, onDirtyChange)
  return (
    <TimeCard title="Where I work" className={styles.form}>
      <Choice label="Where" options={KIND_OPTIONS} value={draft.kind} onPick={(kind) => set({ kind })} />
      <PlaceFields form={form} read={read} />
      <DayFields form={form} read={read} />
      {stretch && (
        <button type="button" className={`link ${styles.stretch}`} onClick={() => set({ ...stretch, part: 'day' })}>
          Change the whole stretch ({stretchLabel(stretch, todayKey)})
        </button>
      )}
      {oneDay && (
        <Choice label="How much of the day" options={PART_OPTIONS} value={draft.part} onPick={form.pickPart} />
      )}
      <FormFoot form={form} clearLabel={oneDay ? 'Clear this day' : 'Clear these days'} />
    </TimeCard>
  )
}

interface FieldsProps {
  form: WhereIWork
  read: WorkLocationRead
}

function PlaceFields({ form: { draft, set }, read: { offices } }: FieldsProps) {
  if (draft.kind === 'away') {
    return (
      <>
        <Field
          label="Place"
          placeholder="Cape Town"
          maxLength={MAX_WORK_PLACE_LEN}
          value={draft.place}
          onChange={({ target }) => set({ place: target.value })}
        />
        <ZoneField label="Its time zone" zone={draft.zone} onPick={(zone) => set({ zone })} />
      </>
    )
  }
  if (draft.kind === 'home' || offices.length === 0) return null
  return (
    <SelectField label="Which office" value={draft.officeId} onChange={({ target }) => set({ officeId: target.value })}>
      <option value="">Any office</option>
      {offices.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </SelectField>
  )
}

function DayFields({ form: { draft, set }, read: { window } }: FieldsProps) {
  return (
    <div className={styles.days}>
      <DayField
        label="From"
        min={window.fromDay}
        max={window.toDay}
        value={draft.fromDay}
        onChange={(fromDay) => set({ fromDay, ...(fromDay > draft.toDay && { toDay: fromDay }) })}
      />
      <DayField
        label="Until"
        min={draft.fromDay || window.fromDay}
        max={window.toDay}
        value={draft.toDay}
        onChange={(toDay) => set({ toDay })}
      />
    </div>
  )
}
