import Phone from 'lucide-react/icons/phone'
import UserPlus from 'lucide-react/icons/user-plus'
import Video from 'lucide-react/icons/video'
import X from 'lucide-react/icons/x'
import type { PropsWithChildren } from 'react'
import type { FriendRecord } from '../../../../shared/frames/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { FriendAvatar, useRosterSubLabel } from '../../../widgets/people/index.ts'
import { HeaderSeparator, ThreadHeader } from '../../../widgets/thread/index.ts'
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

export function DmHeader({
  friend,
  presenceLive,
  typing,
  onCall,
  onAddPeople,
  onClose,
  children,
}: PropsWithChildren<DmHeaderProps>) {
  const name = friend.displayName
  const presence = useRosterSubLabel(friend, presenceLive)
  return (
    <ThreadHeader>
      <div className={styles.identity}>
        <FriendAvatar friend={friend} presenceLive={presenceLive} />
        <div className={styles.who}>
          <h2 className={classNames('cut', styles.name)}>{name}</h2>
          <p className={classNames('cut', styles.subline)}>{typing ? <span aria-hidden>typing…</span> : presence}</p>
        </div>
      </div>
      {children}
      <HeaderSeparator />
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
    </ThreadHeader>
  )
}
