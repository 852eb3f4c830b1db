import { useEffect, useRef, useState } from 'react'
import type { ScheduleImpactFrame, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { HOURS_OFFLINE } from '../../../../shared/time/hours/changes.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { type ConfirmOptions, useConfirm } from '../../../ground/ui/feedback/index.ts'
import { useInFlight } from '../../communities/index.ts'
import { useNameOf } from '../actor.ts'
import { useTimeApi } from '../sync.ts'
import { usePreview } from '../use-preview.ts'
import { isUpcoming } from './contract-form.ts'
import { needsLeaveManager, needsLeaveText, repriceSummary, resetDaysText } from './contract-texts.ts'

const NOT_CHECKED = 'Couldn’t check what removing it changes. Try again.'
const UPCOMING = {
  title: 'Remove this upcoming schedule?',
  effect: 'The contracted week and its time blocks are discarded. This cannot be undone.',
}
const BEGUN = {
  title: 'Remove this schedule?',
  effect:
    'The days it covered go back to the schedule before it, or to no schedule at all. This changes days that have already passed, cannot be undone, and is recorded against your name.',
}

function removalQuestion(record: ScheduleRecord, name: string, impact?: ScheduleImpactFrame): ConfirmOptions {
  const { title, effect } = isUpcoming(record, Date.now()) ? UPCOMING : BEGUN
  const repriced = impact?.requests.length && repriceSummary(impact)
  const reset = impact?.flexResets && `It also resets ${resetDaysText(impact.flexResets, name)}.`
  return {
    title,
    body: [effect, repriced, reset].filter(Boolean).join(' '),
    confirmLabel: repriced ? 'Remove and re-price leave' : 'Remove schedule',
    cancelLabel: 'Keep it',
    followsAnother: impact !== undefined, // it opens when the check is answered, under a pointer that may be busy elsewhere
  }
}

/** Checks what removing a contract changes, asks, and removes it. */
export function useContractRemoval(communityId: string, userId: string, name: string) {
  const checksFirst = useConnectionApi((api) => api.features.scheduleImpact)
  const online = useConnectionApi((api) => api.authed)
  const deleteMemberSchedule = useTimeApi((api) => api.deleteMemberSchedule)
  const requestScheduleImpact = useTimeApi((api) => api.requestScheduleImpact)
  const [confirm, nameOf] = [useConfirm(), useNameOf(communityId)]
  const flight = useInFlight('member-schedule-delete', userId)
  const preview = usePreview('member-schedule-impact')
  const [note, setNote] = useState<string | null>(null)

  // The question can outlive the dialog. A refusal must then reach the toasts.
  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  const send = useStable((scheduleId: string, fingerprint?: string) => {
    if (!online) return setNote(HOURS_OFFLINE)
    if (isOpen.current) flight.start()
    deleteMemberSchedule(communityId, userId, scheduleId, fingerprint)
  })
  async function confirmRemove(record: ScheduleRecord, impact?: ScheduleImpactFrame) {
    if (impact?.refusal) return setNote(impact.refusal)
    if (impact && needsLeaveManager(impact)) return setNote(needsLeaveText(impact, nameOf))
    if (await confirm(removalQuestion(record, name, impact)))
      send(record.id, impact?.requests.length ? impact.fingerprint : undefined)
  }
  function removeSchedule(record: ScheduleRecord) {
    if (preview.waiting) return
    setNote(null)
    flight.clearError()
    if (!checksFirst) return void confirmRemove(record)
    const nonce = crypto.randomUUID()
    preview.expect(
      nonce,
      (impact) => void confirmRemove(record, impact),
      () => setNote(NOT_CHECKED),
    )
    requestScheduleImpact(communityId, userId, { kind: 'delete', scheduleId: record.id }, nonce)
  }
  return { removeSchedule, checking: preview.waiting, note: note ?? flight.error }
}
