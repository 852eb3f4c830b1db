import Search from 'lucide-react/icons/search'
import X from 'lucide-react/icons/x'
import { type KeyboardEvent, type MouseEvent, useId, useRef, useState } from 'react'
import { MAX_EVENT_INVITEES } from '../../../../shared/time/limits.ts'
import type { Person } from '../../../domains/communities/index.ts'
import { classNames, Field, REPEATABLE, StatusLine } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { isComposing } from '../../../ground/ui/overlay/index.ts'
import styles from './EventInviteePicker.module.css'
import { Note, Tick } from './parts.tsx'

interface PickerProps {
  members: readonly Person[]
  /** May hold people who have left the community. They count toward the limit. */
  selected: ReadonlySet<string>
  loading: boolean
  onToggle(userId: string): void
}

export function EventInviteePicker(props: PickerProps) {
  const { members, selected, loading, onToggle } = props
  const id = useId()
  const searchBox = useRef<HTMLInputElement>(null)
  const [search, setSearch] = useState('')
  const query = search.trim().toLowerCase()
  const matches = members.filter(({ displayName }) => displayName.toLowerCase().includes(query))
  const chips = members.filter(({ userId }) => selected.has(userId))
  const isFull = selected.size >= MAX_EVENT_INVITEES
  const found = matches.length === 0 ? 'No members match' : `${matches.length} of ${members.length} members shown`

  function onSearchKey(event: KeyboardEvent) {
    if (isComposing(event)) return
    if (event.key === 'Enter') event.preventDefault()
    if (event.key !== 'Escape' || !search) return
    event.preventDefault()
    event.stopPropagation()
    setSearch('')
  }

  function removeChip({ currentTarget: chip }: MouseEvent, userId: string) {
    const next = chip.nextElementSibling ?? chip.previousElementSibling ?? searchBox.current
    if (next instanceof HTMLElement) next.focus()
    onToggle(userId)
  }

  return (
    <div className={styles.picker}>
      <Field
        ref={searchBox}
        label="Search members to invite"
        labelHidden
        icon={Search}
        placeholder="Search members"
        aria-controls={id}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
        onKeyDown={onSearchKey}
      />
      {chips.length > 0 && (
        <div className={styles.chips}>
          {chips.map(({ userId, displayName }) => (
            <button
              key={userId}
              type="button"
              className={classNames('bare', styles.chip)}
              aria-label={`Remove ${displayName} from the invitees`}
              onClick={(event) => removeChip(event, userId)}
              {...REPEATABLE}
            >
              <span className="cut">{displayName}</span>
              <X className="icon xs" aria-hidden />
            </button>
          ))}
        </div>
      )}
      <StatusLine unseen>{!loading && query && found}</StatusLine>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset that scrolls jumps to its top as a row comes */}
      <div role="group" id={id} className={styles.list} aria-label="Community members" aria-describedby={`${id}-count`}>
        <Rows {...props} matches={matches} isFull={isFull} />
      </div>
      <p id={`${id}-count`} className="field-note" aria-live="polite">
        {chips.length} of {MAX_EVENT_INVITEES} invited{isFull && ' — that is as many as one event can hold.'}
      </p>
    </div>
  )
}

function Rows({
  members,
  matches,
  selected,
  loading,
  isFull,
  onToggle,
}: PickerProps & { matches: Person[]; isFull: boolean }) {
  if (loading) return <Note>Loading members…</Note>
  if (members.length === 0) return <Note>Nobody else is in this community yet.</Note>
  if (matches.length === 0) return <Note>No members match.</Note>
  return matches.map(({ userId, displayName, avatarAccent, avatarUrl }) => (
    <Tick
      key={userId}
      checked={selected.has(userId)}
      disabled={isFull && !selected.has(userId)}
      onChange={() => onToggle(userId)}
    >
      <Avatar name={displayName} size={22} accent={resolveAvatarGrad(avatarAccent, userId)} avatarUrl={avatarUrl} />
      <span className="cut">{displayName}</span>
    </Tick>
  ))
}
