// Where people work: the marks of the days that were asked for, the usual weeks and the offices.
import type {
  CommunityRecord,
  ServerFrame,
  WorkLocationSpan,
  WorkPatternEntry,
} from '../../../../shared/frames/index.ts'
import { addCalendarDays, type DayRange, rangeCovering, sharedDays } from '../../../../shared/time/calendar-days.ts'
import { normalizeWorkPattern, withoutDeadPatternOffices } from '../../../../shared/time/places/patterns.ts'
import {
  expandWorkLocationSpans,
  replaceWorkLocationRange,
  withoutDeadOffices,
  workLocationSpans,
} from '../../../../shared/time/places/spans.ts'
import type { WorkLocation, WorkOffice } from '../../../../shared/time/work-location.ts'
import { pruneWhere } from '../../../ground/chat/prune.ts'
import { type ByKey, patched, withKey, without } from '../../../ground/state/records.ts'
import { changeEach, changeHeld, onlyCommunities, withNonce } from '../maps.ts'
import type { TimeFrame } from '../state.ts'

interface Held<Row> {
  /** A member without rows has no entry. */
  byUser: ByKey<readonly Row[]>
  /** From a reconnect until the next answer. Still drawn, but asked for again. */
  stale: boolean
}

export interface HeldWorkLocations extends Held<WorkLocationSpan> {
  /** The days answered for: sorted, and no two touch. */
  ranges: readonly DayRange[]
}

export type HeldWorkPatterns = Held<WorkPatternEntry>

/** Every map is by community id. */
export interface WorkLocationState {
  workLocations: ByKey<HeldWorkLocations>
  workPatterns: ByKey<HeldWorkPatterns>
  workOffices: ByKey<readonly WorkOffice[]>
  /** The nonces of the person's latest writes that landed. */
  workLocationApplied: ByKey<readonly string[]>
  workOfficeApplied: ByKey<readonly string[]>
  workPatternApplied: ByKey<readonly string[]>
}

export const EMPTY_WORK_LOCATION_STATE: WorkLocationState = {
  workLocations: {},
  workPatterns: {},
  workOffices: {},
  workLocationApplied: {},
  workOfficeApplied: {},
  workPatternApplied: {},
}

type Changes = Partial<WorkLocationState>

/**
 * Folds each range into the last one when it overlaps it or starts the day after. 1–3 March and
 * 4–6 March become 1–6 March, while 1–3 and 5–6 March stay apart because the 4th is unknown.
 */
function mergeDayRanges(ranges: readonly DayRange[]): DayRange[] {
  const merged: DayRange[] = []
  // Days are written year first with padded numbers, so text order is date order. The loop needs
  // that order, as it compares with the last merged range only.
  for (const range of ranges.toSorted((a, b) => a.fromDay.localeCompare(b.fromDay))) {
    const last = merged.at(-1)
    if (last && range.fromDay <= addCalendarDays(last.toDay, 1)) merged[merged.length - 1] = rangeCovering(last, range)
    else merged.push(range)
  }
  return merged
}

/**
 * An empty list removes the entry, so clearing a member's last mark leaves no empty array behind.
 */
const withRows = <Row>(byUser: ByKey<readonly Row[]>, userId: string, rows: readonly Row[]) =>
  rows.length > 0 ? withKey(byUser, userId, rows) : without(byUser, userId)

const byUserOf = <Row>(entries: (readonly [string, readonly Row[]])[]): ByKey<readonly Row[]> =>
  Object.fromEntries(entries.filter(([, rows]) => rows.length > 0))

/**
 * Merges the answer for one range into what is held. The answer is complete for its days: a held
 * member whom it doesn't name loses the marks inside the range and keeps those outside it.
 */
function withMarks(
  before: HeldWorkLocations | undefined,
  { fromDay, toDay, members }: TimeFrame<'work-locations'>,
): HeldWorkLocations {
  // Changes may have been missed while the connection was gone, so the first answer after a
  // reconnect drops all older marks and ranges. If they were kept, `stale: false` below would
  // vouch for days that weren't asked for again.
  const kept = before?.stale ? undefined : before
  const incoming = new Map(members.map(({ userId, spans }) => [userId, spans]))
  // Held members are gone through as well as the named ones, or marks that were removed in the
  // meantime would stay.
  const userIds = new Set([...Object.keys(kept?.byUser ?? {}), ...incoming.keys()])
  const spansOf = (userId: string) =>
    replaceWorkLocationRange(kept?.byUser[userId] ?? [], fromDay, toDay, incoming.get(userId) ?? [])
  return {
    ranges: mergeDayRanges([...(kept?.ranges ?? []), { fromDay, toDay }]),
    byUser: byUserOf([...userIds].map((userId) => [userId, spansOf(userId)])),
    stale: false,
  }
}

/** Days outside the held ranges aren't stored. */
function patchUser(held: HeldWorkLocations, update: TimeFrame<'work-location-update'>): HeldWorkLocations {
  // The update is cut to the held ranges. With 1–3 and 8–10 March held, an update for 2–9 March
  // rewrites 2–3 and 8–9. Marks for the 4th to the 7th would have no range to say that those days
  // are known.
  const spans = held.ranges
    .flatMap((range) => sharedDays(range, update) ?? [])
    .reduce<readonly WorkLocationSpan[]>(
      (marks, { fromDay, toDay }) => replaceWorkLocationRange(marks, fromDay, toDay, update.spans),
      held.byUser[update.userId] ?? [],
    )
  return patched(held, { byUser: withRows(held.byUser, update.userId, spans) })
}

