import Archive from 'lucide-react/icons/archive'
import Pencil from 'lucide-react/icons/pencil'
import Plus from 'lucide-react/icons/plus'
import { type KeyboardEvent, type Ref, useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { isSameName } from '../../../../shared/display-name.ts'
import type { LeaveTypeRecord } from '../../../../shared/frames/index.ts'
import { MAX_LEAVE_TYPE_NAME_LEN } from '../../../../shared/time/limits.ts'
import { FAILED, type TimeReads, useConfirmedWrite, useTimeApi } from '../../../domains/time/index.ts'
import { useEdits } from '../../../ground/state/edits.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Button, Field, Toggle } from '../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { focusUnlessWriting, isComposing } from '../../../ground/ui/overlay/index.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'
import { useInlineEditorFocus } from '../common/InlineEditor.tsx'
import { ErrorLine, LoadNote, useOnline } from '../common/index.ts'
import { InlineForm } from './InlineForm.tsx'
import styles from './leave.module.css'

const DEDUCTS = 'Deducts from balance'

interface TypeDraft {
  name: string
  deducts: boolean
}

const NEW_TYPE: TypeDraft = { name: '', deducts: true }

const isLive = ({ archivedAt }: LeaveTypeRecord) => archivedAt === undefined

const holds = (type: LeaveTypeRecord, { name, deducts }: TypeDraft) =>
  isSameName(type.name, name) && type.deductsFromBalance === deducts

interface TypeProps {
  communityId: string
  type: LeaveTypeRecord
}

function TypeEditor({
  communityId,
  type,
  input,
  onClose,
}: TypeProps & { input: Ref<HTMLInputElement>; onClose(): void }) {
  const setLeaveType = useTimeApi((api) => api.setLeaveType)
  const { draft, edit } = useEdits<TypeDraft>({ name: type.name, deducts: type.deductsFromBalance }, () =>
    write.clear(),
  )
  const write = useConfirmedWrite({
    frameType: 'leave-type-set',
    ref: communityId,
    current: type,
    send: ({ name, deducts }: TypeDraft) => setLeaveType(communityId, name.trim(), deducts, type.id),
    landed: holds,
    onLanded: onClose,
  })
  const close = useStable(onClose)
  const landedLate = write.status === 'failed' && holds(type, draft)
  useEffect(() => void (landedLate && close()), [landedLate, close])

  const changed = draft.name.trim() !== '' && !holds(type, draft)
  function closeOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape' || isComposing(event)) return
    event.preventDefault() // or the settings close too
    if (!write.busy) onClose()
  }
  return (
    <div className={styles.stack}>
      <InlineForm onSave={() => changed && write.start(draft)} onKeyDown={closeOnEscape}>
        <Field
          ref={input}
          labelHidden
          label={`Name for ${type.name}`}
          className={styles.typeName}
          maxLength={MAX_LEAVE_TYPE_NAME_LEN}
          readOnly={write.busy}
          value={draft.name}
          onChange={({ target }) => edit({ name: target.value })}
        />
        <Toggle checked={draft.deducts} disabled={write.busy} onChange={(deducts) => edit({ deducts })}>
          {DEDUCTS}
        </Toggle>
        <Button type="button" variant="ghost" unavailable={write.busy} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" disabled={!changed && !write.busy} unavailable={write.locked}>
          {write.busy ? 'Saving…' : 'Save'}
        </Button>
      </InlineForm>
      {draft.deducts !== type.deductsFromBalance && (
        <p className="field-note">
          Only leave approved from now on is affected. Leave already approved stays charged the way it was.
        </p>
      )}
      <ErrorLine>{write.status === 'failed' && FAILED}</ErrorLine>
    </div>
  )
}

