import type { LucideIcon } from 'lucide-react'
import Hand from 'lucide-react/icons/hand'
import Mic from 'lucide-react/icons/mic'
import MicOff from 'lucide-react/icons/mic-off'
import ScreenShare from 'lucide-react/icons/screen-share'
import Video from 'lucide-react/icons/video'
import VideoOff from 'lucide-react/icons/video-off'
import Volume2 from 'lucide-react/icons/volume-2'
import VolumeX from 'lucide-react/icons/volume-x'
import { memo } from 'react'
import { MAX_PEER_GAIN } from '../../../domains/calls/index.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { Avatar } from '../../../ground/ui/identity/index.ts'
import { GAIN_STEP, VolumeSlider } from '../controls/Volume.tsx'
import { usePeerAudio } from '../tile/MemberSound.tsx'
import { useHandUp } from '../tile/ParticipantTile.tsx'
import type { CallTile } from '../tiles.ts'
import { useCallView } from '../view.ts'
import styles from './SidePanel.module.css'

export function PeoplePanel() {
  const people = useSelected(useCallView().tiles, (all) => all.filter(({ isScreen }) => !isScreen))
  return (
    <ul aria-label="People in the call" className={styles.people}>
      {people.map((person) => (
        <PersonRow key={person.id} person={person} />
      ))}
    </ul>
  )
}

const PersonRow = memo(function PersonRow({ person }: { person: CallTile }) {
  const { name, isSelf, micOff, videoOff } = person
  const handUp = useHandUp(person)
  const sharing = useSelected(
    useCallView().engine.share.state,
    (own) => (isSelf ? own.screenStream : person.sharing) !== null,
  )
  return (
    <li>
      <Avatar name={name} size={32} avatarUrl={person.avatarUrl} accent={person.accent} />
      <div className="grow">
        <div className={styles.name}>
          <span className="cut" title={name}>
            {name}
          </span>
          {isSelf && ' (you)'}
        </div>
        {!isSelf && <Voice person={person} />}
      </div>
      <span className={styles.states}>
        {handUp && <StateIcon icon={Hand} label="Hand raised" tone="raised" />}
        {sharing && <StateIcon icon={ScreenShare} label="Sharing screen" tone="live" />}
        {micOff ? (
          <StateIcon icon={MicOff} label="Microphone off" tone="muted" />
        ) : (
          <StateIcon icon={Mic} label="Microphone on" />
        )}
        {videoOff ? (
          <StateIcon icon={VideoOff} label="Camera off" tone="off" />
        ) : (
          <StateIcon icon={Video} label="Camera on" />
        )}
      </span>
    </li>
  )
})

function Voice({ person }: { person: CallTile }) {
  const { setPeerAudioFor } = useCallView().engine.room.peerAudio.get()
  const { voice, muted } = usePeerAudio(person.pid)
  const Icon = muted ? VolumeX : Volume2
  return (
    <div className={styles.voice}>
      <Icon className="icon xs" aria-hidden />
      <VolumeSlider
        label={`Voice volume for ${person.name}`}
        title="Right-click a tile for stream volume & more"
        value={voice}
        max={MAX_PEER_GAIN}
        step={GAIN_STEP}
        disabled={muted}
        onChange={(gain) => setPeerAudioFor(person.pid, { voice: gain })}
      />
    </div>
  )
}

interface StateIconProps {
  icon: LucideIcon
  label: string
  /** A state without a tone is the usual one, and is not announced. */
  tone?: 'raised' | 'live' | 'muted' | 'off'
}

const StateIcon = ({ icon: Icon, label, tone }: StateIconProps) => (
  <span role="img" aria-label={label} aria-hidden={!tone} title={label} data-tone={tone}>
    <Icon className="icon s" aria-hidden />
  </span>
)
