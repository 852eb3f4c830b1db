// The status picked by hand. It belongs to this computer, and outlives restarts and sign-outs.
import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { readText, SK, writeText } from '../../../ground/prefs/index.ts'

export type ManualStatus = Exclude<PresenceStatus, 'offline'>

interface ManualPick {
  status: ManualStatus
  /** When a Busy clears itself; null for "until changed", and for every other status. */
  busyUntil: number | null
}

export const isManualStatus = (word: unknown): word is ManualStatus =>
  word === 'online' || word === 'away' || word === 'busy'

export const manualPick = (status: ManualStatus, until?: number | null): ManualPick => ({
  status,
  busyUntil: status === 'busy' && typeof until === 'number' && Number.isFinite(until) ? until : null,
})

export const activeManual = (status: ManualStatus, busyUntil: number | null, now: number): ManualStatus =>
  status === 'busy' && busyUntil !== null && busyUntil <= now ? 'online' : status

function loadUntil(): number | null {
  const until = Number(readText(SK.busyUntil))
  return Number.isFinite(until) && until > 0 ? until : null
}

export function loadManual(now: number): ManualPick {
  const word = readText(SK.manualPresence)
  const until = loadUntil()
  return manualPick(isManualStatus(word) ? activeManual(word, until, now) : 'online', until)
}

export function saveManual({ status, busyUntil }: ManualPick): void {
  writeText(SK.manualPresence, status)
  writeText(SK.busyUntil, busyUntil === null ? null : String(busyUntil))
}
