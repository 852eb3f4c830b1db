// One member's contracts: their history, and the form that adds or replaces one.
import CalendarClock from 'lucide-react/icons/calendar-clock'
import Plus from 'lucide-react/icons/plus'
import { useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord, ScheduleRecord } from '../../../../shared/frames/index.ts'
import {
  contractInForce,
  isUpcoming,
  subjectToday,
  useContractRemoval,
  useTimeApi,
  useTimeReads,
} from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped, Modal } from '../../../ground/ui/overlay/index.ts'
import { SettingsList } from '../../../ground/ui/rows/index.ts'
import { ErrorLine, LoadNote, OfflineNote } from '../common/index.ts'
import { ContractForm, type ContractMember } from './ContractForm.tsx'
import styles from './contracts.module.css'
import { MemberCorrections } from './MemberCorrections.tsx'
import { ScheduleRecordRow } from './ScheduleRecordRow.tsx'

const FOR_EDITORS =
  'A schedule applies from its start date until a later one replaces it. Earlier ones are kept as history.'
const FOR_READERS = 'Your contracted week, as it applies from each date.'

interface MemberScheduleEditorProps {
  community: CommunityRecord
  member: ContractMember
  canEdit: boolean
  isSelf?: boolean
  /**
   * The pointer to the calendar is drawn only if this is given, the form is closed and there is at
   * least one contract.
   */
  onOpenCalendar?(): void
  onClose(): void
}

/** `name` is given for someone whose days the viewer may change. */
function CalendarPointer({ name, onOpen }: { name: string | false; onOpen(): void }) {
  // A false `name` covers both a reader and an editor who looks at their own contracts. Either
  // gets the neutral wording.
  return (
    <div className={styles.pointer}>
      <p className="field-note">
        {name
          ? `${name}’s individual days — a day off, a shift moved, what really happened on a day that has passed — are changed on the calendar.`
          : 'Days that differ from the contracted week are on the calendar.'}
      </p>
      <button type="button" className="link" onClick={() => onOpen()}>
        {name ? `Change ${name}’s days on the calendar` : 'Open the calendar'}
      </button>
    </div>
  )
}

interface ContractsProps extends MemberScheduleEditorProps {
  history: readonly ScheduleRecord[]
  /** The open form, and the record that it started from. */
  form: { replaces?: ScheduleRecord } | null
  setForm(form: ContractsProps['form']): void
}

/**
 * The body of the dialog once the history is held. `form` has three states: null is closed, `{}`
 * starts a new contract and `{ replaces }` starts from an existing one. The rows stay usable while
 * the form is open, and choosing another one changes the form's key, so it mounts afresh instead
 * of carrying the earlier draft over. Choosing the same row again leaves the key, and so the
 * draft, as it was.
 */
function Contracts({ community, member, canEdit, isSelf, onOpenCalendar, history, form, setForm }: ContractsProps) {
  const { userId, displayName } = member
  const holidays = useTimeApi((api) => api.holidayCalendars[community.id])
  // Pressing remove doesn't delete at once. The hook first asks what the removal would change,
  // then has it confirmed, and only then sends the delete. Meanwhile `checking` and `note` feed
  // the status and error lines under the list.
  const { removeSchedule, checking, note } = useContractRemoval(community.id, userId, displayName)
  // Taken once per render, so that the current contract, the upcoming ones and the member's today
  // are all judged at the same instant.
  const now = Date.now()
  // The rows compare with this by identity, so it has to be one of the objects in `history`. A
  // copy would leave the list without a Current chip.
  const inForce = contractInForce(history, now)

  // A closed form and a removed row both take the focus with them.
  const newButton = useRef<HTMLButtonElement>(null)
  // `history` has to be a dependency, as removing a row changes it while `form` stays null. While
  // the form is open the effect does nothing, because the button isn't mounted then. `void` keeps
  // the callback from returning a value, which React would take for a cleanup function.
  useEffect(() => void (!form && history && focusIfDropped(newButton.current)), [form, history])

  return (
    <>
      <p className="field-note">{canEdit ? FOR_EDITORS : FOR_READERS}</p>
      {history.length === 0 ? (
        <p>No schedule has been set yet.</p>
      ) : (
        <SettingsList label="Schedules">
          {history.map((schedule) => (
            <ScheduleRecordRow
              key={schedule.id}
              {...{ schedule, holidays, canEdit }}
              isActive={schedule === inForce}
              isFuture={isUpcoming(schedule, now)}
              onEdit={() => setForm({ replaces: schedule })}
              onDelete={() => removeSchedule(schedule)}
            />
          ))}
        </SettingsList>
      )}
      <StatusLine>{checking && 'Checking what removing it changes…'}</StatusLine>
      <ErrorLine>{note}</ErrorLine>
      {form && (
        <ContractForm
          key={form.replaces?.id}
          {...{ member, history, canEdit }}
          communityId={community.id}
          replaces={form.replaces}
          onClose={() => setForm(null)}
        />
      )}
      {!form && canEdit && (
        <>
          <OfflineNote />
          <Button ref={newButton} type="button" className={styles.add} onClick={() => setForm({})}>
            <Plus className="icon s" aria-hidden />
            New schedule
          </Button>
        </>
      )}
      {!form && onOpenCalendar && history.length > 0 && (
        <CalendarPointer name={canEdit && !isSelf && isolate(displayName)} onOpen={onOpenCalendar} />
      )}
      {history.length > 0 && (
        <MemberCorrections community={community} userId={userId} {...subjectToday(history, now)} />
      )}
    </>
  )
}

/**
 * Asks for what the dialog needs and owns the state of the form. That state lives here rather than
 * in `Contracts` because the modal needs it too: it is not dismissable while a form is open, so a
 * draft isn't closed along with it.
 */
export function MemberScheduleEditor(props: MemberScheduleEditorProps) {
  const [communityId, { userId, displayName }] = [props.community.id, props.member]
  const { holidays, flexHours } = useConnectionApi((api) => api.features)
  // Where a feature is off its entry is `false` instead of a frame. The condition sits inside the
  // array, since the hook itself must run on every render.
  const { timedOut, retry } = useTimeReads([
    { type: 'member-schedule-list-req', communityId, userId },
    holidays && { type: 'holiday-calendars-req', communityId },
    flexHours && { type: 'working-rules-req', communityId },
  ])
  // Undefined until the member's contracts are loaded. An empty array counts as loaded, and
  // `Contracts` then says that no schedule has been set.
  const history = useTimeApi((api) => api.memberSchedules[communityId]?.[userId])
  const [form, setForm] = useState<ContractsProps['form']>(null)

  return (
    <Modal
      ariaLabel={`Working schedule — ${displayName}`}
      title={
        <span className={styles.title}>
          <CalendarClock className="icon l" aria-hidden />
          <span>
            Working schedule — <bdi>{displayName}</bdi>
          </span>
        </span>
      }
      dismissable={!form}
      onClose={props.onClose}
    >
      <div className={styles.editor}>
        {history ? (
          <Contracts {...props} {...{ history, form, setForm }} />
        ) : (
          <LoadNote
            failed={timedOut}
            loading="Loading this member’s schedule…"
            failure="Couldn’t load this member’s schedule."
            onRetry={retry}
          />
        )}
      </div>
    </Modal>
  )
}
