import AppWindow from 'lucide-react/icons/app-window'
import Check from 'lucide-react/icons/check'
import MonitorSpeaker from 'lucide-react/icons/monitor-speaker'
import Volume2 from 'lucide-react/icons/volume-2'
import VolumeX from 'lucide-react/icons/volume-x'
import type { ScreenSource } from '../../../../bridge/records.ts'
import type { SharedAudioSource } from '../../../domains/calls/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './ScreenPicker.module.css'
import { audioKey, audioLabel, defaultAudioFor, isChosen, type Sounds, withSoundToggled } from './sound.ts'
import type { Offers } from './use-offers.ts'

interface SoundChoicesProps {
  offers: Offers
  source: ScreenSource | undefined
  keepsLive: boolean
  sounds: Sounds
  onChange(sounds: Sounds): void
}

const LOOKS = {
  own: { Icon: AppWindow, subLine: 'This window’s sound' },
  screen: { Icon: MonitorSpeaker, subLine: 'Everything except Palvorin' },
  window: { Icon: Volume2, subLine: 'A window’s sound' },
  app: { Icon: Volume2, subLine: 'An app’s sound' },
}

export const SoundChoices = (props: SoundChoicesProps) => (
  <>
    <h3 className={styles.soundHead}>
      <Volume2 className="icon xs" aria-hidden />
      Sound
    </h3>
    <Choices {...props} />
  </>
)

function Choices({ offers, source, keepsLive, sounds, onChange }: SoundChoicesProps) {
  if (offers.soundAvailable === false) {
    return (
      <p className={styles.note}>
        <VolumeX className="icon s" aria-hidden />
        Sound can’t be shared from this computer, so people get the picture only.
      </p>
    )
  }
  if (offers.soundAvailable === null || (!source && !keepsLive)) {
    return (
      <p className={styles.note}>
        Its sound comes with it: a window brings its own app’s sound, a screen brings everything except Palvorin.
      </p>
    )
  }

  const own = source ? defaultAudioFor(source).filter(({ kind }) => kind === 'window') : []
  const offered: Sounds = [...own, { kind: 'screen' }]
  const toggle = (sound: SharedAudioSource) => onChange(withSoundToggled(sounds, sound))
  const addable = offers.apps.map((app) => ({ ...app, kind: 'app' }) as const).filter((app) => !isChosen(sounds, app))
  return (
    <>
      {[...offered, ...sounds.filter((sound) => !isChosen(offered, sound))].map((sound) => (
        <SoundToggle
          key={audioKey(sound)}
          label={audioLabel(sound)}
          look={isChosen(own, sound) ? 'own' : sound.kind}
          on={isChosen(sounds, sound)}
          onToggle={() => toggle(sound)}
        />
      ))}
      {addable.length > 0 && <AddApp apps={addable} onAdd={toggle} />}
    </>
  )
}

function AddApp({ apps, onAdd }: { apps: Sounds; onAdd(app: SharedAudioSource): void }) {
  function add(key: string) {
    const app = apps.find((listed) => audioKey(listed) === key)
    if (app) onAdd(app)
  }
  return (
    <select className="select" aria-label="Add an app’s sound" value="" onChange={(event) => add(event.target.value)}>
      <option value="" disabled>
        + Add an app’s sound
      </option>
      {apps.map((app) => (
        <option key={audioKey(app)} value={audioKey(app)}>
          {audioLabel(app)}
        </option>
      ))}
    </select>
  )
}

interface SoundToggleProps {
  label: string
  look: keyof typeof LOOKS
  on: boolean
  onToggle(): void
}

function SoundToggle({ label, look, on, onToggle }: SoundToggleProps) {
  const { Icon, subLine } = LOOKS[look]
  return (
    <button
      type="button"
      className={classNames('bare', styles.sound)}
      title={`${label} — ${subLine}`}
      aria-pressed={on}
      onClick={onToggle}
    >
      <Icon className="icon" aria-hidden />
      {on && <Check className={classNames('icon', styles.tick)} aria-hidden />}
      <span className={styles.lines}>
        <span className="cut">{label}</span> <small className="cut">{subLine}</small>
      </span>
      <span className="switch" aria-hidden>
        <span className="track" />
      </span>
    </button>
  )
}
