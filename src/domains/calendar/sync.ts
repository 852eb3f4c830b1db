// Calendars and events. Not built yet.
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'

export interface CalendarEvent {
  id: string
  communityId: string
  title: string
  /** It rings its members when it starts. */
  ringing?: boolean
}

/** The event whose call the person is in. */
export interface ActiveEventCall {
  communityId: string
  eventId: string
}

export interface CalendarEvents {
  onEventRoom?(communityId: string, eventId: string, roomId: string): void
  /** `kind` is "start" when it starts now, anything else when it starts soon. */
  onEventFire?(kind: string, event: CalendarEvent): void
}

export interface EventsApi {
  requestCommunityEvents(communityId: string): void
}

const NONE = inertSlice<EventsApi>({ requestCommunityEvents() {} })

export const useEventSync = (_options: CalendarEvents): Slice<EventsApi> => NONE

export const EventsContext = domainContext<EventsApi>('useEventsApi')
export const useEventsApi = selectorHook(EventsContext)
