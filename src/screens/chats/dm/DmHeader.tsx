import Phone from 'lucide-react/icons/phone'
import UserPlus from 'lucide-react/icons/user-plus'
import Video from 'lucide-react/icons/video'
import X from 'lucide-react/icons/x'
import type { FriendRecord } from '../../../../shared/frames/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { FriendAvatar, useRosterSubLabel } from '../../../widgets/people/index.ts'
import styles from './DmHeader.module.css'

export interface DmHeaderProps {
  friend: FriendRecord
  /** Without it nothing is said about who is online. */
  presenceLive: boolean
  typing: boolean
  onCall?(kind: 'voice' | 'video'): void
  onAddPeople?(): void
  onClose?(): void
}

export function DmHeader({ friend, presenceLive, typing, onCall, onAddPeople, onClose }: DmHeaderProps) {
  const name = friend.displayName
  const presence = useRosterSubLabel(friend, presenceLive)
  return (
    <header className={styles.header}>
      <FriendAvatar friend={friend} presenceLive={presenceLive} />
      <div className={styles.who}>
        <h2 className={classNames('cut', styles.name)}>{name}</h2>
        <p className={classNames('cut', styles.subline)}>{typing ? <span aria-hidden>typing…</span> : presence}</p>
      </div>
      {onCall && <IconButton icon={Phone} label={`Call ${name}`} onClick={() => onCall('voice')} />}
      {onCall && <IconButton icon={Video} label={`Video call ${name}`} onClick={() => onCall('video')} />}
      {onAddPeople && (
        <IconButton
          icon={UserPlus}
          label={`Start a group with ${name}`}
          title="Add people to a group"
          onClick={onAddPeople}
        />
      )}
      {onClose && <IconButton icon={X} label="Close conversation" title="Close" onClick={() => onClose()} />}
    </header>
  )
}
