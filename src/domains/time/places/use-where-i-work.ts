/*
 * Drives the form for marking a day or a stretch of days with a place, or clearing them. The draft
 * starts from the marks held for the day and is turned into two possible writes on every render,
 * one to save and one to clear. Both go through the same checks, and the results decide which
 * button is blocked and which text the status shows. Sending, the baseline and offline handling
 * come from `usePlaceForm`.
 */
import type { CommunityRecord, WorkLocationPart } from '../../../../shared/frames/index.ts'
import type { DayRange } from '../../../../shared/time/calendar-days.ts'
import { MAX_WORK_LOCATION_RANGE_DAYS } from '../../../../shared/time/limits.ts'
import type { WorkLocationRead } from '../work-locations/read.ts'
import { useWorkLocationsApi } from '../work-locations/sync.ts'
import { chunksOf } from './clear-run.ts'
import { limitVerdict, usePlaceForm } from './use-place-form.ts'
import {
  checkWorkWrite,
  pickWorkPart,
  sameWorkDraft,
  type WorkDraft,
  workDayMarks,
  workDraftWrite,
  workPlaceFields,
  workSeedDraft,
  workStretchOf,
} from './work-draft.ts'

const WORK_FORM_UNCHANGED = 'Nothing to change — this is already what these days say.'
const WORK_FORM_NOTHING_TO_CLEAR = 'There is nothing to clear here.'
const WORK_FORM_CLEAR_HELD = 'Clear is held back: '
const WORK_FORM_REPLACES_HALVES = 'Several days are whole days: this replaces the morning and afternoon marks on them.'
const WORK_FORM_WAITS = 'This day hasn’t loaded yet.'

export type WhereIWork = ReturnType<typeof useWhereIWorkForm>

/** The form by which the signed-in member marks a day. Another day needs a new form. */
export function useWhereIWorkForm(community: CommunityRecord, userId: string, day: string, read: WorkLocationRead) {
  const { id, workLimit: limit } = community
  const { applied, stale, setWorkLocation, requestWorkLocations } = useWorkLocationsApi((api) => ({
    applied: api.workLocationApplied[id],
    stale: api.workLocations[id]?.stale,
    setWorkLocation: api.setWorkLocation,
    requestWorkLocations: api.requestWorkLocations,
  }))
  const seed = workDayMarks(read, userId, day)
  const { draft, dirty, idle, flight, edit, send, statusWith } = usePlaceForm({
    frameType: 'work-location-set',
    seed: workSeedDraft(seed, day),
    same: sameWorkDraft,
    applied,
    // A draft may span more days than one read allows, so the question is split as well.
    readAgain: (sent) => readInSteps(sent, (from, to) => requestWorkLocations(id, from, to)),
  })

  // An office that was deleted meanwhile shows, and is sent, as any office.
  const officeId = read.offices.some((office) => office.id === draft.officeId) ? draft.officeId : ''
  const write = workDraftWrite({ ...draft, officeId })
  // Same days and part as the save, with the place set to null, so clearing is judged by its own
  // effect on the limit.
  const clearWrite = { ...write, location: null }
  const saving = checkWorkWrite(write, read, userId, limit)
  const clearing = checkWorkWrite(clearWrite, read, userId, limit)
  const onSave = limitVerdict(limit, saving.limitIssues)

  // Until then, the form would overwrite marks that the member hasn't seen.
  const waiting = stale || !read.covers(day, day) ? WORK_FORM_WAITS : null
  // The first reason wins: a refused write, then marks that aren't loaded, then a draft that
  // changes nothing, and the limit last. "Nothing to change" can't be trusted before the marks are
  // loaded, so it has to come after the waiting.
  const blocked = saving.refusal ?? waiting ?? (saving.changesNothing ? WORK_FORM_UNCHANGED : onSave.block)
  const clearRefusal = clearing.refusal ?? waiting ?? (clearing.changesNothing ? WORK_FORM_NOTHING_TO_CLEAR : null)
  // Kept apart from the other reasons because the status explains it in words of its own, and only
  // when it has nothing to say about saving.
  const clearLimit = clearRefusal ? null : limitVerdict(limit, clearing.limitIssues).block
  const clearBlocked = clearRefusal ?? clearLimit

  return {
    draft: { ...draft, officeId },
    dirty,
    idle,
    flight,
    blocked,
    clearBlocked,
    limitWarning: onSave.warning,
    oneDay: draft.fromDay === draft.toDay,
    stretch: workStretchOf(seed, draft),
    status:
      statusWith(blocked, saving.replacesHalves && WORK_FORM_REPLACES_HALVES) ||
      (clearLimit ? WORK_FORM_CLEAR_HELD + clearLimit : ''),
    // Merges into the current draft, so a caller passes just the fields that change.
    set: (fields: Partial<WorkDraft>) => edit({ ...draft, ...fields }),
    pickPart: (part: WorkLocationPart) => edit(pickWorkPart(draft, part, seed)),
    // The block is checked here and not just shown, so a call from elsewhere than the button can't
    // get past it. `send` adds the check for being offline or busy.
    save() {
      if (!blocked) send(draft, (nonce) => setWorkLocation(id, write, nonce))
    },
    clear() {
      if (!clearBlocked) send({ ...draft, ...workPlaceFields() }, (nonce) => setWorkLocation(id, clearWrite, nonce))
    },
  }
}

/** A write may cover more days than one read. */
function readInSteps(days: DayRange, ask: (fromDay: string, toDay: string) => void) {
  // With a limit of 31 days, a stretch of 70 would be asked as 31, 31 and 8. Days in reverse order
  // ask for nothing.
  for (const { fromDay, toDay } of chunksOf(days, MAX_WORK_LOCATION_RANGE_DAYS)) ask(fromDay, toDay)
}
