import type { CommunityEvent } from '../../../shared/frames/index.ts'

/** A one-off of an hour in the community "yard". */
export function eventOf(id: string, fields: Partial<CommunityEvent> = {}): CommunityEvent {
  const { startsAt = Date.UTC(2026, 2, 2, 9) } = fields
  return {
    id,
    communityId: 'yard',
    title: id,
    description: '',
    startsAt,
    endsAt: startsAt + 3_600_000,
    channelId: null,
    visibility: 'channel',
    ringing: false,
    recurrence: 'none',
    attendees: [],
    createdBy: 'me',
    ...fields,
  }
}
