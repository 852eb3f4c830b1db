import type { LucideIcon } from 'lucide-react'
import Eye from 'lucide-react/icons/eye'
import EyeOff from 'lucide-react/icons/eye-off'
import Maximize2 from 'lucide-react/icons/maximize-2'
import MonitorSpeaker from 'lucide-react/icons/monitor-speaker'
import PictureInPicture2 from 'lucide-react/icons/picture-in-picture-2'
import Pin from 'lucide-react/icons/pin'
import PinOff from 'lucide-react/icons/pin-off'
import RotateCcw from 'lucide-react/icons/rotate-ccw'
import Volume2 from 'lucide-react/icons/volume-2'
import VolumeX from 'lucide-react/icons/volume-x'
import { MAX_PEER_GAIN } from '../../../domains/calls/index.ts'
import type { PeerAudio } from '../../../ground/prefs/index.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { useStore } from '../../../ground/state/store.ts'
import { ContextMenu, MenuItem, MenuSeparator, MenuTitle, type PopoverProps } from '../../../ground/ui/overlay/index.ts'
import { shownVideo } from '../arrangement.ts'
import { GAIN_STEP, VolumeRow } from '../controls/Volume.tsx'
import type { CallTile } from '../tiles.ts'
import { useCallView } from '../view.ts'
import { usePeerAudio } from './MemberSound.tsx'

interface TileContextMenuProps extends PopoverProps {
  tile: CallTile
  onFullscreen(): void
}

export function TileContextMenu({ tile, onFullscreen, ...popover }: TileContextMenuProps) {
  const { arrangement, popout, pin, toggleVideo } = useCallView()
  const now = useStore(arrangement)
  const pinned = now.pinned === tile.id
  const hidden = now.hiddenVideos.includes(tile.id)
  const poppedOut = useStore(popout.activeId) === tile.id
  const canPopOut = popout.supported && shownVideo(tile, now) !== null
  return (
    <ContextMenu {...popover} aria-label={`Options for ${tile.name}`} menuRevision={canPopOut}>
      <MenuTitle>{tile.name}</MenuTitle>
      <SoundItems pid={tile.pid} />
      <MenuSeparator />
      <MenuItem icon={pinned ? PinOff : Pin} onSelect={() => pin(pinned ? null : tile.id)}>
        {pinned ? 'Unpin' : 'Pin to speaker view'}
      </MenuItem>
      <MenuItem icon={hidden ? Eye : EyeOff} onSelect={() => toggleVideo(tile.id)}>
        {hidden ? 'Show video' : 'Hide video'}
      </MenuItem>
      <MenuItem icon={Maximize2} onSelect={onFullscreen}>
        Full screen
      </MenuItem>
      {canPopOut && (
        <MenuItem icon={PictureInPicture2} onSelect={() => void popout.toggle(tile.id, tile.videoTrack, tile.name)}>
          {poppedOut ? 'Close pop-out' : 'Pop out video'}
        </MenuItem>
      )}
    </ContextMenu>
  )
}

function SoundItems({ pid }: { pid: string }) {
  const { room } = useCallView().engine
  const { setPeerAudioFor, getAudioKind } = room.peerAudio.get()
  const audio = usePeerAudio(pid)
  const change = (changes: Partial<PeerAudio>) => setPeerAudioFor(pid, changes)
  const sharesSound = useSelected(room.state, ({ participants }) =>
    participants
      .get(pid)
      ?.stream?.getAudioTracks()
      .some((track) => getAudioKind(pid, track) === 'screen'),
  )
  const gainRow = (field: 'voice' | 'stream', label: string, icon: LucideIcon) => (
    <VolumeRow
      icon={icon}
      label={label}
      value={audio[field]}
      max={MAX_PEER_GAIN}
      step={GAIN_STEP}
      disabled={audio.muted}
      onChange={(gain) => change({ [field]: gain })}
    />
  )
  return (
    <>
      {gainRow('voice', 'Voice', Volume2)}
      {sharesSound && gainRow('stream', 'Stream', MonitorSpeaker)}
      <MenuSeparator />
      <MenuItem keepOpen icon={audio.muted ? Volume2 : VolumeX} onSelect={() => change({ muted: !audio.muted })}>
        {audio.muted ? 'Unmute for me' : 'Mute for me'}
      </MenuItem>
      <MenuItem keepOpen icon={RotateCcw} onSelect={() => change({ voice: 1, stream: 1, muted: false })}>
        Reset volume
      </MenuItem>
    </>
  )
}
