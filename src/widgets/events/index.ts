export { CalendarPanelFrame } from './CalendarPanelFrame.tsx'
export { EventCard } from './EventCard.tsx'
export { UpcomingEventStrip } from './UpcomingEventStrip.tsx'
export { useEventActions } from './use-event-actions.tsx'
