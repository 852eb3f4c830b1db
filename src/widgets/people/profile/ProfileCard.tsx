/*
 * Draws one person's profile in a modal dialog. It asks the server for the profile and, until one
 * is in the friends store, draws from what the opener passed as `fallback`. `resolveProfileCard`
 * merges both with the relationship and the state of presence into plain values, `useWorkLines`
 * adds the lines about work, and `ProfileCardView` lays it all out. The relationship also decides
 * on the buttons: oneself gets neither actions nor the overflow menu, a blocked person gets the
 * menu alone.
 */
import X from 'lucide-react/icons/x'
import { type ReactNode, useCallback } from 'react'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useRead } from '../../../ground/gateway/reask.ts'
import { useMakesWay } from '../../../ground/state/covered.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { resolveAvatarGrad, useActiveStatus } from '../../../ground/ui/identity/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import type { ProfileTarget } from '../profile-viewer.ts'
import { type FriendReach, ProfileActions } from './ProfileActions.tsx'
import styles from './ProfileCard.module.css'
import { ProfileCardView } from './ProfileCardView.tsx'
import { type OverflowActions, ProfileOverflow } from './ProfileOverflow.tsx'
import { profileRelationship, resolveProfileCard } from './resolve.ts'
import { useWorkLines } from './use-work-lines.ts'

interface ProfileCardProps extends FriendReach, OverflowActions {
  userId: string
  /** Shown until the profile has arrived. */
  fallback: ProfileTarget
  /**
   * Null equals no `userId`, so the card then treats the person as somebody else.
   */
  selfId: string | null
  /** Draws a friend's secret-chat state. */
  secretRow?(name: string): ReactNode
  onClose(): void
}

export function ProfileCard(props: ProfileCardProps) {
  const { userId, fallback, selfId, onClose } = props
  const profile = useProfile(userId, fallback.communityId)
  const relationship = useFriendsApi((lists) => profileRelationship(userId, selfId, lists))
  const presenceKnown = useConnectionApi((api) => api.presenceLive)
  const workLines = useWorkLines(profile, fallback.communityId)
  useActiveStatus((profile ?? fallback).customStatus) // redraws when the status ends
  useMakesWay(onClose)

  // Runs on each render and takes the current time, so the redraw at the end of a custom status is
  // enough to drop its line.
  const card = resolveProfileCard({ profile, fallback, relationship, presenceKnown })
  const isFriend = relationship === 'friend'
  const hasActions = relationship !== 'self' && relationship !== 'blocked'

  return (
    <Modal className={styles.dialog} ariaLabel={`Profile of ${card.displayName}`} onClose={onClose}>
      <ProfileCardView
        {...card}
        {...workLines}
        handle={card.username}
        accent={resolveAvatarGrad(card.avatarAccent, userId)}
        friendQr
        zoomableAvatar
        secretRow={isFriend && props.secretRow?.(card.displayName)}
        heroControls={
          <>
            {relationship !== 'self' && <ProfileOverflow {...props} isFriend={isFriend} />}
            <IconButton icon={X} label="Close" onClick={() => onClose()} />
          </>
        }
        actions={
          hasActions && (
            <ProfileActions {...props} relationship={relationship} name={card.displayName} handle={card.username} />
          )
        }
      />
    </Modal>
  )
}

/** Asks the server; a profile from an earlier opening shows meanwhile. */
function useProfile(userId: string, communityId: string | undefined) {
  // Without `useCallback`, each redraw would hand `useRead` a new function. Now it changes only
  // with the person, the community or the request itself.
  const requestProfile = useFriendsApi((api) => api.requestProfile)
  useRead(useCallback(() => requestProfile(userId, communityId), [requestProfile, userId, communityId]))
  // Profiles are kept by person and not by community, so this one may have been fetched for
  // another community. `useWorkLines` checks for that before it shows anything about work.
  return useFriendsApi((api) => api.profiles[userId])
}
