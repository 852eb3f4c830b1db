import Check from 'lucide-react/icons/check'
import { type FormEvent, useId, useState } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { MAX_GROUP_NAME_LEN } from '../../../shared/limits.ts'
import { Button, classNames, Field } from '../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import { LongList } from '../../ground/ui/rows/index.ts'
import styles from './MemberPicker.module.css'

const NAME_LABEL = 'Group name (optional)'
const idOf = ({ userId }: FriendRecord) => userId

interface MemberPickerProps {
  title: string
  friends: readonly FriendRecord[]
  /** The ids of those who are in already, and can't be taken out. */
  locked?: readonly string[]
  withName?: boolean
  confirmLabel: string
  /** The locked come first, then the others as they were picked. */
  onConfirm(ids: string[], name?: string): void
  onCancel(): void
}

export function MemberPicker(props: MemberPickerProps) {
  const { title, friends, locked = [], withName = false, confirmLabel, onConfirm, onCancel } = props
  const formId = useId()
  const [name, setName] = useState('')
  const [toggled, setToggled] = useState<readonly string[]>([])
  // Someone can leave the list while the dialog is open; what can't be seen isn't picked.
  const picked = toggled.filter((id) => friends.some(({ userId }) => userId === id))

  const toggle = (id: string) => setToggled(picked.includes(id) ? picked.filter((one) => one !== id) : [...picked, id])
  const confirm = (event: FormEvent) => {
    event.preventDefault()
    if (picked.length > 0) onConfirm([...locked, ...picked], name.trim() || undefined)
  }

  return (
    <Modal className={classNames('w2', styles.picker)} title={title} ariaLabel={title} onClose={onCancel}>
      <form id={formId} className={styles.form} onSubmit={confirm}>
        {withName && (
          <Field
            className={styles.name}
            label={NAME_LABEL}
            labelHidden
            placeholder={NAME_LABEL}
            maxLength={MAX_GROUP_NAME_LEN}
            autoComplete="off"
            autoFocus
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        )}
        {friends.length === 0 ? (
          <p className={styles.nobody}>No friends to add.</p>
        ) : (
          <LongList label="Friends" className={styles.friends} rows={friends} keyOf={idOf}>
            {(friend) => (
              <FriendToggle
                friend={friend}
                locked={locked.includes(friend.userId)}
                picked={picked.includes(friend.userId)}
                onToggle={() => toggle(friend.userId)}
              />
            )}
          </LongList>
        )}
      </form>
      <footer>
        <Button type="button" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" form={formId} variant="primary" disabled={picked.length === 0}>
          {confirmLabel}
        </Button>
      </footer>
    </Modal>
  )
}

interface FriendToggleProps {
  friend: FriendRecord
  locked: boolean
  picked: boolean
  onToggle(): void
}

function FriendToggle({ friend, locked, picked, onToggle }: FriendToggleProps) {
  const { userId, displayName, avatarUrl, avatarAccent } = friend
  return (
    <button
      type="button"
      className={classNames('row', styles.friend)}
      aria-pressed={locked || picked}
      aria-disabled={locked || undefined}
      title={locked ? `${isolate(displayName)} (already included)` : undefined}
      onClick={locked ? undefined : onToggle}
    >
      <Avatar name={displayName} size={32} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, userId)} />
      <span className="name cut grow">{displayName}</span>
      <span className={styles.tick}>{(locked || picked) && <Check className="icon" aria-hidden />}</span>
    </button>
  )
}
