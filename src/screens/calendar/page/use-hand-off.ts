// Takes what a notification or the org chart asked this calendar to open.
import { useEffect, useReducer } from 'react'
import {
  clearCalendarFocus,
  clearCalendarMember,
  peekCalendarFocus,
  peekCalendarMember,
  subscribeCalendarFocus,
  takeCalendarMyTime,
} from '../../../domains/calendar/index.ts'
import { useChannelPerms } from '../../../domains/communities/index.ts'
import { useTimeApi } from '../../../domains/time/index.ts'
import type { CalendarPanelTarget } from '../panel/target.ts'
import type { Calendar } from './use-calendar.ts'

/**
 * An item's id carries its kind as a prefix: the leave request r becomes the item ask:r, while a
 * request about hours keeps its bare id.
 */
export const askPage = ({ kind, id }: { kind: 'leave' | 'hours'; id: string }): CalendarPanelTarget =>
  kind === 'leave' ? { kind: 'item', id: `ask:${id}` } : { kind: 'hoursAsk', id }

/**
 * Looks for the request where it can be acted on first: the inbox of asks, then the listed sick
 * reports, then the person's own requests. Undefined means that none of the lists holds it, either
 * because it isn't there or because it hasn't arrived.
 */
function pageOfRequest(requestId: string, { data, sick }: Calendar): CalendarPanelTarget | undefined {
  const isIt = ({ id }: { id: string }) => id === requestId
  const ask = data.inbox.find(isIt)
  if (ask) return askPage(ask)
  if (sick.listed.some(isIt)) return { kind: 'inbox' }
  return data.t.mine?.some(isIt) || data.t.hoursMine?.some(isIt) ? { kind: 'mytime' } : undefined
}

/**
 * The page of one's own time also ends the editing of someone else's calendar; the other pages
 * leave it as it is.
 */
function open(page: CalendarPanelTarget, { panel, editing }: Calendar) {
  panel.request(page, null, page.kind === 'mytime' ? editing.end : undefined)
}

/**
 * Peeks at the waiting request and clears it only when its page is found, or when every list has
 * arrived and none holds it. Until then it stays, and the next draw tries again: a request that
 * isn't in a loaded inbox may still turn up in one's own list.
 */
function takeRequest(calendar: Calendar, awaitsSick: boolean) {
  const { community, data } = calendar
  const requestId = peekCalendarFocus(community.id)
  if (!requestId) return
  const page = pageOfRequest(requestId, calendar)
  const allArrived = data.t.mine && data.t.hoursMine && data.inboxState === 'loaded' && !awaitsSick
  if (page || allArrived) clearCalendarFocus(community.id, requestId)
  if (page) open(page, calendar)
}

/**
 * Waits for the rights to be known, as canEdit would otherwise turn down a member whose data is on
 * its way. The ask is cleared before it is acted on, so the draws that follow don't start the
 * editing again.
 */
function takeMember({ community, roster, editing }: Calendar) {
  const userId = peekCalendarMember(community.id)
  if (!userId || !editing.rightsKnown) return
  clearCalendarMember(community.id, userId)
  const member = roster?.[userId]
  if (member && editing.canEdit(member)) editing.start(userId)
  else if (editing.current) editing.stop() // they asked for their own, and not for whom they edited before
}

export function useHandOff(calendar: Calendar): void {
  // The asks live outside React's state, so a new one must force a draw for the effect below to
  // see it.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => subscribeCalendarFocus(redraw), [])
  const { canApproveLeave, canManageLeave } = useChannelPerms(calendar.community.id)
  const lacksSick = useTimeApi((api) => !api.sickReports[calendar.community.id]?.open)
  // Sick reports are waited for only if they are in use and the person may approve or manage
  // leave; for others the list would hold up the decision that a request can't be found.
  const awaitsSick = calendar.sick.enabled && (canApproveLeave || canManageLeave) && lacksSick
  // After every draw: an ask may be waiting for data that has just arrived.
  useEffect(() => {
    takeRequest(calendar, awaitsSick)
    takeMember(calendar)
    // Asked last, so that when one's own time was asked for as well, its page is the last to be
    // requested.
    if (takeCalendarMyTime(calendar.community.id)) open({ kind: 'mytime' }, calendar)
  })
}
