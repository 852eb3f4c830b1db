import type { AiActivityEntry, AiDraftRecord, AiTokenRecord, AiTokenSettings } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'

export type Token = Frozen<AiTokenRecord & AiTokenSettings & { userId: string; secretHash: string }>

/** What a token wrote. */
export type Words = Frozen<{
  tokenId: string
  tokenName: string
  body: string
  /** It was a draft, and its owner pressed "Send". */
  isApproved?: boolean
}>

/** What `toUserId` decided about the AIs of `fromUserId`. It ends with their friendship. */
export type Consent = Frozen<{
  toUserId: string
  fromUserId: string
  state: 'pending' | 'allowed' | 'off' | 'declined'
  requestedAt: number
  decidedAt?: number
  quiet?: boolean
  seePresence?: boolean
  /** The messages behind a pending request, until `dropsAt`. */
  waiting: Words[]
  dropsAt?: number
}>

type Draft = Frozen<AiDraftRecord & { userId: string; tokenId: string }>

export const tokens = storedTable<Token>('ai-tokens')
export const consents = storedTable<Consent>('ai-consents')
export const drafts = storedTable<Draft>('ai-drafts')
/** Oldest first. It never holds what a message said. */
export const activity = storedTable<AiActivityEntry & { userId: string }>('ai-activity')

const byOwner = ({ userId }: { userId: string }) => userId

export const tokensOf = groupIndex(tokens, byOwner)
export const draftsOf = groupIndex(drafts, byOwner)
export const activityOf = groupIndex(activity, byOwner)
export const consentsGivenBy = groupIndex(consents, (consent) => consent.toUserId)
export const consentsAskedBy = groupIndex(consents, (consent) => consent.fromUserId)

export const consentKey = (toUserId: string, fromUserId: string): string => `${toUserId}:${fromUserId}`

export const consentOf = (ctx: Context, toUserId: string, fromUserId: string): Consent | undefined =>
  consents(ctx).get(consentKey(toUserId, fromUserId))

export const tokenRecord = ({ userId: _, secretHash: __, ...record }: Token): Frozen<AiTokenRecord> => record
