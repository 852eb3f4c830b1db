import type { ChatMessage } from '../../../shared/frames/index.ts'
import type { Messages } from './history.ts'

/** From Ada to me, named after its time. */
export const messageAt = (ts: number, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `m${ts}`,
  fromUserId: 'ada',
  toUserId: 'me',
  body: `text ${ts}`,
  ts,
  ...fields,
})

export const ownMessageAt = (ts: number, fields: Partial<ChatMessage> = {}): ChatMessage =>
  messageAt(ts, { fromUserId: 'me', toUserId: 'ada', ...fields })

export const messagesAt = (times: readonly number[]): ChatMessage[] => times.map((ts) => messageAt(ts))

export const timesOf = (messages: Messages | undefined): number[] => messages?.map(({ ts }) => ts) ?? []

/** Both ends included. */
export const range = (from: number, to: number): number[] => Array.from({ length: to - from + 1 }, (_, i) => from + i)
