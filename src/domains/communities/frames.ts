import type { ServerFrame, ServerFrameOf } from '../../../shared/frames/index.ts'
import { readElsewhere } from '../../ground/chat/counters.ts'
import { withPinChange, withPins, withReaction } from '../../ground/chat/threads.ts'
import { patched, withKey } from '../../ground/state/records.ts'
import { typingKeyFor } from './authors.ts'
import { onAuthOk, onList, onRemoved, onUpsert } from './membership.ts'
import {
  applyBotStatus,
  applyCommunityAudit,
  communityWithChannel,
  withAnswer,
  withRole,
  withVoiceState,
} from './records.ts'
import { pruneChannel } from './retention.ts'
import { withMemberDelta, withMembers, withoutRole, withPresence } from './rosters.ts'
import type { Communities, Records } from './types.ts'

export function handleCommunityFrame(slice: Communities, frame: ServerFrame): void {
  endAsk(slice, frame)
  slice.records.update((records) => recordsAfter(records, frame, slice.monotonic))
  handleMembershipFrame(slice, frame)
  handleThreadFrame(slice, frame)
}

function endAsk({ asks }: Communities, frame: ServerFrame) {
  if (frame.type === 'community-invite-info') asks.peeks.forget(frame.code)
  if (frame.type === 'channel-overrides') asks.staleOverrides.delete(frame.channelId)
  if (frame.type === 'community-overrides') {
    asks.overrides.forget(frame.communityId)
    for (const { channelId } of frame.channels) asks.staleOverrides.delete(channelId)
  }
  if (frame.type === 'community-roster') {
    asks.rosters.forget(frame.communityId)
    asks.staleRosters.delete(frame.communityId)
  }
}

function recordsAfter(records: Records, frame: ServerFrame, now: () => number): Records {
  switch (frame.type) {
    case 'presence':
      return withPresence(records, frame)
    case 'community-roster':
      return withMembers(records, frame.communityId, frame.members)
    case 'community-member-delta':
      return withMemberDelta(records, frame)
    case 'community-role-upsert':
      return withRole(records, frame)
    case 'community-role-removed':
      return withoutRole(records, frame)
    case 'community-bot-status':
      return applyBotStatus(records, frame)
    case 'community-audit':
      return applyCommunityAudit(records, frame)
    case 'voice-state':
      return withVoiceState(records, frame)
    case 'channel-overrides':
      return withOverrides(records, frame)
    case 'community-overrides':
      return patched(frame.channels.reduce(withOverrides, records), {
        communityOverridesAt: withKey(records.communityOverridesAt, frame.communityId, now()),
      })
    case 'community-invites':
      return patched(records, { communityInvites: withKey(records.communityInvites, frame.communityId, frame.invites) })
    case 'community-bans':
      return patched(records, { communityBans: withKey(records.communityBans, frame.communityId, frame.bans) })
    case 'community-invite-info': {
      const { type: _type, ...preview } = frame
      return patched(records, { inviteInfoByCode: withKey(records.inviteInfoByCode, frame.code, preview) })
    }
    case 'bot-peek':
      return patched(records, { botInfoById: withKey(records.botInfoById, frame.botId, frame.bot) })
    default:
      return records
  }
}

const withOverrides = (records: Records, { channelId, overrides }: Omit<ServerFrameOf<'channel-overrides'>, 'type'>) =>
  patched(records, { channelOverrides: withAnswer(records.channelOverrides, channelId, overrides) })

function handleMembershipFrame(slice: Communities, frame: ServerFrame) {
  switch (frame.type) {
    case 'auth-ok':
      return onAuthOk(slice, frame)
    case 'community-list':
      return onList(slice, frame.communities)
    case 'community-upsert':
      return onUpsert(slice, frame.community)
    case 'community-removed':
      return onRemoved(slice, frame.communityId)
    case 'community-error':
      return slice.outcomes.onRefusal(frame)
  }
}

function handleThreadFrame(slice: Communities, frame: ServerFrame) {
  const { chat } = slice
  switch (frame.type) {
    case 'channel-message':
      return frame.message.channelId && chat.onMessage(frame.message.channelId, frame.message)
    case 'channel-rejected':
      return chat.pending.onRejected(frame.clientNonce, frame.reason)
    case 'channel-history':
      return chat.onPage(frame.channelId, frame)
    case 'channel-typing':
      return chat.typing.set(frame.channelId, typingKeyFor(frame.fromUserId, frame.fromKind), frame.isTyping)
    case 'channel-receipt':
      return chat.onReceipt(frame.channelId, frame)
    case 'channel-edited':
      return chat.onEdited(frame.channelId, frame)
    case 'channel-deleted':
      return chat.onDeleted(frame.messageId)
    case 'channel-reaction':
      return chat.threads.update((threads) => withReaction(threads, frame.channelId, frame))
    case 'channel-pinned':
      return chat.threads.update((threads) => withPinChange(threads, frame.channelId, frame))
    case 'channel-pins':
      return chat.threads.update((threads) => withPins(threads, frame.channelId, frame.messages))
    case 'channel-pruned':
      return onPruned(slice, frame)
    case 'read-elsewhere':
      return frame.kind === 'channel' && onReadElsewhere(slice, frame)
  }
}

function onPruned(
  { chat }: Communities,
  { channelId: id, before, unread, mentionUnread }: ServerFrameOf<'channel-pruned'>,
) {
  chat.threads.update((threads) => pruneChannel(threads, id, before))
  // Unlike a read, a cut without counts doesn't mean "all read".
  chat.reading.badges.update((held) => readElsewhere(held, { id, unread: unread ?? held.unread[id], mentionUnread }))
}

function onReadElsewhere({ chat, records, options }: Communities, read: ServerFrameOf<'read-elsewhere'>) {
  chat.reading.badges.update((held) => readElsewhere(held, read))
  const communityId = read.communityId ?? communityWithChannel(records.get(), read.id)?.id
  if (communityId !== undefined) options().onChannelReadElsewhere?.(communityId, read.id, read.upToTs)
}
