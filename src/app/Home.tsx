import { Activity } from 'react'
import type { UserRecord } from '../../shared/frames/index.ts'
import { useRecordsAt } from '../domains/navigation/index.ts'
import { useStable } from '../ground/state/latest.ts'
import { usePreloadWhenIdle } from '../ground/state/lazy-screen.tsx'
import { useSelected } from '../ground/state/source.ts'
import { ErrorBoundary } from '../ground/ui/panes/index.ts'
import { CallScreen } from '../screens/call/index.ts'
import { DmThreadHost, GroupThreadHost } from '../screens/chats/index.ts'
import { CommunityMainHost, CommunitySidebarHost } from '../screens/community/index.ts'
import { CommunityRail, ConversationsRail, RailColumn } from '../screens/rail/index.ts'
import { SettingsHost } from '../screens/settings/index.ts'
import { railCallFor } from '../widgets/calls/index.ts'
import { CallArea } from './CallArea.tsx'
import { HomeShell } from './shell/Frame.tsx'
import { HomeMainHost } from './shell/HomeMainHost.tsx'
import type { Root } from './use-root.ts'

/** The rails and the main pane. The hosts are memoised, so all that they get here must keep its identity. */
export function Home({ root }: { root: Root }) {
  const { self, nav, selection } = root
  // Messages are kept as drafts. A half-written event or request is not, so a call hides the calendar and doesn't end it.
  const inCalendar = selection.calendarOpen || selection.myCalendarOpen
  usePreloadWhenIdle(DmThreadHost)
  usePreloadWhenIdle(GroupThreadHost)
  usePreloadWhenIdle(SettingsHost)
  usePreloadWhenIdle(CommunitySidebarHost)
  usePreloadWhenIdle(CommunityMainHost)
  usePreloadWhenIdle(CallScreen) // with the code of the call engine, which a ring or the first use then starts at once
  usePreloadWhenIdle(root.notifications) // the audio output
  const communityRail = (
    <CommunityRail
      selectedCommunityId={selection.selectedCommunityId}
      onShowDmHome={nav.navFriends}
      onSelectDm={nav.navFriend}
      onSelectCommunity={nav.navCommunity}
      onNewCommunity={root.overlays.openCreateCommunity}
      onJoinByCode={root.overlays.openJoinInvite}
    />
  )
  return (
    <HomeShell communityRail={self && communityRail} column={self && <Column root={root} self={self} />}>
      {(nav.viewingChat || inCalendar) && (
        <Activity mode={nav.viewingChat ? 'visible' : 'hidden'}>
          <ErrorBoundary resetKey={selection.nav.place}>
            <MainPane root={root} />
          </ErrorBoundary>
        </Activity>
      )}
      {nav.inCall && (
        <ErrorBoundary>
          <CallArea root={root} />
        </ErrorBoundary>
      )}
    </HomeShell>
  )
}

function Column({ root, self }: { root: Root; self: UserRecord }) {
  const { nav, selection, session, overlays } = root
  const call = railCallFor({
    inCall: nav.inCall,
    participantCount: useSelected(session.state, ({ peerCount }) => peerCount),
    minimized: nav.callMinimized,
    openCommunityId: selection.selectedCommunityId,
    voiceCommunityId: root.communityCall.voiceChannel?.communityId,
    onReturn: nav.foregroundCall,
    onLeave: root.leaveCall,
  })
  return (
    <RailColumn
      self={self}
      presence={root.presence}
      call={call}
      onLogout={root.logout}
      onOpenSettings={overlays.openSettings}
      onOpenSearch={overlays.openSearch}
    >
      <ErrorBoundary resetKey={selection.selectedCommunityId}>
        <Rail root={root} self={self} />
      </ErrorBoundary>
    </RailColumn>
  )
}

function Rail({ root, self }: { root: Root; self: UserRecord }) {
  const { nav, selection, session } = root
  const { selectedFriend, selectedGroupId } = selection
  const { community, channel } = useRecordsAt(selection.nav)
  const clearPopInvites = useStable(() => root.setPopInvitesFor(null))

  if (community) {
    return (
      <CommunitySidebarHost
        community={community}
        channel={channel}
        calendarOpen={selection.calendarOpen}
        self={self}
        call={root.communityCall}
        onOpenCalendar={nav.navCalendar}
        onSelectChannel={nav.navChannel}
        onReturnToCall={nav.foregroundCall}
        onLeaveCall={root.leaveCall}
        popInvites={root.popInvitesFor === community.id}
        onInvitesPopped={clearPopInvites}
        onLeftCommunity={selection.showFriends}
        showingCall={nav.showingCall}
      />
    )
  }
  return (
    <ConversationsRail
      self={self}
      showingFriends={nav.viewingChat && selection.nav.place.kind === 'friends'}
      showingCalendar={nav.viewingChat && selection.myCalendarOpen}
      selectedFriend={selectedFriend}
      selectedGroupId={selectedGroupId}
      selectedSecret={selection.selectedSecret}
      openActivity={root.openConvos.activity}
      onShowFriends={nav.navFriends}
      onShowCalendar={nav.navMyCalendar}
      onSelectFriend={nav.navFriend}
      onSelectGroup={nav.navGroup}
      onSelectSecret={nav.navSecret}
      onCloseConvo={selection.closeConvo}
      onNewGroup={root.overlays.openCreateGroup}
      onCall={session.onFriendCall}
    />
  )
}

function MainPane({ root: { self, nav, selection, session, communityCall, overlays, transfers } }: { root: Root }) {
  const { community, channel, group, dmFriend } = useRecordsAt(selection.nav)
  if (self && community) {
    return (
      <CommunityMainHost
        community={community}
        channel={channel}
        calendarOpen={selection.calendarOpen}
        self={self}
        call={communityCall}
      />
    )
  }
  return (
    <HomeMainHost
      self={self}
      myCalendarOpen={selection.myCalendarOpen}
      activeEventCall={communityCall.activeEventCall}
      group={group}
      dmFriend={dmFriend}
      secret={selection.selectedSecret !== null}
      unreadCount={selection.openUnread}
      getFiles={transfers.makeDmFiles}
      selectedFriend={selection.selectedFriend}
      onSelectFriend={nav.navFriend}
      onClose={selection.showFriends}
      onCall={session.onFriendCall}
      onStartCall={session.startCallSolo}
      onJoinDmCall={session.joinDmCall}
      onJoinGroupCall={session.joinGroupCall}
      onAddToGroup={overlays.openAddToGroup}
      onCreateGroupWith={overlays.openCreateGroupWith}
    />
  )
}
