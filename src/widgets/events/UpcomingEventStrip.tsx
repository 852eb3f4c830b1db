import CalendarClock from 'lucide-react/icons/calendar-clock'
import { relativeRemaining, relativeUntil } from '../../../shared/days.ts'
import type { CommunityEvent } from '../../../shared/frames/index.ts'
import {
  type ActiveEventCall,
  canJoinEvent,
  isEventMarker,
  myRsvp,
  useEventJoin,
  useEventsApi,
} from '../../domains/calendar/index.ts'
import { useChannelPerms } from '../../domains/communities/index.ts'
import { useNowTick } from '../../ground/state/now-tick.ts'
import { eventCallState, InCallStatus, JoinButton } from './EventCallControl.tsx'
import styles from './UpcomingEventStrip.module.css'

interface StripProps {
  communityId: string
  selfId: string
  activeEventCall?: ActiveEventCall | null
}

/** Whoever presses "Join" as their own meeting begins would be in another one, which they have declined. */
function eventToShow(events: readonly CommunityEvent[], selfId: string, joinedId: string | undefined, now: number) {
  const isOpen = (event: CommunityEvent) => event.endsAt >= now && !isEventMarker(event)
  const own = events.filter((event) => myRsvp(event, selfId) !== 'no')
  return (
    events.find(({ id }) => id === joinedId) ??
    own.find(({ live }) => live) ??
    own.find((event) => isOpen(event) && canJoinEvent(event, now)) ??
    events.find(({ live }) => live) ??
    events.find(isOpen)
  )
}

function timing({ live, startsAt, endsAt }: CommunityEvent, now: number): string {
  if (live) return 'in progress'
  return now >= startsAt ? relativeRemaining('ends', endsAt, now) : relativeUntil('starts', startsAt, now)
}

/** Stands above a channel's messages, and draws nothing without an event to show. */
export function UpcomingEventStrip({ communityId, selfId, activeEventCall }: StripProps) {
  const now = useNowTick()
  const event = useEventsApi((api) =>
    eventToShow(api.communityEvents[communityId] ?? [], selfId, activeEventCall?.eventId, now),
  )
  if (!event) return null
  return (
    <section key={event.id} className={styles.strip} aria-label="Upcoming event">
      <CalendarClock className="icon s" aria-hidden />
      <b className="cut" title={event.title}>
        {event.title}
      </b>
      <span className={styles.timing}>{timing(event, now)}</span>
      <CallEnd {...{ communityId, activeEventCall, event, now }} />
    </section>
  )
}

interface CallEndProps extends Omit<StripProps, 'selfId'> {
  event: CommunityEvent
  now: number
}

function CallEnd({ communityId, activeEventCall, event, now }: CallEndProps) {
  const { canJoinVoice } = useChannelPerms(communityId)
  const { join, joiningEvents } = useEventJoin()
  const call = eventCallState(event, activeEventCall, now)
  if (call === 'here' || (call === 'rejoin' && !canJoinVoice)) return <InCallStatus />
  if (!canJoinEvent(event, now)) return null
  if (!canJoinVoice) return <span>Voice calls are off</span>
  const joining = joiningEvents[event.id] === true
  return <JoinButton rejoin={call === 'rejoin'} joining={joining} onJoin={() => join(communityId, event.id)} />
}
