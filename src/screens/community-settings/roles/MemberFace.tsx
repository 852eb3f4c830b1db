/*
 * Draws a roster member's avatar, with an accent resolved from both the member's stored accent and
 * the user id.
 */
import type { RosterMember } from '../../../domains/communities/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'

export function MemberFace({ member, size }: { member: RosterMember; size: number }) {
  const { userId, displayName, avatarUrl, avatarAccent } = member
  return (
    <Avatar name={displayName} size={size} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, userId)} />
  )
}
