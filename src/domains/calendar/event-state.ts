import type { Clock } from '../../../shared/clock.ts'
import type { CommunityEvent, CommunityRecord } from '../../../shared/frames/index.ts'
import { pruneWhere } from '../../ground/chat/prune.ts'
import type { GatewayChannel } from '../../ground/gateway/channel.ts'
import { type ByKey, patched, withKey, without } from '../../ground/state/records.ts'

export interface MyEventsState {
  state: 'idle' | 'loading' | 'ready' | 'failed'
  /** The communities whose events the last answer didn't bring. */
  skipped: readonly string[]
}

export interface EventsState {
  /** Only of the communities that were asked for. */
  communityEvents: ByKey<readonly CommunityEvent[]>
  /** The communities whose list may be out of date. It stays on screen until it is replaced. */
  staleEvents: ByKey<true>
  joiningEvents: ByKey<true>
  myEvents: MyEventsState
}

export interface CalendarEvents {
  onEventRoom?(communityId: string, eventId: string, roomId: string): void
  /** `kind` is "start" when it starts now, anything else when it starts soon. */
  onEventFire?(kind: string, event: CommunityEvent): void
  /** The room of the call that the person is in. */
  openCallRoom?(): string | undefined
}

export interface EventSyncOptions extends CalendarEvents, Pick<GatewayChannel, 'send' | 'awaitLive' | 'selfIdRef'> {
  clock?: Clock
}

const MY_EVENTS_IDLE: MyEventsState = { state: 'idle', skipped: [] }

export const NO_EVENTS: EventsState = {
  communityEvents: {},
  staleEvents: {},
  joiningEvents: {},
  myEvents: MY_EVENTS_IDLE,
}

export const withList = (state: EventsState, communityId: string, events: readonly CommunityEvent[]): EventsState =>
  patched(state, {
    communityEvents: withKey(state.communityEvents, communityId, events),
    staleEvents: without(state.staleEvents, communityId),
  })

type ListChange = (events: readonly CommunityEvent[]) => readonly CommunityEvent[]

function changeHeld(state: EventsState, communityId: string, change: ListChange): EventsState {
  const held = state.communityEvents[communityId]
  return held ? patched(state, { communityEvents: withKey(state.communityEvents, communityId, change(held)) }) : state
}

export const withEvent = (state: EventsState, communityId: string, event: CommunityEvent): EventsState =>
  changeHeld(state, communityId, (events) => {
    const at = events.findIndex(({ id }) => id === event.id)
    return (at < 0 ? [...events, event] : events.with(at, event)).sort((a, b) => a.startsAt - b.startsAt)
  })

export const withoutEvent = (state: EventsState, communityId: string, eventId: string): EventsState =>
  changeHeld(state, communityId, (events) =>
    events.some(({ id }) => id === eventId) ? events.filter(({ id }) => id !== eventId) : events,
  )

export const markedStale = (state: EventsState, communityIds: readonly string[]): EventsState =>
  patched(state, { staleEvents: communityIds.reduce((stale, id) => withKey(stale, id, true), state.staleEvents) })

/** Their marks stay. */
export const withoutStaleLists = (state: EventsState, among: (communityId: string) => boolean): EventsState =>
  patched(state, { communityEvents: pruneWhere(state.communityEvents, (id) => !(state.staleEvents[id] && among(id))) })

export const onlyCommunities = (state: EventsState, keep: (communityId: string) => boolean): EventsState =>
  patched(state, {
    communityEvents: pruneWhere(state.communityEvents, keep),
    staleEvents: pruneWhere(state.staleEvents, keep),
  })

/** Changes whenever the events that the person may see can have changed with their rights. */
export function eventAudienceKey({ channels, myPerms }: CommunityRecord): string {
  const channelIds = [...new Set([...channels.map(({ id }) => id), ...Object.keys(myPerms.channels)])].sort()
  const masks = channelIds.map((id) => `${id}:${myPerms.channels[id] ?? '-'}`)
  return [myPerms.community, myPerms.authority ?? '', ...masks].join('|')
}
