import { type SyntheticEvent, useId, useState } from 'react'
import { MAX_CHANNEL_NAME_LEN, MAX_CHANNEL_TOPIC_LEN } from '../../../../shared/limits.ts'
import { AI_POSTS_HINT, AI_POSTS_LABEL } from '../../../domains/ai/index.ts'
import {
  type ChannelRecord,
  type CommunityRecord,
  changedFields,
  useChannelPerms,
  useCommunitiesApi,
} from '../../../domains/communities/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { pick } from '../../../ground/state/source.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { SettingsRow } from '../../../ground/ui/rows/index.ts'
import { ChannelIcon } from '../overrides/ChannelIcon.tsx'
import heading from '../overrides/channel-title.module.css'
import styles from './ChannelSettings.module.css'
import { DeleteChannel } from './DeleteChannel.tsx'

interface ChannelSettingsProps {
  community: CommunityRecord
  channel: ChannelRecord
  onClose(): void
  onDeleted(): void
}

export function ChannelSettings({ community, channel, onClose, onDeleted }: ChannelSettingsProps) {
  const { canManageChannels } = useChannelPerms(community.id)
  const offersAi = useConnectionApi(({ features }) => features.aiSettings)
  const setAiPosts = useCommunitiesApi((api) => api.setChannelAiPosts)
  return (
    <Modal className={`w2 ${styles.dialog}`} ariaLabel={`Settings for ${channel.name}`} onClose={onClose}>
      <header>
        <h2 className={heading.title}>
          <ChannelIcon kind={channel.kind} />
          <span className="cut">{channel.name}</span> — settings
        </h2>
      </header>
      <NameAndTopic communityId={community.id} channel={channel} editable={canManageChannels} onSaved={onClose} />
      {offersAi && channel.kind === 'text' && (
        <div className={styles.ai}>
          <SettingsRow
            label={AI_POSTS_LABEL}
            hint={AI_POSTS_HINT}
            checked={channel.aiPosts === true}
            disabled={!canManageChannels}
            onChange={(allow) => setAiPosts(community.id, channel.id, allow)}
          />
        </div>
      )}
      {canManageChannels && <DeleteChannel community={community} channel={channel} onDeleted={onDeleted} />}
    </Modal>
  )
}

/** Follows the text, which others may change, for as long as nothing else is typed over it. */
function useTypedOver(stored: string) {
  const [typed, setTyped] = useState<string | null>(null)
  if (typed === stored) setTyped(null)
  return [typed ?? stored, setTyped] as const
}

interface NameAndTopicProps {
  communityId: string
  channel: ChannelRecord
  editable: boolean
  onSaved(): void
}

function NameAndTopic({ communityId, channel, editable, onSaved }: NameAndTopicProps) {
  const { updateChannel, expected } = useCommunitiesApi(pick('updateChannel', 'expected'))
  const topicId = useId()
  const record = { name: channel.name, topic: channel.topic ?? '' }
  const ids = { communityId, channelId: channel.id }
  const { name: storedName, topic: storedTopic = '' } = expected({ type: 'channel-update', ...ids, ...record })
  const stored = { name: storedName, topic: storedTopic }
  const [name, setName] = useTypedOver(stored.name)
  const [topic, setTopic] = useTypedOver(stored.topic)
  const changes = changedFields(stored, { name: name.trim() || stored.name, topic })
  const dirty = Object.keys(changes).length > 0

  const save = (event: SyntheticEvent) => {
    event.preventDefault()
    if (!editable || !dirty) return
    updateChannel(communityId, channel.id, changes)
    onSaved()
  }

  return (
    <form className={styles.form} onSubmit={save}>
      <Field
        label="Channel name"
        value={name}
        placeholder={stored.name}
        maxLength={MAX_CHANNEL_NAME_LEN}
        disabled={!editable}
        autoFocus
        onChange={(event) => setName(event.target.value)}
      />
      <div className="field">
        <label htmlFor={topicId}>Topic</label>
        <textarea
          id={topicId}
          className="input"
          dir="auto"
          rows={2}
          value={topic}
          placeholder="What’s this channel about?"
          maxLength={MAX_CHANNEL_TOPIC_LEN}
          disabled={!editable}
          onChange={(event) => setTopic(event.target.value)}
        />
      </div>
      {editable && (
        <Button type="submit" variant="primary" disabled={!dirty}>
          Save changes
        </Button>
      )}
    </form>
  )
}
