// A device that is plugged in again can return under a new id. Its label finds it again.
import type { DeviceTrait } from '../../../ground/prefs/index.ts'
import type { Device } from './media-devices.ts'

const TRAIT_HISTORY = 4

/** Windows numbers a device that was plugged in again: "Microphone (2- USB Audio Device)". */
const REPLUG_PREFIX = /(^|\()\s*\d+-\s+/g

export const normalizeDeviceLabel = (label: string) =>
  label.replace(REPLUG_PREFIX, '$1').replace(/\s+/g, ' ').trim().toLowerCase()

const isAlias = (id: string) => ['', 'default', 'communications'].includes(id)

const sharedName = (history: DeviceTrait[], name: string) =>
  history.some(({ shared, label }) => shared && normalizeDeviceLabel(label) === name)

const named = (devices: readonly Device[], name: string) =>
  devices.filter(({ deviceId, label }) => !isAlias(deviceId) && normalizeDeviceLabel(label) === name)

export function recordTrait(history: DeviceTrait[], id: string, devices: readonly Device[]): DeviceTrait[] {
  const label = devices.find(({ deviceId }) => deviceId === id)?.label
  if (isAlias(id) || !label) return history
  const name = normalizeDeviceLabel(label)
  const shared = named(devices, name).some(({ deviceId }) => deviceId !== id) || sharedName(history, name)
  const [latest] = history
  if (latest?.id === id && latest.label === label && (latest.shared ?? false) === shared) return history
  const older = history.filter((trait) => trait.id !== id)
  return [{ id, label, ...(shared && { shared }) }, ...older].slice(0, TRAIT_HISTORY)
}

/** The id under which the saved device is back. A name that ever stood for two devices at once finds none. */
export function reattachId(id: string, history: DeviceTrait[], devices: readonly Device[]): string | null {
  const name = normalizeDeviceLabel(history.find((trait) => trait.id === id)?.label ?? '')
  if (isAlias(id) || !name || sharedName(history, name)) return null
  if (devices.some(({ deviceId }) => deviceId === id)) return null
  const [match, another] = named(devices, name)
  return match && !another ? match.deviceId : null
}
