import { useEffect, useMemo, useRef, useState } from 'react'
import type { PositionPatch, RosterMember } from '../../../../shared/frames/index.ts'
import { MAX_POSITION_DEPARTMENT_LEN, MAX_POSITION_TITLE_LEN } from '../../../../shared/limits.ts'
import { isCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { NO_ANSWER, useCommunitiesApi, useInFlight } from '../../../domains/communities/index.ts'
import { useEdits } from '../../../ground/state/edits.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { Actions, ErrorLine, InlineEditor, OfflineNote, onEnter, useOnline } from '../common/index.ts'
import { SelectField } from '../member/Choice.tsx'
import styles from './org.module.css'

const FIELDS = ['title', 'department', 'managerId', 'startDate'] as const
const BAD_DATE = 'Enter a start date as YYYY-MM-DD, or leave it blank.'

type PositionDraft = Record<(typeof FIELDS)[number], string>

function draftOf({ position = {} }: RosterMember): PositionDraft {
  const { title = '', department = '', managerId = '', startDate = '' } = position
  return { title, department, managerId, startDate }
}

const patchOf = (draft: PositionDraft, stored: PositionDraft): PositionPatch =>
  Object.fromEntries(
    FIELDS.filter((field) => draft[field].trim() !== stored[field].trim()).map((field) => [
      field,
      draft[field].trim() || null,
    ]),
  )

/** Only the fields that were sent: someone else may change another meanwhile. */
const shows = (held: PositionDraft, patch: PositionPatch) =>
  FIELDS.every((field) => patch[field] === undefined || (patch[field] ?? '') === held[field])

interface PositionEditorProps {
  communityId: string
  member: RosterMember
  /** Everyone, by name. */
  members: readonly RosterMember[]
  onClose(): void
}

function usePositionForm({ communityId, member, members, onClose }: PositionEditorProps) {
  const setPosition = useCommunitiesApi((api) => api.setMemberPosition)
  const flight = useInFlight('community-member-position-set', member.userId)
  const online = useOnline()
  const [sent, setSent] = useState<PositionPatch | null>(null)
  const [badDate, setBadDate] = useState(false)
  const stored = draftOf(member)
  const { draft: typed, edit } = useEdits(stored, () => {
    setSent(null)
    setBadDate(false)
  })
  // A new manager who has left leaves the old one in place.
  const isOffered = (id: string) => id !== member.userId && members.some(({ userId }) => userId === id)
  const managerId = typed.managerId && [typed.managerId, stored.managerId].find(isOffered)
  const draft = { ...typed, managerId: managerId ?? '' }

  const locked = flight.busy || !online
  const landed = sent !== null && shows(stored, sent)
  const close = useStable(onClose)
  useEffect(() => void (landed && close()), [landed, close])

  /** A date that is half typed reads as empty, and would clear the stored one. */
  function save(halfTyped: boolean) {
    if (locked) return
    const refused = halfTyped || (draft.startDate !== '' && !isCalendarDay(draft.startDate))
    setBadDate(refused)
    if (refused) return
    const patch = patchOf(draft, stored)
    if (Object.keys(patch).length === 0) return onClose()
    setSent(patch)
    flight.start()
    setPosition(communityId, member.userId, patch)
  }

  const failure = sent && !flight.busy && !landed && (flight.error ?? NO_ANSWER)
  return { draft, busy: flight.busy, locked, error: badDate ? BAD_DATE : failure, edit, save }
}

export function PositionEditor(props: PositionEditorProps) {
  const { member, members, onClose } = props
  const { draft, busy, locked, error, edit, ...form } = usePositionForm(props)
  const dateField = useRef<HTMLInputElement>(null)
  const save = () => form.save(dateField.current?.validity.badInput === true)
  const managers = useMemo(
    () =>
      members
        .filter(({ userId }) => userId !== member.userId)
        .map(({ userId, displayName }) => (
          <option key={userId} value={userId}>
            {displayName}
          </option>
        )),
    [members, member.userId],
  )
  const input = (field: keyof PositionDraft) => ({
    value: draft[field],
    onChange: ({ target }: { target: { value: string } }) => busy || edit({ [field]: target.value }),
  })

  return (
    <InlineEditor label={`Position — ${member.displayName}`} className={styles.editor} onCancel={onClose}>
      <h3>
        Position — <bdi>{member.displayName}</bdi>
      </h3>
      <div className={styles.fields}>
        <Field
          autoFocus
          label="Job title"
          placeholder="Staff Engineer"
          maxLength={MAX_POSITION_TITLE_LEN}
          onKeyDown={onEnter(save)}
          {...input('title')}
        />
        <Field
          label="Department"
          placeholder="Platform"
          maxLength={MAX_POSITION_DEPARTMENT_LEN}
          onKeyDown={onEnter(save)}
          {...input('department')}
        />
        <SelectField label="Manager" {...input('managerId')}>
          <option value="">No manager</option>
          {managers}
        </SelectField>
        <Field ref={dateField} label="Start date" type="date" {...input('startDate')} />
      </div>
      <ErrorLine>{error}</ErrorLine>
      <OfflineNote />
      <Actions>
        <Button type="button" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button type="button" variant="primary" unavailable={locked} loading={busy} onClick={save}>
          {busy ? 'Saving…' : 'Save position'}
        </Button>
      </Actions>
    </InlineEditor>
  )
}