function LeaveTypeRow({ communityId, type }: TypeProps) {
  const archiveLeaveType = useTimeApi((api) => api.archiveLeaveType)
  const [confirm, online] = [useConfirm(), useOnline()]
  const [editing, setEditing] = useState(false)
  const { fieldRef, triggerRef: editButton } = useInlineEditorFocus(editing)

  const archive = useStable(() => online && archiveLeaveType(communityId, type.id))
  async function askToArchive() {
    const body =
      'Members can no longer ask for it. Requests already made keep it. You can add a type with this name again later.'
    if (await confirm({ title: `Archive ${isolate(type.name)}?`, body, confirmLabel: 'Archive' })) archive()
  }
  if (editing)
    return <TypeEditor communityId={communityId} type={type} input={fieldRef} onClose={() => setEditing(false)} />
  return (
    <div className={styles.line}>
      <div className={styles.named}>
        <bdi>{type.name}</bdi>
        <SettingsChip>{type.deductsFromBalance ? DEDUCTS : 'Does not deduct'}</SettingsChip>
      </div>
      <Button
        ref={editButton}
        type="button"
        variant="ghost"
        className="small"
        aria-label={`Edit ${type.name}`}
        onClick={() => setEditing(true)}
      >
        <Pencil className="icon xs" aria-hidden />
        Edit
      </Button>
      <Button
        type="button"
        variant="ghost-danger"
        className="small"
        aria-label={`Archive ${type.name}`}
        unavailable={!online}
        onClick={askToArchive}
      >
        <Archive className="icon xs" aria-hidden />
        Archive
      </Button>
    </div>
  )
}

interface TypesProps {
  communityId: string
  types: readonly LeaveTypeRecord[] | undefined
}

function NewTypeForm({ communityId, types }: TypesProps) {
  const setLeaveType = useTimeApi((api) => api.setLeaveType)
  const [draft, setDraft] = useState(NEW_TYPE)
  const input = useRef<HTMLInputElement>(null)
  const write = useConfirmedWrite({
    frameType: 'leave-type-set',
    ref: communityId,
    current: types,
    send: ({ name, deducts }: TypeDraft & { knownIds: string[] }) => setLeaveType(communityId, name, deducts),
    landed: (now = [], { name, knownIds }) =>
      now.some((type) => isLive(type) && isSameName(type.name, name) && !knownIds.includes(type.id)),
    onLanded() {
      setDraft(NEW_TYPE)
      focusUnlessWriting(input.current)
    },
  })
  const name = draft.name.trim()
  const add = () => name && types && write.start({ ...draft, name, knownIds: types.filter(isLive).map(({ id }) => id) })
  return (
    <>
      <InlineForm onSave={add}>
        <Field
          ref={input}
          labelHidden
          label="New leave type name"
          placeholder="Vacation"
          className={styles.typeName}
          maxLength={MAX_LEAVE_TYPE_NAME_LEN}
          readOnly={write.busy}
          value={draft.name}
          onChange={({ target }) => {
            setDraft({ ...draft, name: target.value })
            write.clear()
          }}
        />
        <Toggle checked={draft.deducts} onChange={(deducts) => setDraft({ ...draft, deducts })}>
          {DEDUCTS}
        </Toggle>
        <Button type="submit" disabled={!name || !types} unavailable={write.locked}>
          <Plus className="icon s" aria-hidden />
          {write.busy ? 'Adding…' : 'Add type'}
        </Button>
      </InlineForm>
      <ErrorLine>{write.status === 'failed' && FAILED}</ErrorLine>
    </>
  )
}

export function LeaveTypes({ communityId, types, reads }: TypesProps & { reads: TimeReads }) {
  const [live = [], archived = []] = [types?.filter(isLive), types?.filter((type) => !isLive(type))]
  return (
    <div className={styles.stack}>
      {!types && (
        <LoadNote
          failed={reads.timedOut}
          loading="Loading…"
          failure="The leave types did not load."
          onRetry={reads.retry}
        />
      )}
      {types && live.length === 0 && <p className="field-note">No leave types yet.</p>}
      {live.length > 0 && (
        <ul className={styles.list} aria-label="Leave types">
          {live.map((type) => (
            <li key={type.id}>
              <LeaveTypeRow communityId={communityId} type={type} />
            </li>
          ))}
        </ul>
      )}
      {archived.length > 0 && (
        <details className={styles.archived}>
          <summary>{archived.length} archived</summary>
          <ul className={styles.list}>
            {archived.map(({ id, name }) => (
              <li key={id} className={styles.named}>
                <bdi>{name}</bdi>
                <SettingsChip>Archived</SettingsChip>
              </li>
            ))}
          </ul>
        </details>
      )}
      <NewTypeForm communityId={communityId} types={types} />
    </div>
  )
}
