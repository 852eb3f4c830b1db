import Hash from 'lucide-react/icons/hash'
import Timer from 'lucide-react/icons/timer'
import Users from 'lucide-react/icons/users'
import type { ReactNode } from 'react'
import { describeChannelRetention } from '../../../../shared/communities/features.ts'
import type { ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { HeaderSubline } from '../../../widgets/messages/index.ts'
import { HeaderSeparator, ThreadHeader } from '../../../widgets/thread/index.ts'
import styles from './Channel.module.css'

const TOGGLE_LABEL = 'Toggle member list'
const NO_ROOM = 'No room for the member list — widen the window or narrow the sidebar'

export interface ChannelHeaderProps {
  community: CommunityRecord
  channel: ChannelRecord
  membersOpen: boolean
  /** The member list has no room, whether it is open or not. */
  membersSqueezed: boolean
  onToggleMembers(): void
}

export function ChannelHeader(props: ChannelHeaderProps & { typingText: string; children: ReactNode }) {
  const { community, channel, membersSqueezed, typingText } = props
  return (
    <ThreadHeader>
      <div className={styles.place}>
        <Hash className="icon" aria-hidden />
        <h2 className="cut" title={channel.name}>
          {channel.name}
        </h2>
        {community.channelRetentionDays !== undefined && <RetentionMark days={community.channelRetentionDays} />}
        {(channel.topic || typingText) && (
          <span className={styles.about}>
            <HeaderSeparator />
            <HeaderSubline className={`cut ${styles.topic}`} title={channel.topic} typing={typingText}>
              {channel.topic}
            </HeaderSubline>
          </span>
        )}
      </div>
      {props.children}
      <IconButton
        data-members-toggle=""
        icon={Users}
        label={TOGGLE_LABEL}
        title={membersSqueezed ? NO_ROOM : TOGGLE_LABEL}
        unavailable={membersSqueezed}
        aria-pressed={props.membersOpen && !membersSqueezed}
        onClick={() => props.onToggleMembers()}
      />
    </ThreadHeader>
  )
}

function RetentionMark({ days }: { days: number }) {
  const retention = describeChannelRetention(days)
  const sentence = `Messages older than ${retention} are deleted automatically`
  return (
    <span className={`chip ${styles.retention}`} title={sentence}>
      <Timer className="icon xs" aria-hidden />
      <span aria-hidden>{retention}</span>
      <span className="sr">{sentence}</span>
    </span>
  )
}
