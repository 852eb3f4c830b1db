import Crown from 'lucide-react/icons/crown'
import Hash from 'lucide-react/icons/hash'
import Lock from 'lucide-react/icons/lock'
import Pencil from 'lucide-react/icons/pencil'
import SlidersHorizontal from 'lucide-react/icons/sliders-horizontal'
import Volume2 from 'lucide-react/icons/volume-2'
import { isolate } from '../../../../shared/bidi.ts'
import { featureOff } from '../../../../shared/communities/features.ts'
import type { ChannelRecord, CommunityRecord, UserRecord } from '../../../../shared/frames/index.ts'
import { useChannelPerms, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad, UnreadBadge } from '../../../ground/ui/identity/index.ts'
import styles from './CommunitySidebar.module.css'
import type { ChannelDrag } from './use-channel-drag.ts'

export const CHANNEL_ICON = { text: Hash, voice: Volume2 }

const NO_PARTICIPANTS: readonly string[] = []

/** The optional ones are absent for a person without the right. */
interface RowProps {
  channel: ChannelRecord
  drag?: ChannelDrag
  onEditSettings?(channel: ChannelRecord): void
  onEditPerms?(channel: ChannelRecord): void
}

export function ChannelRow(props: RowProps & { selected: boolean; onSelect(channelId: string): void }) {
  const { channel } = props
  const tally = useCommunitiesApi((api) => ({
    count: api.channelUnread[channel.id] ?? 0,
    mentions: api.channelMentionUnread[channel.id] ?? 0,
  }))
  return (
    <div className={styles.item}>
      <button
        {...props.drag}
        type="button"
        className={classNames('row', styles.channel, tally.count > 0 && styles.unread)}
        title={channel.topic || `#${isolate(channel.name)}`}
        aria-current={props.selected ? 'page' : undefined}
        onClick={() => props.onSelect(channel.id)}
      >
        <ChannelName channel={channel} />
        <UnreadBadge {...tally} />
      </button>
      <ChannelManageButtons {...props} />
    </div>
  )
}

interface VoiceRowProps extends RowProps {
  community: CommunityRecord
  self: UserRecord
  connected: boolean
  /** Absent where no call can be made. */
  onJoin?(channel: ChannelRecord): void
}

export function VoiceChannelRow(props: VoiceRowProps) {
  const { channel, community, self, drag } = props
  const { canJoinVoice } = useChannelPerms(community.id, channel.id)
  const participants = useCommunitiesApi((api) => api.voiceStates[channel.id] ?? NO_PARTICIPANTS)
  const join = canJoinVoice ? props.onJoin : undefined
  const interactive = Boolean(join || drag)
  const invitation = channel.topic || `${join ? 'Join ' : ''}${isolate(channel.name)}`
  const refusal = featureOff(community.disabledFeatures, 'voice')
    ? 'Voice calls are switched off in this community'
    : "You can't join this voice channel"

  return (
    <>
      <div className={styles.item}>
        <button
          {...drag}
          type="button"
          className={classNames(
            'row',
            styles.channel,
            props.connected && styles.connected,
            !join && styles.still,
            !canJoinVoice && styles.shut,
          )}
          title={canJoinVoice ? invitation : refusal}
          tabIndex={interactive ? 0 : -1}
          aria-disabled={!interactive || undefined}
          onClick={() => join?.(channel)}
        >
          <ChannelName channel={channel} />
          {participants.length > 0 && <span className={styles.count}>{participants.length}</span>}
        </button>
        <ChannelManageButtons {...props} />
      </div>
      {participants.length > 0 && (
        <ul className={styles.inVoice} aria-label={`In ${channel.name}`}>
          {participants.map((userId) => (
            <Participant key={userId} {...{ userId, community, self }} />
          ))}
        </ul>
      )}
    </>
  )
}

function Participant({ userId, community, self }: { userId: string; community: CommunityRecord; self: UserRecord }) {
  const member = useCommunitiesApi((api) => api.communityRosters[community.id]?.[userId])
  const person = userId === self.id ? self : member
  const name = person?.displayName ?? 'Someone'
  return (
    <li>
      <Avatar
        size={20}
        name={name}
        avatarUrl={person?.avatarUrl}
        accent={resolveAvatarGrad(person?.avatarAccent, userId)}
      />
      <span className="cut">{name}</span>
      {community.showOwnerCrown && userId === community.ownerId && (
        <Crown className="icon xs" role="img" aria-label="Owner" />
      )}
      {userId === self.id && <span className="you">You</span>}
    </li>
  )
}

function ChannelName({ channel }: { channel: ChannelRecord }) {
  const Icon = CHANNEL_ICON[channel.kind]
  return (
    <>
      <Icon className="icon" aria-hidden />
      <span className="cut">{channel.name}</span>
      {channel.private && <Lock className="icon xs" role="img" aria-label="Private channel" />}
      <span className="grow" />
    </>
  )
}

/** They lie over the row's end, since a button can't hold buttons. */
const ChannelManageButtons = ({ channel, onEditSettings, onEditPerms }: RowProps) => (
  <span className={styles.tools}>
    {onEditSettings && <IconButton small icon={Pencil} label="Edit channel" onClick={() => onEditSettings(channel)} />}
    {onEditPerms && (
      <IconButton
        small
        icon={SlidersHorizontal}
        label="Edit channel permissions"
        title="Edit permissions"
        onClick={() => onEditPerms(channel)}
      />
    )}
  </span>
)
