import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { WEEK_DISPLAY_ORDER, WEEKDAY_NAMES } from '../../../../shared/time/hours/weeks.ts'
import {
  WORK_LOCATION_GLYPH,
  WORK_LOCATION_PART_LABEL,
  type WorkOffice,
} from '../../../../shared/time/work-location.ts'
import { choiceOf, useWorkPatternForm, type WorkLocationRead } from '../../../domains/time/index.ts'
import { LoadNote, Note, RowAction, useTellDirty } from '../common/index.ts'
import { FormFoot } from './FormFoot.tsx'
import styles from './places.module.css'

interface WorkPatternProps {
  community: CommunityRecord
  selfId: string
  read: WorkLocationRead
  onDirtyChange?(dirty: boolean): void
}

export function WorkPatternCard(props: WorkPatternProps) {
  const { read } = props
  if (read.patternsHeld) return <WorkPatternForm {...props} />
  return (
    <LoadNote
      failed={read.state === 'failed'}
      loading="Loading your usual week…"
      failure="Your usual week didn’t load."
      retryLabel="Retry"
      onRetry={read.retry}
    />
  )
}

function WorkPatternForm({ community, selfId, read, onDirtyChange }: WorkPatternProps) {
  const form = useWorkPatternForm(community, selfId, read)
  useTellDirty(form.dirty, onDirtyChange)
  return (
    <>
      <Note>Where you usually work, every week. A day you mark yourself always wins over it.</Note>
      <div className={styles.week}>
        {WEEK_DISPLAY_ORDER.map((weekday) => (
          <Weekday key={weekday} form={form} weekday={weekday} offices={read.offices} />
        ))}
      </div>
      <FormFoot form={form} clearLabel="Clear my usual week" saveTitle={form.blocked} />
    </>
  )
}

interface WeekdayProps {
  form: ReturnType<typeof useWorkPatternForm>
  weekday: (typeof WEEK_DISPLAY_ORDER)[number]
  offices: readonly WorkOffice[]
}

function Weekday({ form, weekday, offices }: WeekdayProps) {
  const name = WEEKDAY_NAMES[weekday]
  const day = form.draft[weekday]
  if (!day) return null
  return (
    <div className={styles.weekday}>
      <span className={styles.name}>{name}</span>
      {day.split ? (
        <div className={styles.halves}>
          {(['am', 'pm'] as const).map((half) => (
            <div key={half}>
              <span className="field-note" aria-hidden>
                {WORK_LOCATION_PART_LABEL[half]}
              </span>
              <ChoiceSelect
                label={`${name} ${WORK_LOCATION_PART_LABEL[half].toLowerCase()}`}
                choice={day[half]}
                offices={offices}
                onPick={(choice) => form.setHalf(weekday, half, choice)}
              />
            </div>
          ))}
        </div>
      ) : (
        <ChoiceSelect
          label={name}
          choice={day.am}
          offices={offices}
          onPick={(choice) => form.setDay(weekday, choice)}
        />
      )}
      <RowAction
        aria-pressed={day.split}
        aria-label={`Split ${name} into a morning and an afternoon`}
        onClick={() => form.toggleSplit(weekday)}
      >
        {day.split ? 'Whole day' : 'Split'}
      </RowAction>
    </div>
  )
}

interface ChoiceSelectProps {
  label: string
  choice: string
  offices: readonly WorkOffice[]
  onPick(choice: string): void
}

function ChoiceSelect({ label, choice, offices, onPick }: ChoiceSelectProps) {
  const { home, office } = WORK_LOCATION_GLYPH
  return (
    <select className="select cut" aria-label={label} value={choice} onChange={({ target }) => onPick(target.value)}>
      <option value="">Not set</option>
      <option value="home">{`${home} Home`}</option>
      <option value="office">{`${office} ${offices.length > 0 ? 'Any office' : 'Office'}`}</option>
      {offices.map(({ id, name }) => (
        <option key={id} value={choiceOf({ kind: 'office', officeId: id })}>{`${office} ${name}`}</option>
      ))}
    </select>
  )
}
