import { isolate } from '../../../shared/bidi.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import styles from './SeenByRow.module.css'
import type { MessageSender } from './types.ts'

const SEEN_BY_MAX_AVATARS = 8

const seenByLabel = (readers: readonly MessageSender[]) =>
  `Seen by ${readers.map(({ displayName }) => isolate(displayName)).join(', ')}`

/** Not announced: among many people the readers change all the time. */
export function SeenByRow({ members }: { members: readonly MessageSender[] }) {
  const label = seenByLabel(members)
  const others = members.length - SEEN_BY_MAX_AVATARS
  return (
    <div className={`seen-by ${styles.row}`} role="status" aria-live="off" aria-label={label} title={label}>
      Seen by
      <span className={styles.faces} aria-hidden>
        {members.slice(0, SEEN_BY_MAX_AVATARS).map(({ userId, displayName, avatarAccent, avatarUrl }) => (
          <Avatar
            key={userId}
            size={16}
            name={displayName}
            avatarUrl={avatarUrl}
            accent={resolveAvatarGrad(avatarAccent, userId)}
          />
        ))}
      </span>
      {others > 0 && `+${others}`}
    </div>
  )
}
