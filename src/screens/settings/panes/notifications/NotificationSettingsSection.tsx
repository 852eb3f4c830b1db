import type { NotificationPrefsApi } from '../../../../domains/notifications/index.ts'
import { classNames, styleVariables, Toggle } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { EventTable } from './EventTable.tsx'
import styles from './notifications.module.css'

const SWITCHES = [
  { id: 'notify.duringCall', field: 'soundsDuringCall', label: 'Play notification sounds while in a call' },
  {
    id: 'notify.mentionsBypassMute',
    field: 'mentionsBypassMute',
    label: '@mentions and replies bypass muted conversations',
  },
  { id: 'notify.hideContent', field: 'hideContent', label: 'Hide message content in notifications' },
] as const

type CueGroup = keyof NotificationPrefsApi['prefs']['interaction']

const CUE_GROUPS: Readonly<Record<CueGroup, string>> = {
  mute: 'Mute / unmute',
  joinLeave: 'Someone joins / leaves',
  callState: 'Call connected / ended',
  connection: 'Connection lost / restored',
  callDeclined: 'Your call was declined',
  inCallChat: 'In-call chat message',
  handRaised: 'Hand raised',
  deafen: 'Deafen / undeafen',
}

export function NotificationSettingsSection({ prefs: api }: Pick<PaneProps, 'prefs'>) {
  const { prefs, setCategory, setInteraction } = api
  return (
    <>
      <Basics {...api} />
      <SettingsSection
        title="Per event"
        hint="Sound plays a chime; Notification shows a desktop notification. Click a column heading to turn the whole column on or off."
      >
        <SettingsRow id="notify.events">
          <EventTable prefs={prefs} setCategory={setCategory} />
        </SettingsRow>
      </SettingsSection>
      <SettingsSection
        title="In-call sounds"
        hint="Short cues for your own actions and the call’s state. They play regardless of focus or Busy — you’re right there."
      >
        <SettingsRow id="sounds.cues">
          <div className={styles.cues}>
            {(Object.keys(CUE_GROUPS) as CueGroup[]).map((group) => (
              <Toggle
                key={group}
                checked={prefs.interaction[group]}
                disabled={!prefs.master}
                onChange={(on) => setInteraction(group, on)}
              >
                {CUE_GROUPS[group]}
              </Toggle>
            ))}
          </div>
        </SettingsRow>
      </SettingsSection>
    </>
  )
}

function Basics({ prefs, set, toggleMaster }: NotificationPrefsApi) {
  const disabled = !prefs.master
  const percent = `${Math.round(prefs.volume * 100)}%`
  return (
    <SettingsSection title="Basics">
      <SettingsRow
        id="notify.master"
        label="Enable notifications & sounds"
        hint={HINTS['notify.master']}
        checked={prefs.master}
        onChange={toggleMaster}
      />
      <SettingsRow
        id="notify.volume"
        label="Volume"
        hint={HINTS['notify.volume']}
        disabled={disabled}
        control={
          <input
            type="range"
            className={classNames('slider', styles.volume)}
            style={styleVariables({ '--fill': percent })}
            aria-label="Notification volume"
            aria-valuetext={percent}
            min={0}
            max={1}
            step={0.05}
            value={prefs.volume}
            disabled={disabled}
            onChange={(event) => set({ volume: Number(event.target.value) })}
          />
        }
      />
      {SWITCHES.map(({ id, field, label }) => (
        <SettingsRow
          key={id}
          id={id}
          label={label}
          hint={HINTS[id]}
          disabled={disabled}
          checked={prefs[field]}
          onChange={(on) => set({ [field]: on })}
        />
      ))}
    </SettingsSection>
  )
}
