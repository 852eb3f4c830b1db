/*
 * Puts together the call settings: devices, behaviour during calls, audio processing and input
 * mode. Without `voice`, the parts that need the device store are left out and the others remain.
 * The push to talk note is worked out from the key binding and the state of the key listener, and
 * it links to the Keybinds pane through `onOpenPane`.
 */
import type { Keybinds } from '../../../../domains/keybinds/index.ts'
import { Button, ChoiceCards } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import { AUTO_BUSY_LABEL, AUTO_LEAVE_LABEL } from '../../entries/voice.ts'
import type { PaneProps } from '../../page.ts'
import { VoiceDeviceSettings } from './VoiceDeviceSettings.tsx'

/**
 * `as const` keeps the values as the literals `voice` and `ptt` instead of plain strings.
 */
const INPUT_MODES = [
  { value: 'voice', label: 'Voice activity', hint: 'Your mic transmits whenever it’s unmuted' },
  { value: 'ptt', label: 'Push to talk', hint: 'Your mic transmits only while you hold a key' },
] as const

const NO_KEY = 'No push to talk key is set yet — your mic won’t transmit until you set one.'
const UNAVAILABLE =
  'Push to talk isn’t available on this PC — the key listener it needs couldn’t start, so your mic can’t transmit. Choose Voice activity above to talk.'

/**
 * The order matters: a missing key is reported first, even when the listener is unavailable too.
 * The key is named only when neither problem exists. `as const` keeps each tone a literal type.
 */
function pushToTalkNote({ prefs, pttUnavailable }: Keybinds) {
  const key = prefs.bindings.pushToTalk
  if (!key) return { tone: 'warn', text: NO_KEY } as const
  if (pttUnavailable) return { tone: 'warn', text: UNAVAILABLE } as const
  return { tone: 'info', text: `Your push to talk key is ${key.label}.` } as const
}

function InputMode({ keybinds, onGoToKeybinds }: { keybinds: Keybinds; onGoToKeybinds(): void }) {
  const label = 'When your mic transmits'
  const { inputMode } = keybinds.prefs
  // Worked out in both modes, but shown below the cards only when `ptt` is chosen. Under voice
  // activity, a missing key is no problem and no warning appears.
  const { tone, text } = pushToTalkNote(keybinds)
  const link = (
    <Button variant="ghost" className="small" onClick={onGoToKeybinds}>
      Open Keybinds →
    </Button>
  )
  const note = (
    <SettingsNote tone={tone} action={link}>
      {text}
    </SettingsNote>
  )
  return (
    <SettingsSection title="Input mode">
      <SettingsRow
        wide
        id="voice.inputMode"
        label={label}
        hint={HINTS['voice.inputMode']}
        control={<ChoiceCards label={label} options={INPUT_MODES} value={inputMode} onPick={keybinds.setInputMode} />}
        below={inputMode === 'ptt' ? note : undefined}
      />
    </SettingsSection>
  )
}

/**
 * The ids start with `privacy.` although the rows stand in this pane. The same strings look up the
 * hints, so changing one means changing both.
 */
function DuringCalls({ presence, calls }: Pick<PaneProps, 'presence' | 'calls'>) {
  return (
    <SettingsSection title="During calls">
      <SettingsRow
        id="privacy.autoBusy"
        label={AUTO_BUSY_LABEL}
        hint={HINTS['privacy.autoBusy']}
        checked={presence.autoBusyInCall}
        onChange={presence.setAutoBusyInCall}
      />
      <SettingsRow
        id="privacy.autoLeave"
        label={AUTO_LEAVE_LABEL}
        hint={HINTS['privacy.autoLeave']}
        checked={calls.autoLeaveWhenAlone}
        onChange={calls.setAutoLeaveWhenAlone}
      />
    </SettingsSection>
  )
}

type Props = Pick<PaneProps, 'keybinds' | 'voice' | 'presence' | 'calls' | 'suspended' | 'onOpenPane'>

export function VoiceSettingsSection({ keybinds, voice, presence, calls, suspended, onOpenPane }: Props) {
  // Used in exactly one of two places. With `voice` it goes in as `afterDevices`, between the
  // devices and the audio processing; without it, it stands alone above the input mode.
  const duringCalls = <DuringCalls presence={presence} calls={calls} />
  return (
    <>
      {voice ? <VoiceDeviceSettings voice={voice} suspended={suspended} afterDevices={duringCalls} /> : duringCalls}
      <InputMode keybinds={keybinds} onGoToKeybinds={() => onOpenPane('keybinds')} />
    </>
  )
}