/** A day at an office that was deleted reads as one at the office, without a name. */
function officeChanges(
  state: WorkLocationState,
  { communityId, offices, appliedNonce }: TimeFrame<'work-offices'>,
): Changes {
  const live = new Set(offices.map(({ id }) => id))
  // An office mark without an id is already nameless, so it doesn't count as dead and needs no
  // mending.
  const isDead = ({ location }: { location: WorkLocation }) =>
    location.kind === 'office' && location.officeId !== undefined && !live.has(location.officeId)
  // Spans are expanded before the dead offices are taken out and packed again afterwards. Without
  // a dead office the same array is returned, so members whom the deletion doesn't touch cost no
  // rebuilding.
  const mendMarks = (spans: readonly WorkLocationSpan[]) =>
    spans.some(isDead) ? workLocationSpans(withoutDeadOffices(expandWorkLocationSpans(spans), live)) : spans
  const mendWeek = (week: readonly WorkPatternEntry[]) =>
    week.some(isDead) ? withoutDeadPatternOffices(week, live) : week
  // The office list is replaced whole, and the marks and weeks are mended in the same step, so no
  // state in between shows a mark whose office is no longer in the list.
  return {
    workOffices: withKey(state.workOffices, communityId, offices),
    workOfficeApplied: withNonce(state.workOfficeApplied, communityId, appliedNonce),
    workLocations: changeHeld(state.workLocations, communityId, (held) =>
      patched(held, { byUser: changeEach(held.byUser, mendMarks) }),
    ),
    workPatterns: changeHeld(state.workPatterns, communityId, (held) =>
      patched(held, { byUser: changeEach(held.byUser, mendWeek) }),
    ),
  }
}

/** Where the feature is off, nothing of it stays but the offices. */
function withoutSwitchedOff(state: WorkLocationState, communities: readonly CommunityRecord[]): WorkLocationState {
  // A community that isn't among the given records counts as on. `community-upsert` passes a
  // single record and relies on this, or it would wipe the marks of all the others.
  const isOn = (communityId: string) =>
    !communities.some(({ id, workLocationsOff }) => workLocationsOff && id === communityId)
  return patched(state, {
    workLocations: pruneWhere(state.workLocations, isOn),
    workPatterns: pruneWhere(state.workPatterns, isOn),
  })
}

/**
 * Takes the marks and weeks of people who left out of one community. Offices belong to the
 * community and not to a member, so they aren't touched.
 */
function withoutMembers(state: WorkLocationState, communityId: string, removedIds: readonly string[]): Changes {
  const stays = (userId: string) => !removedIds.includes(userId)
  return {
    workLocations: changeHeld(state.workLocations, communityId, (held) =>
      patched(held, { byUser: pruneWhere(held.byUser, stays) }),
    ),
    workPatterns: changeHeld(state.workPatterns, communityId, (held) =>
      patched(held, { byUser: pruneWhere(held.byUser, stays) }),
    ),
  }
}

/**
 * Returns just the maps that a frame changes, and the reducer lays them over the state. Answers to
 * a request use `withKey` and so can create a community's entry, while updates go through
 * `changeHeld` and work on an entry that is there.
 */
function changesBy(state: WorkLocationState, frame: ServerFrame): Changes {
  const { workLocations, workPatterns } = state
  switch (frame.type) {
    case 'work-locations':
      return {
        workLocations: withKey(workLocations, frame.communityId, withMarks(workLocations[frame.communityId], frame)),
        workOffices: withKey(state.workOffices, frame.communityId, frame.offices),
      }
    // The nonce is passed on whether or not any of the days are held, because the person's write
    // has landed either way.
    case 'work-location-update':
      return {
        workLocations: changeHeld(workLocations, frame.communityId, (held) => patchUser(held, frame)),
        workLocationApplied: withNonce(state.workLocationApplied, frame.communityId, frame.appliedNonce),
      }
    case 'work-patterns': {
      // An answer about usual weeks has no range and covers the whole community, so it replaces
      // the rows instead of being merged into them.
      const byUser = byUserOf(frame.members.map(({ userId, days }) => [userId, normalizeWorkPattern(days)]))
      return { workPatterns: withKey(workPatterns, frame.communityId, { byUser, stale: false }) }
    }
    case 'work-pattern-update':
      return {
        workPatterns: changeHeld(workPatterns, frame.communityId, (held) =>
          patched(held, { byUser: withRows(held.byUser, frame.userId, normalizeWorkPattern(frame.days)) }),
        ),
        workPatternApplied: withNonce(state.workPatternApplied, frame.communityId, frame.appliedNonce),
      }
    case 'work-offices':
      return officeChanges(state, frame)
    case 'auth-ok':
      // A new sign-in means that updates may have been missed. The rows stay for drawing, but
      // `settings.ts` no longer counts them as fresh until the next answer sets `stale` back.
      // Offices have no such flag and stay as they are.
      return {
        workLocations: changeEach(workLocations, (held) => patched(held, { stale: true })),
        workPatterns: changeEach(workPatterns, (held) => patched(held, { stale: true })),
      }
    case 'community-list': {
      // Communities that left the list go first, and what remains is then checked for the switch.
      // The second step has to start from `listed`, or its result would bring the dropped ones
      // back.
      const listed = onlyCommunities(state, (communityId) => frame.communities.some(({ id }) => id === communityId))
      return withoutSwitchedOff(listed, frame.communities)
    }
    case 'community-upsert':
      return withoutSwitchedOff(state, [frame.community])
    case 'community-removed':
      return onlyCommunities(state, (id) => id !== frame.communityId)
    case 'community-member-delta':
      // Without removals the state itself is returned, so a change that only adds members alters
      // nothing here.
      return frame.removedIds?.length ? withoutMembers(state, frame.communityId, frame.removedIds) : state
    default:
      return state
  }
}

export const workLocationReducer = (state: WorkLocationState, frame: ServerFrame): WorkLocationState =>
  patched(state, changesBy(state, frame))
