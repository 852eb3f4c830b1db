import { type ReactNode, useMemo, useState } from 'react'
import { useFriendsApi } from '../domains/friends/index.ts'
import { useConversationMute } from '../ground/chat/use-conversation-mute.ts'
import { useEndWithAccount } from '../ground/state/private-memory.ts'
import { LazyIsland } from '../ground/ui/panes/index.ts'
import { SecretContactRow } from '../screens/secret/index.ts'
import {
  type OnCall,
  ProfileCard,
  type ProfileTarget,
  ProfileViewerProvider,
  ReportModal,
  useFriendActions,
} from '../widgets/people/index.ts'

interface ProfileViewerHostProps {
  selfId: string | null
  openSecret(userId: string): void
  /** Leaves a call that is in front where it is. */
  onMessage(userId: string): void
  onCall?: OnCall
  children: ReactNode
}

/** Lets every screen below open a person's card and the report dialog. The two close independently. */
export function ProfileViewerHost({ openSecret, children, ...host }: ProfileViewerHostProps) {
  const [profileTarget, openProfile] = useState<ProfileTarget | null>(null)
  const [reportTarget, openReport] = useState<ProfileTarget | null>(null)
  const viewer = useMemo(() => ({ openProfile, openReport, openSecret }), [openSecret])

  useEndWithAccount(() => {
    openProfile(null)
    openReport(null)
  })

  return (
    <ProfileViewerProvider value={viewer}>
      {children}
      {profileTarget && (
        <Card {...host} target={profileTarget} onReport={openReport} onClose={() => openProfile(null)} />
      )}
      {reportTarget && <Report target={reportTarget} onClose={() => openReport(null)} />}
    </ProfileViewerProvider>
  )
}

interface CardProps extends Omit<ProfileViewerHostProps, 'openSecret' | 'children'> {
  target: ProfileTarget
  onReport(target: ProfileTarget): void
  onClose(): void
}

function Card({ target, selfId, onMessage, onCall, onReport, onClose }: CardProps) {
  const friend = useFriendsApi(({ friends }) => friends.find(({ userId }) => userId === target.userId))
  const { blockUser, removeFriend } = useFriendActions()
  const { muted, mute, unmute } = useConversationMute(target.userId)

  const closing =
    <Args extends unknown[]>(then: (...args: Args) => unknown) =>
    (...args: Args) => {
      onClose()
      then(...args)
    }
  const dismiss = closing(() => target.onReturn?.())
  const secretRow = (name: string) => <SecretContactRow userId={target.userId} name={name} onOpenChat={onClose} />

  return (
    <LazyIsland onFail={dismiss}>
      <ProfileCard
        userId={target.userId}
        fallback={target}
        selfId={selfId}
        muted={muted}
        secretRow={secretRow}
        onClose={dismiss}
        onMessage={closing(() => onMessage(target.userId))}
        onCall={onCall && closing((kind) => friend && onCall(friend, kind))}
        onMute={muted ? unmute : () => mute(Number.POSITIVE_INFINITY)}
        onBlock={closing(() => blockUser(target))}
        onReport={() => onReport(target)}
        onUnfriend={closing(() => removeFriend(target))}
      />
    </LazyIsland>
  )
}

function Report({ target, onClose }: Pick<CardProps, 'target' | 'onClose'>) {
  const reportUser = useFriendsApi((api) => api.reportUser)
  const submit = (reason: string) => reportUser(target.userId, reason)
  return (
    <LazyIsland onFail={onClose}>
      <ReportModal displayName={target.displayName} onSubmit={submit} onClose={onClose} />
    </LazyIsland>
  )
}
