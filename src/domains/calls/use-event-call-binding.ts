// Ties the running call to its event: notices when the meeting goes on in another room, and when the community is gone.
import { useEffect, useMemo, useState } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { pick, type Source, useSelected, watch } from '../../ground/state/source.ts'
import { type ShowToast, useDismissToasts } from '../../ground/ui/feedback/index.ts'
import { type ActiveEventCall, canJoinEvent, type EventsApi, REJOIN_WHY, reportJoinFailure } from '../calendar/index.ts'
import type { CommunitiesApi } from '../communities/index.ts'
import type { CallState } from './state.ts'

/** "released": the event's call stopped running while the person stayed in its room. */
type Phase = 'pending' | 'live' | 'released' | 'moved'

const COMMUNITY_GONE = "That meeting's call ended — you're no longer in that community."
const REJOIN_TOAST = 'event-call-moved'

function nextEventCallPhase(phase: Phase, live: boolean | undefined): Phase {
  if (phase === 'pending' && live) return 'live'
  if (phase === 'live' && live === false) return 'released'
  return phase === 'released' && live ? 'moved' : phase
}

interface BindingOptions {
  state: Source<Pick<CallState, 'binding' | 'room'>>
  events: Source<EventsApi>
  communities: Source<Pick<CommunitiesApi, 'communities' | 'communitiesLoaded'>>
  toast: ShowToast
  leave(): void
}

interface EventCall {
  communityId: string
  eventId: string
}

/** Looks at every change of the list, since the call can stop and run again between two draws. */
function followPhase({ events, toast }: BindingOptions, { communityId, eventId }: EventCall, onMoved: () => void) {
  const rejoin = () => void reportJoinFailure(events.get().joinCommunityEvent(communityId, eventId), toast)
  let phase: Phase = 'pending'
  return watch(events, ({ communityEvents }) => {
    const event = communityEvents[communityId]?.find(({ id }) => id === eventId)
    if (!event || phase === 'moved') return
    phase = nextEventCallPhase(phase, event.live)
    if (phase !== 'moved') return
    onMoved()
    if (!canJoinEvent(event, Date.now())) return
    toast(`${REJOIN_WHY}.`, 'warn', { key: REJOIN_TOAST, duration: 0, action: { label: 'Rejoin', onClick: rejoin } })
  })
}

function leaveWithCommunity({ communities, toast, leave }: BindingOptions, communityId: string) {
  let left = false
  return watch(communities, (api) => {
    if (left || !api.communitiesLoaded || api.communities[communityId]) return
    left = true
    leave()
    toast(COMMUNITY_GONE, 'warn')
  })
}

export function useEventCallBinding(options: BindingOptions): ActiveEventCall | null {
  const latest = useLatest(options)
  const dismissToasts = useDismissToasts()
  const { binding, room } = useSelected(options.state, pick('binding', 'room'))
  const bound = useMemo(() => (binding.kind === 'event' ? { ...binding, room } : null), [binding, room])
  const [movedCall, setMovedCall] = useState<EventCall | null>(null)

  useEffect(() => {
    if (!bound) return
    const { pinCommunityEvents } = latest.current.events.get()
    pinCommunityEvents(bound.communityId)
    const stopPhase = followPhase(latest.current, bound, () => setMovedCall(bound))
    const stopCommunity = leaveWithCommunity(latest.current, bound.communityId)
    return () => {
      stopPhase()
      stopCommunity()
      pinCommunityEvents(null)
      dismissToasts([REJOIN_TOAST])
    }
  }, [bound, latest, dismissToasts])

  return useMemo(() => bound && { eventId: bound.eventId, moved: movedCall === bound }, [bound, movedCall])
}
