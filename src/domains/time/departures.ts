/*
 * Takes departed members out of what the time state holds for one community. Two shapes are
 * handled: records keyed by user id lose entries, and lists lose the rows that carry a departed
 * `userId`. Each map is changed through `here`, which fixes the community, and the results go into
 * a single patch.
 */
import { pruneWhere } from '../../ground/chat/prune.ts'
import { type ByKey, patched } from '../../ground/state/records.ts'
import { changeEach, changeHeld } from './maps.ts'
import type { TimeState } from './state.ts'

/** Forgets all about members who have left. The viewer's own lists stay. */
export function withoutMembers(state: TimeState, communityId: string, removedIds: readonly string[]): TimeState {
  const stays = (userId: string) => !removedIds.includes(userId)
  const entries = <Value>(byUser: ByKey<Value>) => pruneWhere(byUser, stays)
  // A list that loses nobody is returned as it is, so a comparison by identity sees no change.
  const rows = <Row extends { userId: string }>(list: readonly Row[]) =>
    list.every(({ userId }) => stays(userId)) ? list : list.filter(({ userId }) => stays(userId))
  // `NoInfer` lets the map alone decide the type, so a change that returns another shape doesn't
  // compile.
  const here = <Value>(map: ByKey<Value>, change: (held: Value) => NoInfer<Value>) =>
    changeHeld(map, communityId, change)

  // Of requests and reports, only the `pending` and `open` lists are filtered. Where one isn't
  // held, its missing value is passed on instead of an empty list.
  return patched(state, {
    memberSchedules: here(state.memberSchedules, entries),
    scheduleCorrections: here(state.scheduleCorrections, entries),
    scheduleDeviations: here(state.scheduleDeviations, entries),
    leaveBalances: here(state.leaveBalances, entries),
    leaveMemberApproved: here(state.leaveMemberApproved, entries),
    sickHistory: here(state.sickHistory, entries),
    teamAbsences: here(state.teamAbsences, (held) => patched(held, { byUser: entries(held.byUser) })),
    leaveSetupLists: here(state.leaveSetupLists, (years) => changeEach(years, rows)),
    leavePayrolls: here(state.leavePayrolls, (held) => patched(held, { rows: rows(held.rows) })),
    leaveRequests: here(state.leaveRequests, (held) => patched(held, { pending: held.pending && rows(held.pending) })),
    scheduleRequests: here(state.scheduleRequests, (held) =>
      patched(held, { pending: held.pending && rows(held.pending) }),
    ),
    sickReports: here(state.sickReports, (held) => patched(held, { open: held.open && rows(held.open) })),
  })
}
