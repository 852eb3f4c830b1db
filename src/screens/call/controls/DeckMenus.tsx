// The controls of the deck that open something.
import ChevronUp from 'lucide-react/icons/chevron-up'
import Ellipsis from 'lucide-react/icons/ellipsis'
import HeadphoneOff from 'lucide-react/icons/headphone-off'
import Headphones from 'lucide-react/icons/headphones'
import Mic from 'lucide-react/icons/mic'
import MicOff from 'lucide-react/icons/mic-off'
import Settings from 'lucide-react/icons/settings'
import SlidersHorizontal from 'lucide-react/icons/sliders-horizontal'
import Smile from 'lucide-react/icons/smile'
import { useId, useRef, useState } from 'react'
import { deviceOptions, useMediaDevices } from '../../../domains/calls/index.ts'
import { emojiSkinTone } from '../../../ground/prefs/index.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { useStore } from '../../../ground/state/store.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import {
  Menu,
  MenuItem,
  MenuSeparator,
  MenuTitle,
  Popover,
  popoverTriggerAria,
} from '../../../ground/ui/overlay/index.ts'
import { Emoji } from '../../../widgets/emoji/index.ts'
import { quickReactions } from '../../../widgets/messages/index.ts'
import { useCallView } from '../view.ts'
import styles from './Controls.module.css'
import { SettingsPopover } from './SettingsPopover.tsx'
import { percent, VolumeSlider } from './Volume.tsx'

const DECK_GAP = 8
const DECK_DISMISS = { target: 'window' } as const

/** A popover above a whole control, which may have two halves. A menu can lead to the devices and back. */
function useDeckPopover(kind: 'menu' | 'dialog') {
  const id = useId()
  const control = useRef<HTMLSpanElement>(null)
  const [shown, show] = useState<'popover' | 'devices' | null>(null)
  const isOpen = shown === 'popover'
  const onClose = () => show((now) => (now === 'popover' ? null : now))
  return {
    control,
    isOpen,
    trigger: { ...popoverTriggerAria(id, isOpen, kind), onClick: () => show(isOpen ? null : 'popover') },
    popover: {
      id,
      anchor: isOpen ? control.current : null,
      placement: 'top',
      gap: DECK_GAP,
      dismiss: DECK_DISMISS,
      onClose,
    } as const,
    showDevices: () => show('devices'),
    devicesDialog: shown === 'devices' && <SettingsPopover onClose={() => show('popover')} />,
  }
}

export function MicrophoneControl() {
  const { engine, session } = useCallView()
  const micOn = useSelected(engine.media.state, (media) => media.micOn)
  const { micId, onMic } = useSelected(engine.media.voice, ({ devices, onMic }) => ({ micId: devices.micId, onMic }))
  const menu = useDeckPopover('menu')
  const revealed = useMediaDevices(menu.isOpen).mics.filter(({ deviceId }) => deviceId !== '')
  const options = deviceOptions(revealed, 'Microphone', micId)
  return (
    <span ref={menu.control} className={styles.split}>
      <IconButton
        icon={micOn ? Mic : MicOff}
        label={micOn ? 'Mute microphone' : 'Unmute microphone'}
        title={micOn ? 'Mute' : 'Unmute'}
        className={classNames(!micOn && styles.off)}
        onClick={session.toggleMic}
      />
      <IconButton icon={ChevronUp} label="Select microphone" {...menu.trigger} />
      <Menu {...menu.popover} placement="top-start" aria-label="Microphone" menuRevision={options.length}>
        <MenuTitle>Microphone</MenuTitle>
        {options.map(({ value, label }) => (
          <MenuItem key={value} checked={value === micId} onSelect={() => onMic(value)}>
            {label}
          </MenuItem>
        ))}
        <MenuSeparator />
        <MenuItem icon={Settings} onSelect={menu.showDevices}>
          Audio settings…
        </MenuItem>
      </Menu>
      {menu.devicesDialog}
    </span>
  )
}

export function OutputControl() {
  const { engine, session, outputVolume, setOutputVolume } = useCallView()
  const deafened = useSelected(engine.media.state, (media) => media.deafened)
  const volume = useStore(outputVolume)
  const slider = useDeckPopover('dialog')
  const label = 'Call output volume'
  return (
    <span ref={slider.control} className={styles.split}>
      <IconButton
        icon={deafened ? HeadphoneOff : Headphones}
        label={deafened ? 'Undeafen' : 'Deafen'}
        title={deafened ? 'Undeafen' : 'Deafen (mute all incoming audio)'}
        className={classNames(deafened && styles.off)}
        onClick={session.toggleDeafen}
      />
      <IconButton icon={ChevronUp} label={label} disabled={deafened} {...slider.trigger} />
      <Popover {...slider.popover} aria-label={label} className={styles.output} autoFocus>
        <span className="num">Output · {percent(volume)}</span>
        <VolumeSlider label={label} value={volume} max={1} step={0.01} onChange={setOutputVolume} />
      </Popover>
    </span>
  )
}

export function ReactionControl() {
  const { react } = useCallView().engine.room.reactions.get()
  const menu = useDeckPopover('menu')
  const choose = (emoji: string) => {
    menu.popover.onClose()
    react(emoji)
  }
  return (
    <span ref={menu.control} className={styles.single}>
      <IconButton icon={Smile} label="Send a reaction" {...menu.trigger} />
      <Menu {...menu.popover} aria-label="Send a reaction">
        {/* biome-ignore lint/a11y/useSemanticElements: a menu may own groups, but no form's fieldset */}
        <div role="group" aria-label="Reactions" className={styles.reactions}>
          {quickReactions(emojiSkinTone()).map((emoji) => (
            <button
              key={emoji}
              type="button"
              role="menuitem"
              aria-label={`React with ${emoji}`}
              onClick={() => choose(emoji)}
            >
              <Emoji char={emoji} />
            </button>
          ))}
        </div>
      </Menu>
    </span>
  )
}

export function MoreControl({ sharing }: { sharing: boolean }) {
  const { share } = useCallView().engine
  const menu = useDeckPopover('menu')
  return (
    <span ref={menu.control} className={styles.single}>
      <IconButton icon={Ellipsis} label="More options" title="More" {...menu.trigger} />
      <Menu {...menu.popover} aria-label="More options" menuRevision={sharing}>
        {sharing && (
          <MenuItem icon={SlidersHorizontal} onSelect={() => share.openPicker()}>
            Change source
          </MenuItem>
        )}
        <MenuItem icon={Settings} onSelect={menu.showDevices}>
          Devices
        </MenuItem>
      </Menu>
      {menu.devicesDialog}
    </span>
  )
}
