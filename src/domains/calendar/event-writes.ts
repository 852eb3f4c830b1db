import type { EventDraft, EventPatch, EventScope, InviteeChange, Rsvp } from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'

/** None of them waits: the server answers with the changed event, or with a refusal that becomes a toast. */
export const eventWrites = (send: Send) => ({
  createCommunityEvent(communityId: string, draft: EventDraft) {
    send({ type: 'community-event-create', communityId, ...draft })
  },
  updateCommunityEvent(communityId: string, eventId: string, patch: EventPatch) {
    send({ type: 'community-event-update', communityId, eventId, ...patch })
  },
  reattachCommunityEvent(communityId: string, eventId: string) {
    send({ type: 'community-event-update', communityId, eventId, reattach: true })
  },
  deleteCommunityEvent(communityId: string, eventId: string, scope?: EventScope) {
    send({ type: 'community-event-delete', communityId, eventId, ...(scope && { scope }) })
  },
  rsvpCommunityEvent(communityId: string, eventId: string, rsvp: Rsvp) {
    send({ type: 'community-event-rsvp', communityId, eventId, rsvp })
  },
  inviteToCommunityEvent(communityId: string, eventId: string, { add, remove }: InviteeChange) {
    send({ type: 'community-event-invite', communityId, eventId, add, remove })
  },
})
