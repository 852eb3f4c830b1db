import { useCallback, useEffect, useState } from 'react'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { UserRecord } from '../../../../shared/frames/index.ts'
import { useSameRecord } from '../../../ground/state/latest.ts'
import type { AiStatus } from '../../ai/index.ts'
import { useIdle } from './idle.ts'
import { activeManual, isManualStatus, loadManual, type ManualStatus, manualPick, saveManual } from './manual.ts'

const BUSY_TICK_MS = 30_000

/** The same object until one of its fields changes. */
export interface OwnPresence {
  manualStatus: ManualStatus
  setManualStatus(status: ManualStatus, until?: number | null): void
  busyUntil: number | null
  /** What this computer advertises. */
  effectiveStatus: ManualStatus
  effectiveBusyUntil: number | null
  /** The time of the last status taken over from an AI tool; 0 before any. */
  adoptedAt: number
}

interface PresenceOptions {
  inCall: boolean
  autoBusyInCall: boolean
  aiStatus: AiStatus | null
  clock?: Clock
}

/** The signed-in person's presence: what they picked, unless they are idle or in a call. */
export function usePresence(enabled: boolean, options: PresenceOptions): OwnPresence {
  const { inCall, autoBusyInCall, aiStatus, clock = systemClock } = options
  const { manualStatus, busyUntil, setManualStatus } = useManualStatus(clock)
  const adoptedAt = useStatusFromAi(aiStatus, setManualStatus)
  const idle = useIdle(enabled && manualStatus === 'online', clock)
  const callBusy = inCall && autoBusyInCall
  const outsideCalls = idle ? 'away' : manualStatus

  return useSameRecord<OwnPresence>({
    manualStatus,
    setManualStatus,
    busyUntil,
    effectiveStatus: callBusy ? 'busy' : outsideCalls,
    // A call's Busy lasts as long as the call, whatever end was picked by hand.
    effectiveBusyUntil: callBusy ? null : busyUntil,
    adoptedAt,
  })
}

function useManualStatus(clock: Clock) {
  const [{ status, busyUntil }, setPick] = useState(() => loadManual(clock.now()))
  const setManualStatus = useCallback((next: ManualStatus, until?: number | null) => {
    const pick = manualPick(next, until)
    saveManual(pick)
    setPick(pick)
  }, [])

  // Checked again and again, since one long timer would pause while the computer sleeps.
  useEffect(() => {
    if (busyUntil === null) return
    const check = () => {
      if (activeManual('busy', busyUntil, clock.now()) === 'online') setManualStatus('online')
    }
    const stopTicking = clock.every(BUSY_TICK_MS, check)
    window.addEventListener('focus', check)
    check()
    return () => {
      stopTicking()
      window.removeEventListener('focus', check)
    }
  }, [busyUntil, clock, setManualStatus])

  return { manualStatus: status, busyUntil, setManualStatus }
}

function useStatusFromAi(aiStatus: AiStatus | null, setManualStatus: OwnPresence['setManualStatus']): number {
  const [adoptedAt, setAdoptedAt] = useState(0)
  const { at, presence } = aiStatus ?? {}
  useEffect(() => {
    if (!at || !isManualStatus(presence)) return
    setManualStatus(presence)
    setAdoptedAt(at)
  }, [at, presence, setManualStatus])
  return adoptedAt
}

export function useAdvertisePresence(
  self: UserRecord | null,
  { effectiveStatus, effectiveBusyUntil, adoptedAt }: OwnPresence,
  setPresence: (status: ManualStatus, busyUntil: number | null) => void,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: an AI tool changed the server's copy, even if ours stays
  useEffect(() => {
    if (self) setPresence(effectiveStatus, effectiveBusyUntil)
  }, [self, effectiveStatus, effectiveBusyUntil, adoptedAt, setPresence])
}
