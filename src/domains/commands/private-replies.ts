// The answers of bots that only this person sees, by channel.
import type { ChatMessage, ServerFrame } from '../../../shared/frames/index.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'

const MAX_PRIVATE_REPLIES = 50

export type PrivateReplies = ByKey<readonly ChatMessage[]>

function addPrivateReply(replies: PrivateReplies, reply: ChatMessage): PrivateReplies {
  if (!reply.channelId) return replies
  const held = replies[reply.channelId] ?? []
  if (held.some(({ id }) => id === reply.id)) return replies
  return withKey(replies, reply.channelId, [...held, reply].sort((a, b) => a.ts - b.ts).slice(-MAX_PRIVATE_REPLIES))
}

export const keepPrivateReplies = (replies: PrivateReplies, keeps: (reply: ChatMessage) => boolean): PrivateReplies =>
  Object.entries(replies).reduce((all, [channelId, held]) => {
    const kept = held.filter(keeps)
    if (kept.length === held.length) return all
    return kept.length > 0 ? withKey(all, channelId, kept) : without(all, channelId)
  }, replies)

const isIn = (community: { channels: readonly { id: string }[] }, reply: ChatMessage) =>
  community.channels.some(({ id }) => id === reply.channelId)

export function privateRepliesAfter(replies: PrivateReplies, frame: ServerFrame): PrivateReplies {
  switch (frame.type) {
    case 'command-private-reply':
      return addPrivateReply(replies, frame.message)
    case 'community-removed':
      return keepPrivateReplies(replies, (reply) => reply.communityId !== frame.communityId)
    case 'community-list':
      return keepPrivateReplies(replies, (reply) => frame.communities.some((community) => isIn(community, reply)))
    case 'community-upsert':
      return keepPrivateReplies(
        replies,
        (reply) => reply.communityId !== frame.community.id || isIn(frame.community, reply),
      )
    default:
      return replies
  }
}
