// The border: every frame is read here once, and the slices trust what they get.
import type { ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { isRecord, parseJson } from '../../../../shared/json.ts'
import {
  amount,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Readers,
  recordOf,
  text,
  time,
  UNSOUND,
} from './readers.ts'
import * as record from './records.ts'

/**
 * Taken out by name so that the entries below can use it in shorthand, as { message }.
 */
const { message } = record
/**
 * An unsound friend is left out and the others stay. A value that is no list is unsound, which
 * costs the whole 'friend-list' frame, except in `blocked`, where it only leaves the field out.
 */
const people = listOf(record.friend)
const secret = optional(flag)
/** A refusal counts also when it gives no reason. */
const reason = orElse(id, 'unknown')
/**
 * Neither field can make a refusal unsound: a bad nonce is left out, and a bad or empty reason
 * becomes 'unknown'. So a bare { type: 'group-rejected' } still passes, as { type:
 * 'group-rejected', reason: 'unknown' }.
 */
const REFUSED_SEND = { clientNonce: optional(text), reason }

/** A frame or a field that is added to the protocol doesn't compile until it has its reader here. */
const FIELDS: { [Type in ServerFrame['type']]: Readers<Omit<ServerFrameOf<Type>, 'type'>> } = {
  pong: {},
  'auth-ok': { self: record.user, sessionId: optional(text), features: optional(record.features) },
  'bot-auth-ok': {},
  'auth-failed': { reason, minVersion: optional(text) },
  rejected: { reason },
  'session-token': { token: text },
  'turn-credentials': { iceServers: listOf(record.iceServer), ttlSec: optional(amount) },
  'features-update': { features: optional(record.features) },
  'self-updated': { self: record.user },
  'update-available': { version: text },
  sessions: { sessions: listOf(record.session) },

  'friend-list': { friends: people, incoming: people, outgoing: people, blocked: optional(people) },
  'friend-request-in': { from: record.friend },
  'friend-error': { error: reason },
  presence: { userId: id, ...record.PRESENCE },
  'profile-data': { profile: record.profile },
  'ai-status': { presence: oneOf('online', 'away', 'busy', 'background') },

  'conversation-list': { conversations: listOf(record.conversation), mutes: optional(listOf(recordOf(record.MUTE))) },
  'conversation-muted': record.MUTE,
  'read-elsewhere': {
    kind: oneOf('dm', 'group', 'channel'),
    id,
    upToTs: time,
    unread: optional(amount),
    mentionUnread: optional(amount),
    secret,
  },

  'message-full': { ref: optional(text), messageId: id, body: text, editedAt: optional(time) },
  'message-full-unavailable': { ref: optional(text), messageId: id, reason, retryAfterMs: optional(amount) },
  'message-edit-rejected': { ref: orElse(text, ''), messageId: id, reason },

  dm: { message },
  'dm-rejected': { toUserId: id, ...REFUSED_SEND },
  'dm-history': {
    withUserId: id,
    messages: listOf(message),
    hasMore: optional(flag),
    hasMoreNewer: optional(flag),
    before: optional(amount),
    aroundId: optional(text),
    readUpTo: optional(time),
    readAt: optional(time),
    secret,
  },
  'dm-edited': {
    messageId: id,
    fromUserId: optional(id),
    body: record.body,
    editedAt: time,
    fullLen: optional(amount),
    mentions: optional(record.mentions),
    mentionsAdded: optional(record.mentions),
    mentionUnread: optional(amount),
    envelope: record.envelope,
  },
  'dm-deleted': { messageId: id },
  'dm-reaction': { messageId: id, emoji: id, userId: id, add: flag },
  'dm-pinned': { withUserId: id, messageId: id, userId: id, pinned: flag, pinnedAt: optional(time) },
  'dm-pins': { withUserId: id, messages: listOf(message), secret },
  'dm-typing': { fromUserId: id, isTyping: flag, secret },
  'dm-receipt': {
    byUserId: id,
    state: orElse(oneOf('read'), 'delivered'),
    upToTs: time,
    readAt: optional(time),
    secret,
  },

  'group-message': { message },
  'group-rejected': { groupId: optional(id), ...REFUSED_SEND },
  'channel-message': { message },
  'channel-rejected': { channelId: optional(id), ...REFUSED_SEND },
}

/**
 * The readers are built once, when the module loads. `type` gets a reader too, because recordOf
 * drops what has none and the finished frame would lose its type. A Map finds only the types
 * listed above, where a plain object would also answer to "constructor".
 */
const FRAME_READERS = new Map(
  Object.entries(FIELDS).map(([type, fields]) => [type, recordOf<object>({ type: text, ...fields })]),
)

/** Null for a text that is no sound frame. A type that this version doesn't know passes, and nobody acts on it. */
export function parseFrame(frameText: string): ServerFrame | null {
  const value = parseJson(frameText)
  if (!isRecord(value) || typeof value.type !== 'string') return null
  // UNSOUND is a symbol and so not nullish: only a type without a reader falls through to the raw
  // value. { type: 'pong', x: 1 } comes out as { type: 'pong' }, while a frame of an unknown type
  // keeps all its fields, unread.
  const frame = FRAME_READERS.get(value.type)?.(value) ?? value
  // The cast holds for the types in FIELDS, whose readers the compiler checks; a frame of an
  // unknown type passes under it as well.
  if (frame !== UNSOUND) return frame as ServerFrame
  // Reached when a required field fails, as in a 'dm-deleted' without messageId. One bad message
  // in a 'dm-history' doesn't lead here, since listOf has already left it out.
  console.warn(`[gateway] ignored a malformed ${value.type} frame`)
  return null
}
