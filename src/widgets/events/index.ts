export { CalendarPanelFrame } from './CalendarPanelFrame.tsx'
export { EventCard, type EventCardActions } from './EventCard.tsx'
export { UpcomingEventStrip } from './UpcomingEventStrip.tsx'
export { type EventActions, useEventActions } from './use-event-actions.tsx'
