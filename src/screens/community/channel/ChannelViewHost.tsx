import { memo, useEffect, useRef } from 'react'
import type { ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import { type ActiveEventCall, useEventsApi } from '../../../domains/calendar/index.ts'
import { useMembersOpen } from '../../../domains/navigation/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { usePaneSize } from '../../../ground/ui/panes/index.ts'
import { UpcomingEventStrip } from '../../../widgets/events/index.ts'
import { CommunityMemberList } from '../../../widgets/people/index.ts'
import { AiCards, useAiDraftBanner } from '../../../widgets/thread/index.ts'
import { useAuthors } from './authors.ts'
import styles from './Channel.module.css'
import { ChannelView } from './ChannelView.tsx'

interface ChannelViewHostProps {
  community: CommunityRecord
  channel: ChannelRecord
  selfId: string
  selfName: string
  activeEventCall?: ActiveEventCall | null
}

/** The channel and the member list beside it. It holds what stays while one moves between channels. */
export const ChannelViewHost = memo(function ChannelViewHost(props: ChannelViewHostProps) {
  const { community, channel, selfId, selfName, activeEventCall } = props
  const { membersOpen, toggleMembers, closeMembers } = useMembersOpen()
  const area = useRef<HTMLDivElement>(null)
  const { width, seam } = usePaneSize('memberList', area, { onCollapse: closeMembers })
  const authors = useAuthors(community, selfId, selfName)
  const aiDrafts = useAiDraftBanner({ kind: 'channel', communityId: community.id, channelId: channel.id })

  const requestCommunityEvents = useEventsApi((api) => api.requestCommunityEvents)
  useEffect(() => void requestCommunityEvents(community.id), [community.id, requestCommunityEvents])

  const hideMembers = useStable(() => {
    closeMembers()
    area.current?.querySelector<HTMLElement>('[data-members-toggle]')?.focus()
  })

  return (
    <div ref={area} className={styles.area}>
      <ChannelView
        key={channel.id}
        {...{ community, channel, selfId, authors, membersOpen }}
        membersSqueezed={width === null}
        onToggleMembers={toggleMembers}
        banner={
          <>
            <UpcomingEventStrip communityId={community.id} activeEventCall={activeEventCall} />
            <AiCards>{aiDrafts}</AiCards>
          </>
        }
      />
      {membersOpen && width !== null && (
        <CommunityMemberList key={community.id} {...{ community, selfId, width, seam }} onClose={hideMembers} />
      )}
    </div>
  )
})
