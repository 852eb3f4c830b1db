import type { TimeNotice } from '../../../shared/frames/index.ts'

/** Names what a notification or a search hit opens. The main process sends the tag back unchanged. */
export type NotificationTag = string

type NotificationTarget =
  | { kind: 'friends' }
  | { kind: 'dm'; userId: string }
  | { kind: 'sdm'; userId: string }
  | { kind: 'group'; groupId: string }
  | { kind: 'channel'; communityId: string; channelId: string }
  | { kind: 'event'; communityId: string; eventId: string }
  | { kind: 'time'; communityId: string; requestId: string }
  | { kind: 'mytime'; communityId: string }

export const FRIENDS_TAG = 'friends'
export const dmTag = (userId: string): NotificationTag => `dm:${userId}`
export const sdmTag = (userId: string): NotificationTag => `sdm:${userId}`
export const groupTag = (groupId: string): NotificationTag => `group:${groupId}`
export const channelTag = (communityId: string, id: string): NotificationTag => `channel:${communityId}:${id}`
export const eventTag = (communityId: string, eventId: string): NotificationTag => `event:${communityId}:${eventId}`
const timeTag = (communityId: string, requestId: string): NotificationTag => `time:${communityId}:${requestId}`
const myTimeTag = (communityId: string, lapseDay: string): NotificationTag => `mytime:${communityId}:${lapseDay}`

export const timeNoticeTag = ({ kind, communityId, item }: TimeNotice): NotificationTag =>
  kind === 'expiry' ? myTimeTag(communityId, item.fromDay || item.id) : timeTag(communityId, item.id)

/** Search names a channel "chan:<id>" and gives its community in a separate field. */
export function searchHitTag(conv: string, communityId?: string | null): NotificationTag | null {
  const [prefix, id] = splitPrefix(conv)
  if (!id) return null
  if (prefix === 'dm' || prefix === 'group') return conv
  return prefix === 'chan' && communityId ? channelTag(communityId, id) : null
}

export function parseNotificationTag(tag: string): NotificationTarget | null {
  if (tag === FRIENDS_TAG) return { kind: 'friends' }
  const [kind, rest] = splitPrefix(tag)
  if (!rest) return null
  if (kind === 'dm' || kind === 'sdm') return { kind, userId: rest }
  if (kind === 'group') return { kind, groupId: rest }

  const [communityId, id, ...more] = rest.split(':')
  if (!communityId || !id || more.length > 0) return null
  if (kind === 'channel') return { kind, communityId, channelId: id }
  if (kind === 'event') return { kind, communityId, eventId: id }
  if (kind === 'time') return { kind, communityId, requestId: id }
  return kind === 'mytime' ? { kind, communityId } : null
}

function splitPrefix(text: string) {
  const [prefix, ...rest] = text.split(':')
  return [prefix, rest.join(':')] as const
}
