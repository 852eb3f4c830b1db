import { Activity, memo, useEffect, useState } from 'react'
import {
  type CommunitySettingsTarget,
  registerCommunitySettingsOpener,
  useCommunitiesApi,
} from '../../../domains/communities/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { LazyIsland } from '../../../ground/ui/panes/index.ts'
import { ChannelPermissionsEditor, ChannelSettings, CommunitySettingsPage } from '../../community-settings/index.ts'
import type { CommunityScreenProps } from '../host-props.ts'
import { CommunitySidebar } from './CommunitySidebar.tsx'

export interface SidebarHostProps extends CommunityScreenProps {
  onOpenCalendar(communityId: string): void
  onSelectChannel(communityId: string, channelId: string): void
  onReturnToCall(): void
  onLeaveCall(): void
  /** The community was just created here: its settings open once, at the invites. */
  popInvites: boolean
  onInvitesPopped(): void
  onLeftCommunity(): void
  /** A call is in front of the home screen. */
  showingCall: boolean
}

type Overlay = (
  | ({ kind: 'community-settings' } & CommunitySettingsTarget)
  | { kind: 'channel-settings' | 'channel-perms'; channelId: string }
) & { isAside?: boolean }

/** No overlay, menu or half-typed name carries over to another community. */
export const CommunitySidebarHost = memo(function CommunitySidebarHost(props: SidebarHostProps) {
  return <OneCommunity key={props.community.id} {...props} />
})

function OneCommunity(props: SidebarHostProps) {
  const { community, call, popInvites, showingCall } = props
  const leaveCommunity = useCommunitiesApi((api) => api.leaveCommunity)
  const [overlay, setOverlay] = useState<Overlay>()
  // Or the dialog would open by itself when a hidden channel is shown again.
  if (overlay && 'channelId' in overlay && !community.channels.some(({ id }) => id === overlay.channelId))
    setOverlay(undefined)
  const openSettings = useStable((target: CommunitySettingsTarget) =>
    setOverlay({ ...target, kind: 'community-settings' }),
  )
  const onInvitesPopped = useStable(props.onInvitesPopped)

  // An answered call isn't left behind what was open, and nothing that was typed there is lost.
  useEffect(() => setOverlay((open) => open && { ...open, isAside: showingCall }), [showingCall])
  useEffect(() => registerCommunitySettingsOpener(community.id, openSettings), [community.id, openSettings])
  useEffect(() => {
    if (!popInvites) return
    openSettings({ tab: 'invites' })
    onInvitesPopped()
  }, [popInvites, openSettings, onInvitesPopped])

  function leave() {
    leaveCommunity(community.id)
    props.onLeftCommunity()
  }

  return (
    <>
      <CommunitySidebar
        community={community}
        self={props.self}
        selectedChannelId={props.calendarOpen ? undefined : props.channel?.id}
        calendarOpen={props.calendarOpen}
        currentVoiceChannelId={call?.voiceChannel?.communityId === community.id ? call.voiceChannel.channelId : null}
        onSelectChannel={(channelId) => props.onSelectChannel(community.id, channelId)}
        onOpenCalendar={() => props.onOpenCalendar(community.id)}
        onOpenSettings={(tab) => openSettings({ tab })}
        onOpenChannelSettings={({ id }) => setOverlay({ kind: 'channel-settings', channelId: id })}
        onEditChannelPermissions={({ id }) => setOverlay({ kind: 'channel-perms', channelId: id })}
        onJoinVoice={call ? (channel) => call.joinVoiceChannel(community, channel) : undefined}
        onLeaveVoice={props.onLeaveCall}
        onOpenCall={props.onReturnToCall}
        onLeave={leave}
      />
      {overlay && (
        <Activity mode={overlay.isAside ? 'hidden' : 'visible'}>
          <OpenOverlay {...props} overlay={overlay} onClear={() => setOverlay(undefined)} />
        </Activity>
      )}
    </>
  )
}

function OpenOverlay({
  overlay,
  onClear,
  community,
  self,
  ...root
}: SidebarHostProps & { overlay: Overlay; onClear(): void }) {
  const clearThen = (next?: () => void) => () => {
    onClear()
    next?.()
  }

  if (overlay.kind === 'community-settings') {
    const close = clearThen(overlay.onReturn)
    return (
      <LazyIsland key={`${overlay.tab}|${overlay.jump ?? ''}`} onFail={close}>
        <CommunitySettingsPage
          community={community}
          selfId={self.id}
          initialTab={overlay.tab}
          initialJump={overlay.jump}
          onClose={close}
          onDeleted={clearThen(root.onLeftCommunity)}
          onOpenCalendar={clearThen(() => root.onOpenCalendar(community.id))}
        />
      </LazyIsland>
    )
  }

  const channel = community.channels.find(({ id }) => id === overlay.channelId)
  if (!channel) return null
  return (
    <LazyIsland key={channel.id} onFail={onClear}>
      {overlay.kind === 'channel-perms' ? (
        <ChannelPermissionsEditor community={community} channel={channel} selfId={self.id} onClose={onClear} />
      ) : (
        <ChannelSettings community={community} channel={channel} onClose={onClear} onDeleted={onClear} />
      )}
    </LazyIsland>
  )
}
