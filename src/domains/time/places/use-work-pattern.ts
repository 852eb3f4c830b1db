/*
 * Drives the form for the usual week. The draft holds a morning and an afternoon choice per
 * weekday, and is turned into a pattern to compare with the held one, to check against the limit
 * and to send. Waiting for a new read comes before the other reasons to block. Saving and clearing
 * both go through `usePlaceForm`, which moves the baseline once the write lands.
 */
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { sameWorkPattern } from '../../../../shared/time/places/patterns.ts'
import { workPatternChangeIssues } from '../../../../shared/time/places/policy.ts'
import type { WorkLocationRead } from '../work-locations/read.ts'
import { useWorkLocationsApi } from '../work-locations/sync.ts'
import { limitVerdict, usePlaceForm } from './use-place-form.ts'
import {
  atLiveOffices,
  type PatternDay,
  workPatternDraftOf,
  workPatternOfDraft,
  workPatternOwnMarks,
} from './work-pattern-draft.ts'

const WORK_PATTERN_UNCHANGED = 'Nothing to change — this is already your usual week.'
const WORK_PATTERN_WAITS = 'Your usual week is being read again.'

export function useWorkPatternForm({ id, workLimit: limit }: CommunityRecord, userId: string, read: WorkLocationRead) {
  const { applied, stale, officesKnown, setWorkPattern, requestWorkPatterns } = useWorkLocationsApi((api) => ({
    applied: api.workPatternApplied[id],
    stale: api.workPatterns[id]?.stale,
    // The offices come with the marks, which may be answered later than the usual weeks.
    officesKnown: api.workLocations[id]?.stale === false,
    setWorkPattern: api.setWorkPattern,
    requestWorkPatterns: api.requestWorkPatterns,
  }))
  const held = read.patternOf(userId)
  const { dirty, idle, flight, edit, send, statusWith, ...form } = usePlaceForm({
    frameType: 'work-pattern-set',
    seed: workPatternDraftOf(held),
    // Drafts are compared by the pattern they make, so a difference that never reaches the pattern
    // doesn't count as an edit.
    same: (a, b) => sameWorkPattern(workPatternOfDraft(a), workPatternOfDraft(b)),
    applied,
    // The sent draft isn't needed here, as this read is asked per community and not per day.
    readAgain: () => requestWorkPatterns(id),
  })
  const shown = atLiveOffices(form.draft, read)
  // Until the offices are known, the draft is sent as it stands, because the offices at hand can't
  // yet tell which ones still exist. The form shows the adjusted draft either way.
  const week = workPatternOfDraft(officesKnown ? shown : form.draft)

  const { weeks, own } = workPatternOwnMarks(read, userId)
  // An empty week skips the limit, so emptying the form is never held back by it.
  const verdict = limitVerdict(limit, week.length > 0 ? workPatternChangeIssues(limit, held, week, weeks, own) : [])
  // A stale week may hide what another device saved meanwhile.
  const waiting = stale ? WORK_PATTERN_WAITS : null
  const blocked = waiting ?? (sameWorkPattern(week, held) ? WORK_PATTERN_UNCHANGED : verdict.block)
  const clearBlocked = waiting ?? (held.length === 0 ? 'You have no usual week to clear.' : null)

  // Starts from the draft itself and not from `shown`, so editing one weekday doesn't carry the
  // office adjustment into the other days.
  const change = (weekday: number, next: (day: PatternDay) => PatternDay) =>
    edit(form.draft.map((day, at) => (at === weekday ? next(day) : day)))

  return {
    draft: shown,
    dirty,
    idle,
    flight,
    blocked,
    clearBlocked,
    limitWarning: verdict.warning,
    status: statusWith(blocked),
    setDay: (weekday: number, choice: string) => change(weekday, () => ({ am: choice, pm: choice, split: false })),
    setHalf: (weekday: number, half: 'am' | 'pm', choice: string) =>
      change(weekday, (day) => ({ ...day, [half]: choice, split: true })),
    // The afternoon takes the morning's choice in both directions. Joining a day with A in the
    // morning and B in the afternoon gives A for both, and B is lost.
    toggleSplit: (weekday: number) => change(weekday, ({ am, split }) => ({ am, pm: am, split: !split })),
    save() {
      if (!blocked) send(form.draft, (nonce) => setWorkPattern(id, week, nonce))
    },
    clear() {
      // `send` has its own idle check, but `edit` runs before it and would empty the form with
      // nothing sent.
      if (clearBlocked || !idle) return
      const empty = workPatternDraftOf([])
      edit(empty)
      send(empty, (nonce) => setWorkPattern(id, [], nonce))
    },
  }
}
