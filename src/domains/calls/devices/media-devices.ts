import { useSyncExternalStore } from 'react'
import { constant, type Source } from '../../../ground/state/source.ts'

export type Device = Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label' | 'groupId'>

type DeviceLists = Readonly<Record<'mics' | 'cameras' | 'speakers', readonly Device[]>>

const EMPTY: DeviceLists = { mics: [], cameras: [], speakers: [] }

const keyOf = (devices: Device[]) =>
  JSON.stringify(devices.map(({ kind, deviceId, label, groupId }) => [kind, deviceId, label, groupId]))

function createMediaDevices(): Source<DeviceLists> {
  const listeners = new Set<() => void>()
  let snapshot = EMPTY
  let snapshotKey = ''
  let generation = 0

  async function refresh() {
    const mine = ++generation
    const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => null)
    if (!devices || mine !== generation || listeners.size === 0) return
    const key = keyOf(devices)
    if (key === snapshotKey) return
    const ofKind = (kind: MediaDeviceKind) => devices.filter((device) => device.kind === kind)
    snapshotKey = key
    snapshot = { mics: ofKind('audioinput'), cameras: ofKind('videoinput'), speakers: ofKind('audiooutput') }
    for (const listener of [...listeners]) listener()
  }

  const onDeviceChange = () => void refresh()

  return {
    get: () => snapshot,
    subscribe(listener) {
      navigator.mediaDevices?.addEventListener('devicechange', onDeviceChange)
      listeners.add(listener)
      void refresh()
      return () => {
        listeners.delete(listener)
        if (listeners.size > 0) return
        navigator.mediaDevices?.removeEventListener('devicechange', onDeviceChange)
        snapshot = EMPTY
        snapshotKey = ''
      }
    },
  }
}

/** The machine's devices. Kept current only while somebody is subscribed, and empty otherwise. */
export const mediaDevices = createMediaDevices()

const INACTIVE = constant(EMPTY)

export function useMediaDevices(active: boolean): DeviceLists {
  const { subscribe, get } = active ? mediaDevices : INACTIVE
  return useSyncExternalStore(subscribe, get)
}

export interface DeviceOption {
  value: string
  label: string
}

export function deviceOptions(devices: readonly Device[], fallbackLabel: string, selectedId: string): DeviceOption[] {
  const present = devices.map(({ deviceId, label }) => ({ value: deviceId, label: label || fallbackLabel }))
  const unplugged = selectedId !== '' && present.length > 0 && !present.some(({ value }) => value === selectedId)
  return [
    { value: '', label: 'Default' },
    ...present,
    ...(unplugged ? [{ value: selectedId, label: `Saved ${fallbackLabel.toLowerCase()} (not connected)` }] : []),
  ]
}
