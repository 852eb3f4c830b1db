import Bell from 'lucide-react/icons/bell'
import BellOff from 'lucide-react/icons/bell-off'
import { useState } from 'react'
import { muteUntil, useConversationMute } from '../../../ground/chat/use-conversation-mute.ts'
import { clearMute, getMuteUntil, setMuteUntil } from '../../../ground/prefs/index.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, MenuSeparator, usePopover } from '../../../ground/ui/overlay/index.ts'
import styles from './MuteButton.module.css'
import {
  ALSO_MUTE_CHANNELS_LABEL,
  CHANNEL_PHONE_NOTICE,
  channelsToMute,
  channelsToUnmute,
  MUTE_DURATIONS,
  type MuteScope,
  muteScopeHint,
  muteToggleLabel,
  UNMUTE_WITH_CHANNELS_LABEL,
  unmuteActionLabel,
} from './mutes.ts'

interface MuteButtonProps {
  /** The id that the mute is stored under. */
  conversationId: string
  /** The name of the conversation or community. */
  label?: string
  scope?: MuteScope
  /** A community's text channels. */
  channelIds?: readonly string[]
  small?: boolean
}

export function MuteButton({ conversationId, label, scope = 'conversation', channelIds = [], small }: MuteButtonProps) {
  const { muted, mute, unmute } = useConversationMute(conversationId)
  const menu = usePopover('menu')
  const channels = scope === 'community' ? channelIds : []
  return (
    <>
      <IconButton
        {...menu.trigger}
        small={small}
        icon={muted ? BellOff : Bell}
        label={muteToggleLabel(label, muted)}
        title={muted ? 'Muted — click to manage' : 'Mute notifications'}
        aria-pressed={muted}
      />
      <Menu {...menu.popover} gap={6} className={styles.menu} aria-label="Mute notifications" menuRevision={muted}>
        <p className={styles.hint}>{muteScopeHint(scope, muted)}</p>
        {scope === 'community' && <p className={styles.hint}>{CHANNEL_PHONE_NOTICE}</p>}
        <MenuSeparator />
        {muted ? (
          <UnmuteItems scope={scope} channels={channels} unmute={unmute} />
        ) : (
          <MuteItems channels={channels} mute={mute} />
        )}
      </Menu>
    </>
  )
}

function UnmuteItems({ scope, channels, unmute }: { scope: MuteScope; channels: readonly string[]; unmute(): void }) {
  const mutedChannels = () => channelsToUnmute(channels, getMuteUntil)
  function unmuteAll() {
    unmute()
    for (const id of mutedChannels()) clearMute(id)
  }
  return (
    <>
      <MenuItem onSelect={unmute}>{unmuteActionLabel(scope)}</MenuItem>
      {mutedChannels().length > 0 && <MenuItem onSelect={unmuteAll}>{UNMUTE_WITH_CHANNELS_LABEL}</MenuItem>}
    </>
  )
}

function MuteItems({ channels, mute }: { channels: readonly string[]; mute(durationMs: number): void }) {
  const [withChannels, setWithChannels] = useState(false)
  function muteFor(durationMs: number) {
    mute(durationMs)
    const until = muteUntil(durationMs)
    if (withChannels) for (const id of channelsToMute(channels, getMuteUntil, until)) setMuteUntil(id, until)
  }
  return (
    <>
      {channels.length > 0 && (
        <MenuItem toggle keepOpen checked={withChannels} onSelect={() => setWithChannels(!withChannels)}>
          {ALSO_MUTE_CHANNELS_LABEL}
        </MenuItem>
      )}
      {channels.length > 0 && <MenuSeparator />}
      {MUTE_DURATIONS.map(({ label, ms }) => (
        <MenuItem key={label} onSelect={() => muteFor(ms)}>
          {label}
        </MenuItem>
      ))}
    </>
  )
}
