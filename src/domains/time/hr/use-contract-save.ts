// Saving a contract: one press, or two when it re-prices leave or resets planned days.
import { useEffect, useState } from 'react'
import type { ScheduleBody, ScheduleImpactFrame, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { confirmsSave, sameRecord } from '../../../../shared/time/hours/contracts.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useInFlight } from '../../communities/index.ts'
import { useTimeApi } from '../sync.ts'
import { usePreview } from '../use-preview.ts'
import { needsLeaveManager } from './contract-texts.ts'
import { FAILED } from './use-confirmed-write.ts'

const NOT_CHECKED = 'Couldn’t check what this changes. Try again.'

type Step =
  | { at: 'editing'; error?: string }
  | { at: 'checking' | 'sent'; body: ScheduleBody }
  | { at: 'previewing'; body: ScheduleBody; impact: ScheduleImpactFrame }

interface SaveOptions {
  communityId: string
  userId: string
  history: readonly ScheduleRecord[]
  /** What the form holds now. */
  body: ScheduleBody
  onLanded(): void
}

function saveLabel(saving: boolean, checking: boolean, impact: ScheduleImpactFrame | null): string {
  if (saving) return 'Saving…'
  if (checking) return 'Checking…'
  if (impact?.requests.length && !needsLeaveManager(impact)) return 'Save and re-price leave'
  return impact?.flexResets ? 'Save and reset planned days' : 'Save schedule'
}

export function useContractSave({ communityId, userId, history, body, onLanded }: SaveOptions) {
  const checksFirst = useConnectionApi((api) => api.features.scheduleImpact)
  const setMemberSchedule = useTimeApi((api) => api.setMemberSchedule)
  const requestScheduleImpact = useTimeApi((api) => api.requestScheduleImpact)
  const flight = useInFlight('member-schedule-set', userId)
  const preview = usePreview('member-schedule-impact')
  const [step, setStep] = useState<Step>({ at: 'editing' })

  const failure = step.at === 'sent' && !flight.busy ? (flight.error ?? FAILED) : undefined
  // A check or a preview belongs to the body that it was about. A failure stays: the edit may have come before it.
  const outdated = step.at !== 'editing' && !flight.busy && !sameRecord(step.body, body)
  if (outdated) setStep({ at: 'editing', error: failure })

  function send(fingerprint?: string) {
    setStep({ at: 'sent', body })
    flight.start()
    setMemberSchedule(communityId, userId, body, fingerprint)
  }
  const endCheck = useStable((impact?: ScheduleImpactFrame) => {
    if (step.at !== 'checking') return
    if (!impact || impact.refusal) setStep({ at: 'editing', error: impact?.refusal ?? NOT_CHECKED })
    else if (impact.requests.length > 0 || impact.flexResets) setStep({ at: 'previewing', body, impact })
    else send()
  })
  function check() {
    const nonce = crypto.randomUUID()
    setStep({ at: 'checking', body })
    preview.expect(nonce, endCheck, endCheck)
    requestScheduleImpact(communityId, userId, { kind: 'set', ...body }, nonce)
  }

  const land = useStable(onLanded)
  const landed = step.at === 'sent' && !outdated && history.some((stored) => confirmsSave(stored, step.body))
  useEffect(() => void (landed && land()), [landed, land])

  const impact = step.at === 'previewing' ? step.impact : null
  const busy = flight.busy || step.at === 'checking'
  return {
    busy,
    impact,
    error: step.at === 'editing' ? step.error : failure,
    label: saveLabel(flight.busy, step.at === 'checking', impact),
    save() {
      if (busy) return
      if (checksFirst && !impact) check()
      else send(impact?.fingerprint)
    },
  }
}
