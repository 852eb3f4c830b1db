import type { CommunityEvent, EventVisibility, InviteeChange, Rsvp } from '../../../shared/frames/index.ts'

export const myRsvp = ({ attendees }: CommunityEvent, selfId: string | undefined): Rsvp | 'pending' =>
  attendees.find(({ userId }) => userId === selfId)?.rsvp ?? 'pending'

export const goingCount = ({ attendees }: CommunityEvent): number =>
  attendees.filter(({ rsvp }) => rsvp === 'yes').length

const onlyIn = (ids: readonly string[], others: readonly string[]) =>
  [...new Set(ids)].filter((id) => !others.includes(id))

/** Undefined when nobody was added or removed. */
export function inviteeDiff(before: readonly string[], after: readonly string[]): InviteeChange | undefined {
  const [add, remove] = [onlyIn(after, before), onlyIn(before, after)]
  return add.length + remove.length > 0 ? { add, remove } : undefined
}

export const isWideningVisibility = (stored: EventVisibility, next: EventVisibility): boolean =>
  stored === 'invitees' && next === 'channel'
