// The records inside the server's frames.
import type * as F from '../../../../shared/frames/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import {
  amount,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  type Readers,
  recordOf,
  text,
  time,
  UNSOUND,
} from './readers.ts'

/** Taken as they come: a flag counts only when it is exactly true. */
export const features: Reader<F.ServerFeatures> = (value) => (isRecord(value) ? value : UNSOUND)

export const iceServer = recordOf<F.IceServer>({
  // One address or a list of them. A list counts as a whole: if it is empty or holds anything but
  // strings, it goes on to `text`, which refuses every array, and the server is unsound.
  urls: (urls) =>
    Array.isArray(urls) && urls.length > 0 && urls.every((url) => text(url) === url) ? urls : text(urls),
  username: optional(text),
  credential: optional(text),
})

/**
 * Only the id and the two times can cost a session its place in the list. Without a sound flag it
 * counts as neither online nor current.
 */
export const session = recordOf<F.SessionRecord>({
  id,
  label: orElse(text, ''),
  platform: orElse(text, ''),
  createdAt: time,
  lastUsed: time,
  online: orElse(flag, false),
  current: orElse(flag, false),
})

/**
 * recordOf leaves out undefined but keeps null, so `expiresAt` is always there: { emoji: 'x' }
 * becomes { emoji: 'x', text: '', expiresAt: null }.
 */
const customStatus = recordOf<F.CustomStatus>({
  emoji: optional(text),
  text: orElse(text, ''),
  expiresAt: orElse(time, null),
})

const NAME_AND_AVATAR = { username: text, displayName: text, avatarUrl: optional(text), avatarAccent: optional(text) }

/**
 * 'auth-ok' and 'self-updated' require this record, so a missing username or displayName costs the
 * whole frame. An unsound flag is left out and doesn't turn into false.
 */
export const user = recordOf<F.UserRecord>({
  id,
  ...NAME_AND_AVATAR,
  bio: optional(text),
  customStatus: optional(customStatus),
  lastIdentityChangeAt: optional(time),
  schedulingZone: optional(text),
  readReceipts: optional(flag),
  shareLastSeen: optional(flag),
  aiAllowAll: optional(flag),
})

/**
 * Kept as a map of readers, which can be spread into the 'presence' frame and into FRIEND; a
 * finished reader can't. No field here can fail: a missing or unknown status reads as 'offline'.
 */
export const PRESENCE: Readers<F.Presence> = {
  status: orElse(oneOf('online', 'away', 'busy'), 'offline'),
  lastSeen: optional(time),
  mobile: optional(flag),
  customStatus: optional(customStatus),
}

const FRIEND: Readers<F.FriendRecord> = { userId: id, ...NAME_AND_AVATAR, ...PRESENCE }

export const friend = recordOf<F.FriendRecord>(FRIEND)

/**
 * `mutualCount` and `mutuals` are read apart from each other, and unsound people drop out of the
 * list, so the count may differ from its length.
 */
export const profile = recordOf<F.ProfileRecord>({
  ...FRIEND,
  bio: optional(text),
  createdAt: optional(time),
  mutualCount: optional(amount),
  mutuals: optional(listOf(recordOf({ userId: id, displayName: text }))),
  formerHandles: optional(listOf(recordOf({ handle: text, until: time }))),
})

/** A secret message may come without one. */
export const body: Reader<string> = (value) => text(value ?? '')
/** Sealed; whoever opens it checks it. */
export const envelope: Reader<unknown> = (value) => value ?? undefined
/**
 * A kind other than 'bot' is left out and the mention stays; one without a sound userId or name
 * goes.
 */
export const mentions = listOf(recordOf<F.MentionEntry>({ userId: id, name: text, kind: optional(oneOf('bot')) }))

/**
 * An attachment of an unknown kind is unsound, and the message arrives without it.
 */
const attachment = recordOf<F.AttachmentDescriptor>({
  mediaId: id,
  kind: oneOf('image', 'video', 'file', 'voice', 'videonote'),
  mime: text,
  name: orElse(text, ''),
  bytes: amount,
  sha256: text,
  w: optional(amount),
  h: optional(amount),
  blurhash: optional(text),
  durationMs: optional(amount),
  waveform: optional(text),
  retention: optional(text),
})

/**
 * Only the id is required. Without it the message loses its `replyTo`, not more.
 */
const replyTarget = recordOf<F.ReplyTarget>({
  id,
  fromUserId: optional(id),
  fromKind: optional(oneOf('bot')),
  body: optional(text),
  deleted: optional(flag),
})

const forwardSource = recordOf<F.ForwardSource>({
  authorName: text,
  authorHandle: optional(text),
  authorKind: optional(oneOf('bot')),
  sourceKind: optional(oneOf('dm', 'group', 'channel')),
  sourceName: optional(text),
  droppedAttachments: optional(amount),
})

/**
 * Unsound without an id, a sender, a time or a readable body, where a missing body reads as ''.
 * Such a message drops out of a history, but costs a 'dm' the whole frame.
 */
export const message = recordOf<F.ChatMessage>({
  id,
  fromUserId: id,
  fromKind: optional(oneOf('bot')),
  toUserId: optional(id),
  groupId: optional(id),
  communityId: optional(id),
  channelId: optional(id),
  body,
  fullLen: optional(amount),
  ts: time,
  editedAt: optional(time),
  deliveredAt: optional(time),
  clientNonce: optional(text),
  mentions: optional(mentions),
  replyTo: optional(replyTarget),
  forwardedFrom: optional(forwardSource),
  attachments: optional(listOf(attachment)),
  reactions: optional(listOf(recordOf<F.Reaction>({ emoji: id, userId: id }))),
  pinnedAt: optional(time),
  pinnedBy: optional(id),
  ai: optional(recordOf({ tokenName: orElse(text, '') })),
  envelope,
})

/**
 * An unsound `lastMessage` costs only itself, and its kind falls back to 'text'. The
 * conversation's own kind has no fallback: anything but 'dm' or 'group' removes it from the list.
 */
export const conversation = recordOf<F.ConversationSummary>({
  id,
  kind: oneOf('dm', 'group'),
  unread: orElse(amount, 0),
  mentionUnread: optional(amount),
  lastActivityTs: orElse(time, 0),
  lastMessage: optional(recordOf({ fromUserId: id, body, kind: orElse(oneOf('attachment', 'call'), 'text') })),
})

/** Not a `time`: a mute without end lies beyond every date. */
export const MUTE: Readers<F.ConversationMute> = { convoId: id, mutedUntil: orElse(amount, 0) }
