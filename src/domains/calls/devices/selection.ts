import { loadPrefs, savePrefs } from '../../../ground/prefs/index.ts'
import { patched } from '../../../ground/state/records.ts'
import type { Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { mediaDevices } from './media-devices.ts'
import { reattachId, recordTrait } from './traits.ts'

/** The empty id stands for the system's default device. */
export interface DeviceSelection {
  micId: string
  camId: string
  speakerId: string
}

const KINDS = [
  { kind: 'mic', field: 'micId', list: 'mics' },
  { kind: 'cam', field: 'camId', list: 'cameras' },
  { kind: 'speaker', field: 'speakerId', list: 'speakers' },
] as const

interface DeviceReattach {
  kind: (typeof KINDS)[number]['kind']
  from: string
  to: string
}

export interface SavedDevices extends Source<DeviceSelection> {
  choose(changes: Partial<DeviceSelection>): void
  /** Follows the machine's devices until the returned function is called. */
  start(): () => void
}

export function createDeviceSelection(onDeviceReattach: (move: DeviceReattach) => void): SavedDevices {
  const { micId = '', camId = '', speakerId = '' } = loadPrefs()
  const store = createStore<DeviceSelection>({ micId, camId, speakerId })

  function choose(changes: Partial<DeviceSelection>) {
    const next = patched(store.get(), changes)
    if (next === store.get()) return
    savePrefs(next)
    store.set(next)
    followDevices()
  }

  function followDevices() {
    for (const { kind, field, list } of KINDS) {
      const from = store.get()[field]
      const present = mediaDevices.get()[list]
      const traits = loadPrefs().deviceTraits ?? { mic: [], cam: [], speaker: [] }
      const history = recordTrait(traits[kind], from, present)
      if (history !== traits[kind]) savePrefs({ deviceTraits: { ...traits, [kind]: history } })

      const to = reattachId(from, history, present)
      if (to === null) continue
      console.info(`[media] the saved ${kind} is back under a new device id — using it again`)
      choose({ [field]: to })
      onDeviceReattach({ kind, from, to })
    }
  }

  return { get: store.get, subscribe: store.subscribe, choose, start: () => mediaDevices.subscribe(followDevices) }
}
