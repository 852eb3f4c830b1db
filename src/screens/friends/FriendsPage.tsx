import Phone from 'lucide-react/icons/phone'
import UserPlus from 'lucide-react/icons/user-plus'
import X from 'lucide-react/icons/x'
import { memo } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { friendErrorText, useFriendsApi } from '../../domains/friends/index.ts'
import { pick } from '../../ground/state/source.ts'
import { Button, classNames, IconButton } from '../../ground/ui/controls/index.ts'
import { AddFriendPane } from './AddFriendPane.tsx'
import { AllPanel, type FriendListProps, OnlinePanel } from './FriendPanels.tsx'
import styles from './FriendsPage.module.css'
import { FriendsTabs } from './FriendsTabs.tsx'
import { BlockedPanel, PendingPanel } from './RequestPanels.tsx'
import { useAddFriend } from './use-add-friend.ts'
import { panelId, tabId, usePagePlace } from './use-page-place.ts'

interface FriendsPageProps extends FriendListProps {
  self?: Pick<UserRecord, 'username'> | null
  onStartCall?(): void
}

export const FriendsPage = memo(function FriendsPage({ self, onStartCall, ...list }: FriendsPageProps) {
  const { place, litTab, go } = usePagePlace()
  const adding = useAddFriend(() => go('pending'))
  const listsFriends = place === 'online' || place === 'all'

  return (
    <div className={styles.page}>
      <header className="page-head">
        <h1>Friends</h1>
        {onStartCall && listsFriends && (
          <Button variant="ghost" onClick={() => onStartCall()}>
            <Phone className="icon" aria-hidden />
            Start a call
          </Button>
        )}
        <Button
          variant={place === 'add' ? 'neutral' : 'primary'}
          aria-pressed={place === 'add'}
          onClick={() => go('add')}
        >
          <UserPlus className="icon" aria-hidden />
          Add friend
        </Button>
      </header>
      <FriendsTabs place={place} litTab={litTab} onSelect={go} />
      <Refusal />
      {place === 'add' ? (
        <AddFriendPane ownHandle={self?.username} adding={adding} />
      ) : (
        <div
          key={place}
          role="tabpanel"
          id={panelId(place)}
          aria-labelledby={tabId(place)}
          className={classNames('page-body', styles.panel)}
        >
          {place === 'online' && <OnlinePanel {...list} onSeePending={() => go('pending')} />}
          {place === 'all' && <AllPanel {...list} onAdd={() => go('add')} />}
          {place === 'pending' && <PendingPanel />}
          {place === 'blocked' && <BlockedPanel />}
        </div>
      )}
    </div>
  )
})

function Refusal() {
  const { friendError, clearFriendError } = useFriendsApi(pick('friendError', 'clearFriendError'))
  if (!friendError) return null
  return (
    <div role="alert" className={classNames('note error', styles.refusal)}>
      <span>{friendErrorText(friendError)}</span>
      <IconButton icon={X} label="Dismiss" small onClick={clearFriendError} />
    </div>
  )
}
