// Searching every conversation that the account may read.
import { type FrameTable, flag, id, oneOf, optional, orElse, recordOf, text, time, uniqueListOf } from './readers.ts'

export interface SearchHit {
  /** "dm:<userId>", "group:<groupId>" or "chan:<channelId>". */
  conv: string
  /** Only for a channel. */
  communityId?: string
  messageId: string
  fromId: string
  fromKind?: 'bot'
  body: string
  ts: number
}

const hit = recordOf<SearchHit>({
  conv: id,
  communityId: optional(id),
  messageId: id,
  fromId: id,
  fromKind: optional(oneOf('bot')),
  body: text,
  ts: time,
})

export type SearchClientFrame = { type: 'message-search-req'; query: string }

export const SEARCH_FRAMES = {
  /** `query` is exactly as it was asked. `truncated`: matches or conversations were left out. */
  'message-search-result': { query: text, hits: uniqueListOf(hit, 'messageId'), truncated: orElse(flag, false) },
} satisfies FrameTable
