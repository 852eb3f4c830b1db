import { section } from './entry.ts'

export const AUTO_BUSY_LABEL = 'Set me to Busy during calls'
export const AUTO_LEAVE_LABEL = 'Leave the call automatically when everyone else has left'

export const DURING_CALLS_ENTRIES = section('voice', 'During calls', [
  { id: 'privacy.autoBusy', label: AUTO_BUSY_LABEL, keywords: ['do not disturb', 'dnd', 'status', 'presence'] },
  { id: 'privacy.autoLeave', label: AUTO_LEAVE_LABEL, keywords: ['alone', 'hang up', 'empty', 'disconnect'] },
])

export const VOICE_ENTRIES = [
  ...section('voice', 'Devices', [
    { id: 'voice.mic', label: 'Microphone', keywords: ['mic', 'input', 'headset', 'audio', 'level', 'test'] },
    { id: 'voice.speaker', label: 'Speaker', keywords: ['output', 'headphones', 'headset', 'audio', 'playback'] },
    { id: 'voice.camera', label: 'Camera', keywords: ['webcam', 'video', 'preview', 'test'] },
  ]),
  ...section('voice', 'Audio processing', [
    {
      id: 'voice.noiseSuppression',
      label: 'Noise suppression',
      keywords: ['background noise', 'cancellation', 'filter', 'fan', 'off', 'standard', 'strong'],
    },
  ]),
  ...section('voice', 'Input mode', [
    {
      id: 'voice.inputMode',
      label: 'Input mode',
      keywords: ['voice activity', 'push to talk', 'ptt', 'open mic', 'hold to talk', 'transmit', 'walkie talkie'],
    },
  ]),
]
