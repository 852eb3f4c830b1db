/*
 * Clears a member's marks over the whole window, one stretch after another, and then the usual
 * week where that feature is on. `begin` cuts the window into stretches, and each write that lands
 * makes `advance` send the next. A refusal either trims an edge and sends again, or ends the run
 * with a text. The run is held in state and is null when idle, so it serves as both the queue and
 * the busy flag. The exported hook adds the toasts.
 */
import { useRef, useState } from 'react'
import { DAY_MS } from '../../../../shared/days.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { calendarDayFromDayNumber } from '../../../../shared/time/calendar-days.ts'
import { MAX_WORK_LOCATION_SET_DAYS, SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../../../shared/time/limits.ts'
import { workLocationWindow } from '../../../../shared/time/places/spans.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { useNonceWrite } from '../../communities/index.ts'
import { useWorkLocationsApi } from '../work-locations/sync.ts'
import { type ClearRun, chunksOf, clearRefusalText, trimmedRun } from './clear-run.ts'

interface Outcome {
  cleared: boolean
  text: string
}

function useClearWorkMarks({ id, scheduleHorizonDays }: CommunityRecord, onEnd: (outcome: Outcome) => void) {
  const { marksApplied, weeksApplied, setWorkLocation, setWorkPattern } = useWorkLocationsApi((api) => ({
    marksApplied: api.workLocationApplied[id],
    weeksApplied: api.workPatternApplied[id],
    setWorkLocation: api.setWorkLocation,
    setWorkPattern: api.setWorkPattern,
  }))
  const [run, setRun] = useState<ClearRun | null>(null)
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  // The list of applied writes to watch depends on what is in flight: marks while `step` points at
  // a stretch, weeks once it is past the last.
  const write = useNonceWrite({
    applied: run?.chunks[run.step] ? marksApplied : weeksApplied,
    onApplied: () => run && advance({ ...run, step: run.step + 1 }),
    onFailed(error) {
      if (!run) return
      const trimmed = trimmedRun(run, error)
      if (trimmed) advance(trimmed)
      else end({ cleared: false, text: clearRefusalText(error, run) })
    },
  })

  // Going back to null is what frees the hook for another run. The outcome stays until the next
  // one begins.
  function end(result: Outcome) {
    setRun(null)
    setOutcome(result)
    onEnd(result)
  }

  // Works from `next`, since `run` still holds the previous step during this call. With three
  // stretches, steps 0 to 2 clear marks, step 3 clears the usual week and step 4 ends the run. The
  // exact match with the length keeps the week from being sent again at step 4.
  function advance(next: ClearRun): void {
    setRun(next)
    const chunk = next.chunks[next.step]
    if (chunk)
      write.start('work-location-set', (nonce) => setWorkLocation(id, { ...chunk, part: 'day', location: null }, nonce))
    else if (next.withPattern && next.step === next.chunks.length)
      write.start('work-pattern-set', (nonce) => setWorkPattern(id, [], nonce))
    else end({ cleared: true, text: 'Your marks are cleared.' })
  }

  function begin(withPattern: boolean) {
    // A day more on each side of the day in UTC holds the window of every time zone.
    const today = calendarDayFromDayNumber(Math.floor(Date.now() / DAY_MS))
    const days = workLocationWindow(today, scheduleHorizonDays ?? SCHEDULE_HORIZON_DEFAULT_DAYS, 1)
    setOutcome(null)
    advance({ chunks: chunksOf(days, MAX_WORK_LOCATION_SET_DAYS), step: 0, withPattern, trimmed: [] })
  }
  return { busy: run !== null, outcome, begin }
}

export type ClearMyMarks = ReturnType<typeof useClearMyMarks>

/** The run outlives the note that starts it. While the note isn't `shown`, toasts tell how it goes. */
export function useClearMyMarks(community: CommunityRecord) {
  const toast = useToast()
  // A ref rather than state, so the end of a run reads whether the note is open at that moment,
  // not when the run began.
  const shown = useRef(false)
  const { authed, withPattern } = useConnectionApi((api) => ({
    authed: api.authed,
    withPattern: api.features.workPatterns === true,
  }))
  const run = useClearWorkMarks(community, ({ cleared, text }) => {
    if (!shown.current) toast(text, cleared ? 'success' : 'error')
  })
  const begin = useStable(() => {
    // A second start would replace the run whose write is still in flight.
    if (run.busy) return
    if (!shown.current) toast('Clearing where you work…', 'info')
    run.begin(withPattern)
  })
  return { ...run, begin, authed, shown }
}
