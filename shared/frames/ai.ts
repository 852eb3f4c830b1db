// Access for AI tools: a person's tokens, drafts and activity, and their answers to their friends' AIs.
import {
  amount,
  type FrameTable,
  flag,
  id,
  listOf,
  oneOf,
  optional,
  orElse,
  type Reader,
  reason,
  recordOf,
  text,
  time,
  UNSOUND,
  uniqueListOf,
} from './readers.ts'

export type AiPlaceRef =
  { kind: 'group'; groupId: string } | { kind: 'channel'; communityId: string; channelId: string }

export type AiDraftTarget = AiPlaceRef | { kind: 'dm'; userId: string }

export type AiTokenExpiry = 'never' | 'day' | 'week' | 'month'

export interface AiTokenSettings {
  /** Bits of `AI_CAP`. */
  caps: number
  /** Its messages and posts wait as drafts. */
  askFirst: boolean
  /** Null: every friend who allows it. */
  recipients: readonly string[] | null
  places: readonly AiPlaceRef[]
}

/** The secret is never part of it. */
export interface AiTokenRecord extends Partial<AiTokenSettings> {
  id: string
  name: string
  createdAt: number
  lastUsedAt?: number
  expiresAt?: number
}

/** What the person decided about one friend's AI. */
export interface AiConsentRecord {
  fromUserId: string
  /** "pending", "allowed", "off", "declined", or one that this version doesn't know. */
  state: string
  requestedAt: number
  decidedAt?: number
  /** How many messages wait behind a pending request, and when they are deleted. */
  held?: number
  dropsAt?: number
  quiet?: boolean
  /** Absent counts as on. */
  seePresence?: boolean
}

export interface AiActivityEntry {
  id: string
  tokenId: string
  tokenName: string
  kind: string
  /** Whom or where, as a text to show. */
  target?: string
  /** How many like actions it stands for. */
  count?: number
  at: number
}

/** What an AI wrote that waits for its owner to send it. */
export interface AiDraftRecord {
  id: string
  tokenName: string
  target: AiDraftTarget
  body: string
}

/** Whether the person's AI can reach a friend. */
export interface AiReachRow {
  userId: string
  status: string
}

const groupPlace = recordOf({ kind: oneOf('group'), groupId: id })
const channelPlace = recordOf({ kind: oneOf('channel'), communityId: id, channelId: id })
const friendTarget = recordOf({ kind: oneOf('dm'), userId: id })

const either =
  <A, B>(first: Reader<A>, second: Reader<B>): Reader<A | B> =>
  (value) => {
    const sound = first(value)
    return sound === UNSOUND ? second(value) : sound
  }

const place: Reader<AiPlaceRef> = either(groupPlace, channelPlace)
const target: Reader<AiDraftTarget> = either(friendTarget, place)

const token = recordOf<AiTokenRecord>({
  id,
  name: text,
  createdAt: orElse(time, 0),
  lastUsedAt: optional(time),
  expiresAt: optional(time),
  caps: optional(amount),
  askFirst: optional(flag),
  recipients: optional(listOf(id)),
  places: optional(listOf(place)),
})

const consent = recordOf<AiConsentRecord>({
  fromUserId: id,
  state: text,
  requestedAt: orElse(time, 0),
  decidedAt: optional(time),
  held: optional(amount),
  dropsAt: optional(time),
  quiet: optional(flag),
  seePresence: optional(flag),
})

const entry = recordOf<AiActivityEntry>({
  id,
  tokenId: id,
  tokenName: orElse(text, ''),
  kind: reason,
  target: optional(text),
  count: optional(amount),
  at: time,
})

const draft = recordOf<AiDraftRecord>({ id, tokenName: orElse(text, ''), target, body: text })

export type AiClientFrame =
  /** `watch` also starts the pushes of activity and reach. */
  | { type: 'ai-token-list-req'; watch?: boolean }
  | { type: 'ai-token-create'; name: string; expiry?: Exclude<AiTokenExpiry, 'never'>; caps?: number }
  | ({ type: 'ai-token-update'; tokenId: string; seq: number } & AiTokenSettings)
  | { type: 'ai-token-revoke'; tokenId: string }
  | { type: 'ai-activity-req'; stop: true }
  | { type: 'ai-activity-delete'; entryId?: string; tokenId?: string }
  | { type: 'ai-draft-send'; draftId: string }
  | { type: 'ai-draft-discard'; draftId: string }
  | { type: 'ai-permission-list-req' }
  /** Applies only while the record is still in state `expect` at version `expectAt`. */
  | {
      type: 'ai-permission-set'
      fromUserId: string
      allow: boolean
      expect: string
      expectAt: number
      seePresence?: boolean
    }
  | { type: 'ai-permission-quiet'; fromUserId: string; quiet: boolean }
  | { type: 'ai-permission-presence'; fromUserId: string; on: boolean }
  | { type: 'ai-reach-req'; stop: true }
  | { type: 'ai-permission-ask'; toUserId: string }

export const AI_FRAMES = {
  'ai-token-list': { tokens: uniqueListOf(token, 'id') },
  'ai-token-created': { token, secret: text },
  'ai-token-updated': { tokenId: id, seq: amount },
  'ai-token-error': { error: reason },
  'ai-permissions': { permissions: uniqueListOf(consent, 'fromUserId') },
  'ai-activity': { entries: uniqueListOf(entry, 'id') },
  'ai-drafts': { drafts: uniqueListOf(draft, 'id') },
  'ai-draft-result': { draftId: id, outcome: text, message: optional(text) },
  /** An AI tool set the account's presence. */
  'ai-status': { presence: oneOf('online', 'away', 'busy', 'background'), tokenName: orElse(text, '') },
  'ai-reach': { friends: uniqueListOf(recordOf<AiReachRow>({ userId: id, status: reason }), 'userId') },
  'ai-ask-result': { toUserId: id, outcome: text, message: optional(text), final: optional(flag) },
} satisfies FrameTable
