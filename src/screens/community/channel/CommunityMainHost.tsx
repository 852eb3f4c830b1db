import { memo } from 'react'
import { useChannelPerms, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { CommunityNoChannels } from '../../../ground/ui/panes/index.ts'
import { CalendarPage } from '../../calendar/index.ts'
import type { CommunityScreenProps } from '../host-props.ts'
import { ChannelViewHost } from './ChannelViewHost.tsx'

/** The community's calendar, the open channel, or the note that there is none. */
export const CommunityMainHost = memo(function CommunityMainHost(props: CommunityScreenProps) {
  const { community, channel, self } = props
  const activeEventCall = props.call?.activeEventCall
  const { canManageChannels } = useChannelPerms(community.id)
  const createChannel = useCommunitiesApi((api) => api.createChannel)

  if (props.calendarOpen) return <CalendarPage key={community.id} {...{ community, self, activeEventCall }} />
  if (channel)
    return <ChannelViewHost {...{ community, channel, activeEventCall }} selfId={self.id} selfName={self.displayName} />
  return (
    <CommunityNoChannels
      canManage={canManageChannels}
      onCreate={() => createChannel(community.id, 'text', 'general')}
    />
  )
})
