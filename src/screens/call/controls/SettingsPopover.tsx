import { deviceOptions, useMediaDevices } from '../../../domains/calls/index.ts'
import { useStore } from '../../../ground/state/store.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { DeviceSelect, NoiseSuppressionChoices } from '../../../widgets/calls/index.ts'
import { useCallView } from '../view.ts'

export function SettingsPopover({ onClose }: { onClose(): void }) {
  const { devices, nsMode, onMic, onCamera, onSpeaker, onNsMode } = useStore(useCallView().engine.media.voice)
  const { mics, cameras, speakers } = useMediaDevices(true)
  const choices = [
    { label: 'Microphone', list: mics, value: devices.micId, onChange: onMic },
    { label: 'Camera', list: cameras, value: devices.camId, onChange: onCamera },
    { label: 'Speaker', list: speakers, value: devices.speakerId, onChange: onSpeaker },
  ]
  return (
    <Modal ariaLabel="Devices" title="Devices" className="w2" onClose={onClose}>
      <div className="body">
        {choices.map(({ list, ...choice }) => (
          <DeviceSelect key={choice.label} {...choice} options={deviceOptions(list, choice.label, choice.value)} />
        ))}
        <NoiseSuppressionChoices value={nsMode} onChange={onNsMode} />
      </div>
      <footer>
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      </footer>
    </Modal>
  )
}
