/*
 * Applies a community's retention period to the messages that this device holds. `withRetention`
 * works out one cut-off time and runs `pruneChannel` over the channels in turn, handing each
 * result to the next. A channel with nothing to drop leaves the threads object as it was.
 */
import { DAY_MS, HOUR_MS } from '../../../shared/days.ts'
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import type { Messages } from '../../ground/chat/history.ts'
import { filterKept, mapKept } from '../../ground/chat/identity.ts'
import { type Threads, withMessagesChanged } from '../../ground/chat/threads.ts'
import { withKey } from '../../ground/state/records.ts'

/** This device's clock may run ahead of the server's. */
const CLIENT_RETENTION_SKEW_MS = HOUR_MS

/** Drops a channel's messages and pins from before a time, and their words from the replies that quote them. */
export function pruneChannel(threads: Threads, channelId: string, before: number): Threads {
  const held = threads.messages[channelId] ?? []
  const gone = new Set(
    [...held, ...(threads.pins[channelId] ?? [])].filter(({ ts }) => ts < before).map(({ id }) => id),
  )
  if (gone.size === 0) return threads

  const pruneBefore = (messages: Messages) =>
    mapKept(
      filterKept(messages, ({ id }) => !gone.has(id)),
      (message) => {
        const { replyTo } = message
        return replyTo && !replyTo.deleted && gone.has(replyTo.id)
          ? { ...message, replyTo: { id: replyTo.id, deleted: true } }
          : message
      },
    )
  const pruned = withMessagesChanged(threads, channelId, pruneBefore)
  // What lies before the cut is too old as well, so there is nothing more to load. A dropped pin
  // that wasn't among the held messages doesn't count.
  const reachedTheCut = threads.hasMore[channelId] && held.some(({ id }) => gone.has(id))
  return reachedTheCut ? { ...pruned, hasMore: withKey(pruned.hasMore, channelId, false) } : pruned
}

export function withRetention(
  threads: Threads,
  { channelRetentionDays, channels }: CommunityRecord,
  now: number,
): Threads {
  if (!channelRetentionDays) return threads
  // With 7 days kept, the cut is 7 days and 1 hour ago.
  const before = now - channelRetentionDays * DAY_MS - CLIENT_RETENTION_SKEW_MS
  return channels.reduce((pruned, { id }) => pruneChannel(pruned, id, before), threads)
}
