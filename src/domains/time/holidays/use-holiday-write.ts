// A change that would re-price approved leave takes two presses: the first is answered by its impact.
import { useState } from 'react'
import type { HolidayImpactFrame, HolidayWrite } from '../../../../shared/frames/index.ts'
import { useTimeApi } from '../sync.ts'
import { useListWrite } from '../use-list-write.ts'
import { usePreview } from '../use-preview.ts'

export interface HolidayWriter {
  busy: boolean
  /** Busy or offline: `send` and `confirm` do nothing. */
  locked: boolean
  error: string | null
  impact: HolidayImpactFrame | null
  /** The first press. */
  send(body: HolidayWrite): void
  /** The second press: the body whose impact is shown, with that impact's fingerprint. */
  confirm(): void
  /** Call it at every edit, so that the impact of one value is never confirmed for another. */
  reset(): void
}

export function useHolidayWrite(communityId: string, onApplied?: () => void): HolidayWriter {
  const applied = useTimeApi((api) => api.holidayApplied[communityId])
  const sendWrite = useTimeApi((api) => api.sendHolidayWrite)
  const [shown, setShown] = useState<{ body: HolidayWrite; impact: HolidayImpactFrame } | null>(null)
  const preview = usePreview('holiday-impact')
  const flight = useListWrite(
    { type: 'holiday-calendars-req', communityId },
    {
      applied,
      onApplied() {
        preview.cancel()
        setShown(null)
        onApplied?.()
      },
      onFailed: preview.cancel,
      onTimeout: () => setShown(null),
    },
  )

  function start(body: HolidayWrite, fingerprint?: string) {
    if (flight.locked) return
    if (!fingerprint) setShown(null)
    const impactFingerprint = body.type === 'holiday-calendar-delete' ? undefined : fingerprint
    flight.start(body.type, (nonce) => {
      preview.expect(nonce, (impact) => {
        flight.end(impact.refusal || null)
        if (!impact.refusal) setShown({ body, impact })
      })
      sendWrite({ ...body, communityId, nonce, impactFingerprint })
    })
  }

  return {
    busy: flight.busy,
    locked: flight.locked,
    error: flight.error,
    impact: shown?.impact ?? null,
    send: (body) => start(body),
    confirm() {
      if (shown?.impact.fingerprint) start(shown.body, shown.impact.fingerprint)
    },
    reset() {
      setShown(null)
      flight.clearError()
    },
  }
}
