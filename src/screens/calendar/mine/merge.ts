// The events of every community as one list, and how they are told apart.
import type { CommunityEvent, CommunityRecord } from '../../../../shared/frames/index.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { resolveAvatarColor } from '../../../ground/ui/identity/index.ts'
import type { Decorate } from '../views/view-props.ts'

/**
 * By community id. No entry means that the events haven't come; an empty list means that there are
 * none.
 */
type Lists = ByKey<readonly CommunityEvent[]>
type Listed = readonly { id: string }[]

export interface CommunityTone {
  id: string
  name: string
  color: string
}

export const isAttendee = ({ attendees }: CommunityEvent, selfId: string): boolean =>
  attendees.some(({ userId }) => userId === selfId)

/** An invitation that wasn't answered counts. */
export const isMyEvent = ({ createdBy, attendees }: CommunityEvent, selfId: string): boolean =>
  createdBy === selfId || attendees.some(({ userId, rsvp }) => userId === selfId && rsvp !== 'no')

/**
 * Goes by `communities`: a list of any other community is left out, and a community without a list
 * adds nothing. The sort works on the new array that `filter` made, so `lists` stays as it was.
 * Events that start together keep the order of their communities.
 */
export const mergeMyEvents = (lists: Lists, communities: Listed, whose: { selfId: string; mineOnly: boolean }) =>
  communities
    .flatMap(({ id }) => lists[id] ?? [])
    .filter((event) => !whose.mineOnly || isMyEvent(event, whose.selfId))
    .sort((a, b) => a.startsAt - b.startsAt)

/**
 * An empty list counts as loaded: with the lists { a: [] } and the communities a and b, this gives
 * ['b'].
 */
export const myCalendarMissing = (lists: Lists, communities: Listed): string[] =>
  communities.flatMap(({ id }) => (lists[id] ? [] : id))

export const communityTones = (communities: readonly CommunityRecord[]): CommunityTone[] =>
  communities.map(({ id, name, iconAccent }) => ({ id, name, color: resolveAvatarColor(iconAccent, id) }))

/**
 * An event whose community has no tone gets no decoration at all.
 */
export const myEventDecorator =
  (tones: readonly CommunityTone[], selfId: string): Decorate =>
  (event) => {
    const tone = tones.find(({ id }) => id === event.communityId)
    if (!tone) return undefined
    const decor = { label: tone.name, color: tone.color }
    if (isMyEvent(event, selfId)) return { ...decor, faded: false }
    // Only a 'no' is left for an attendee here, as the line above took every other answer. An
    // invitation not yet answered is thus drawn in full, not faded.
    return { ...decor, faded: true, note: isAttendee(event, selfId) ? 'declined' : 'open to all' }
  }
