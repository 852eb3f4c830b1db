import { useState } from 'react'
import type { CommunityRecord, DayBlocks, DayWrite } from '../../../../shared/frames/index.ts'
import { trimDayBlocks } from '../../../../shared/time/hours/blocks.ts'
import { placementRefusal } from '../../../../shared/time/hours/placement.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { addDayRefusal, hasDay, judgeHours, makeUpSlots, shortenRefusal, upsertEdit } from './hours-plan.ts'
import { hoursLandedText, startDayWhy } from './hours-texts.ts'
import { useHoursSend } from './use-hours-send.ts'
import { type MyHours, useMyHours } from './use-my-hours.ts'

export const SHORTER_STEPS = [15, 30, 45, 60, 90, 120, 150, 180, 210, 240]

interface HoursEditorOptions {
  startDay?: string
  /** The member sets out to make one day shorter. */
  shorter?: boolean
  /** Called when a sent change has landed. */
  onSettled?(): void
}

interface Plan {
  edits: readonly DayWrite[]
  note: string
  /** Why the last day couldn't be added or shortened. */
  refusal: string | null
  shortenedDay: string | null
  /** What became of the plan before this one. */
  landed?: string
}

const NO_PLAN: Plan = { edits: [], note: '', refusal: null, shortenedDay: null }

/** The day's hours were planned before its rules changed. */
function isOutsideRules({ todayKey, deviationMap, rulesFor }: MyHours, day: string): boolean {
  const [blocks, rules] = [deviationMap.get(day), rulesFor(day)]
  return Boolean(day >= todayKey && blocks && rules?.flex && placementRefusal(blocks, rules))
}

/** One planned change of the member's own hours, from the first day added to its arrival. */
export function useHoursEditor(community: CommunityRecord, selfId: string, options: HoursEditorOptions) {
  const { startDay, shorter, onSettled } = options
  const hours = useMyHours(community, selfId)
  const online = useConnectionApi((api) => api.authed)
  const [plan, setPlan] = useState(NO_PLAN)
  const { edits, note, shortenedDay } = plan
  const change = (fields: Partial<Plan>) => setPlan((held) => ({ ...held, ...fields }))
  const sending = useHoursSend(community.id, selfId, hours, (direct) => {
    setPlan({ ...NO_PLAN, landed: hoursLandedText(direct) })
    onSettled?.()
  })

  const now = hours.rulesNow()
  const judged = judgeHours(hours, edits, now)
  const canSubmit = judged.sendable && !sending.pending && online
  const owed = Math.max(0, -judged.net)
  const anchorDay = shorter && hasDay(edits, shortenedDay) ? shortenedDay : null

  /** Returns whether the day is in the plan now. */
  function put(day: string, refusal: string | null, blocks: DayBlocks | null, more?: Partial<Plan>): boolean {
    sending.clearError()
    change(refusal ? { refusal } : { refusal, edits: upsertEdit(edits, day, blocks), ...more })
    return !refusal
  }

  return {
    ...hours,
    ...judged,
    edits,
    note,
    owed,
    canSubmit,
    pending: sending.pending,
    error: sending.error ?? plan.refusal,
    isDirty: edits.length > 0,
    status: edits.length > 0 ? judged.tally : plan.landed,
    startWhy: startDay ? startDayWhy(startDay, hours, hours.effectiveFor(startDay) !== null) : null,
    startDayOutsideRules: startDay !== undefined && isOutsideRules(hours, startDay),
    makeUp: anchorDay && owed > 0 ? makeUpSlots(hours, edits, anchorDay, owed, now.today) : [],
    setNote: (note: string) => change({ note }),
    /** Null puts the day back to normal. */
    setEditBlocks: (day: string, blocks: DayBlocks | null) => change({ edits: upsertEdit(edits, day, blocks) }),
    addEditDay: (day: string) => day !== '' && put(day, addDayRefusal(hours, edits, day), hours.effectiveFor(day)),
    applyShorter(day: string, minutes: number, from: 'start' | 'end') {
      const blocks = trimDayBlocks(hours.effectiveFor(day) ?? [], minutes, from)
      return put(day, shortenRefusal(hours, day), blocks, { shortenedDay: day })
    },
    /** Returns the edits that are left. */
    removeDay(day: string) {
      const left = edits.filter(({ dayKey }) => dayKey !== day)
      change({ edits: left })
      return left
    },
    discard() {
      sending.clearError()
      setPlan(NO_PLAN)
    },
    submit() {
      if (!canSubmit) return
      change({ refusal: null })
      sending.send(judged.touched, judged.direct, note)
    },
  }
}

export type HoursEditor = ReturnType<typeof useHoursEditor>
