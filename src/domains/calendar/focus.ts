// What a community's calendar is to open on, once it is shown.
import { pruneWhere } from '../../ground/chat/prune.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'

interface CalendarFocus {
  requestId?: string
  /** The account's own time. */
  myTime?: true
}

/** By community. The calendar takes its own entry out. */
export const calendarFocus = createStore<ByKey<CalendarFocus>>({})

const focus = (communityId: string, on: CalendarFocus) =>
  calendarFocus.update((all) => withKey(all, communityId, { ...all[communityId], ...on }))

export const focusCalendarRequest = (communityId: string, requestId: string): void => focus(communityId, { requestId })

export const focusCalendarMyTime = (communityId: string): void => focus(communityId, { myTime: true })

export const dropCalendarFocusOutside = (keep: ReadonlySet<string>): void =>
  calendarFocus.update((all) => pruneWhere(all, (communityId) => keep.has(communityId)))
