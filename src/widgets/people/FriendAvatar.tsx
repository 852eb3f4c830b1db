import type { FriendRecord } from '../../../shared/frames/index.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { useOpenProfile } from './profile-viewer.ts'

/** A friend's picture in a row, and the way to their profile. */
export function FriendAvatar({ friend, presenceLive }: { friend: FriendRecord; presenceLive: boolean }) {
  const openProfile = useOpenProfile()
  const avatar = (
    <Avatar
      name={friend.displayName}
      avatarUrl={friend.avatarUrl}
      accent={resolveAvatarGrad(friend.avatarAccent, friend.userId)}
      status={presenceLive ? friend.status : undefined}
      mobile={friend.mobile}
    />
  )
  if (!openProfile) return avatar

  const label = `View ${friend.displayName}'s profile`
  return (
    <button type="button" className="avatar bare" title={label} aria-label={label} onClick={() => openProfile(friend)}>
      {avatar}
    </button>
  )
}
