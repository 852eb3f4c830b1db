import { isolate } from '../../../shared/bidi.ts'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { useProfileViewer } from './profile-viewer.ts'

/** A friend's picture in a row, and the way to their profile. It is a button: draw it beside a `RowButton`, not in it. */
export function FriendAvatar({ friend, presenceLive }: { friend: FriendRecord; presenceLive: boolean }) {
  const { openProfile } = useProfileViewer()
  const label = `View ${isolate(friend.displayName)}'s profile`
  return (
    <button type="button" className="avatar bare" title={label} aria-label={label} onClick={() => openProfile(friend)}>
      <Avatar
        name={friend.displayName}
        avatarUrl={friend.avatarUrl}
        accent={resolveAvatarGrad(friend.avatarAccent, friend.userId)}
        status={presenceLive ? friend.status : undefined}
        mobile={friend.mobile}
      />
    </button>
  )
}
