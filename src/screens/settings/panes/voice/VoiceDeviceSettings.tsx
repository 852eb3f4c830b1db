/*
 * Draws the pickers for microphone, speaker and camera, and the choice of noise suppression. The
 * picked devices and the noise mode live in the `voice` store, while this component only keeps
 * whether each test is running. It passes that state down to the tests and ends both when the page
 * is hidden or the pane is suspended.
 */
import { type ReactNode, useState } from 'react'
import { deviceOptions, type NsMode, useMediaDevices, type VoiceSettings } from '../../../../domains/calls/index.ts'
import { usePageHidden } from '../../../../ground/state/page.ts'
import { useStore } from '../../../../ground/state/store.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { DeviceSelect, NoiseSuppressionChoices } from '../../../../widgets/calls/index.ts'
import { HINTS } from '../../entries/hints.ts'
import { CameraTest, MicTest } from './DeviceTests.tsx'

/**
 * The keys must match those of the lists from `useMediaDevices`, and each id must also be a key of
 * `HINTS`, because `DeviceRow` looks up both.
 */
const ROWS = {
  mics: { id: 'voice.mic', label: 'Microphone' },
  speakers: { id: 'voice.speaker', label: 'Speaker' },
  cameras: { id: 'voice.camera', label: 'Camera' },
} as const

interface DeviceRowProps {
  kind: keyof typeof ROWS
  value: string
  onChange(id: string): void
  children?: ReactNode
}

/**
 * `select` carries the value, the change handler and the children on to `DeviceSelect`, so a
 * device's test is drawn by the picker itself.
 */
function DeviceRow({ kind, ...select }: DeviceRowProps) {
  const { id, label } = ROWS[kind]
  const options = deviceOptions(useMediaDevices(true)[kind], label, select.value)
  const control = <DeviceSelect bare label={label} options={options} {...select} />
  return <SettingsRow wide id={id} label={label} hint={HINTS[id]} control={control} />
}

interface VoiceDeviceSettingsProps {
  voice: VoiceSettings
  suspended: boolean
  afterDevices: ReactNode
}

export function VoiceDeviceSettings({ voice, suspended, afterDevices }: VoiceDeviceSettingsProps) {
  const { devices, nsMode, onMic, onCamera, onSpeaker, onNsMode } = useStore(voice)
  const [testingMic, setTestingMic] = useState(false)
  const [testingCamera, setTestingCamera] = useState(false)
  const unseen = usePageHidden() || suspended
  // State is set during render on purpose: React renders again at once, before the children can
  // run with the old value. The check on `testingMic` stops this from looping. Since the state
  // itself is reset, a test doesn't start again when the page comes back.
  if (unseen && testingMic) setTestingMic(false)
  if (unseen && testingCamera) setTestingCamera(false)

  function pickNsMode(mode: NsMode) {
    // Ends the test before the mode changes. Otherwise the new `nsMode` would give `MicTest` a new
    // open function, and the microphone would be opened again.
    setTestingMic(false)
    onNsMode(mode)
  }

  return (
    <>
      <SettingsSection title="Devices">
        <DeviceRow kind="mics" value={devices.micId} onChange={onMic}>
          <MicTest deviceId={devices.micId} nsMode={nsMode} testing={testingMic} onTesting={setTestingMic} />
        </DeviceRow>
        <DeviceRow kind="speakers" value={devices.speakerId} onChange={onSpeaker} />
        <DeviceRow kind="cameras" value={devices.camId} onChange={onCamera}>
          <CameraTest deviceId={devices.camId} testing={testingCamera} onTesting={setTestingCamera} />
        </DeviceRow>
      </SettingsSection>
      {afterDevices}
      <SettingsSection title="Audio processing">
        <SettingsRow
          wide
          id="voice.noiseSuppression"
          label="Noise suppression"
          hint={HINTS['voice.noiseSuppression']}
          control={<NoiseSuppressionChoices bare value={nsMode} onChange={pickNsMode} />}
        />
      </SettingsSection>
    </>
  )
}
