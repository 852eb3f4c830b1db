import type { Clock } from '../../../shared/clock.ts'
import type {
  AuditLogEntry,
  BotPublicCard,
  ChannelOverride,
  ChannelRef,
  ChatMessage,
  CommunityBanEntry,
  CommunityInviteLink,
  CommunityRecord,
  InviteInfo,
  RosterMember,
} from '../../../shared/frames/index.ts'
import type { CommunityPerms } from '../../../shared/permissions.ts'
import type { Counts } from '../../ground/chat/counters.ts'
import type { Messages } from '../../ground/chat/history.ts'
import type { MemberReads, MultiPartyChat, MultiPartyLink } from '../../ground/chat/multi-party.ts'
import type { PendingRows } from '../../ground/chat/pending.ts'
import type { Expected } from '../../ground/gateway/channel.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import type { ByKey } from '../../ground/state/records.ts'
import type { Store } from '../../ground/state/store.ts'
import type { Asks } from './asks.ts'
import type { Outcomes } from './outcomes.ts'

/** By user id. */
export type Roster = ByKey<RosterMember>

interface AuditPages {
  entries: readonly AuditLogEntry[]
  /** Older entries exist. */
  more: boolean
}

/** What the server has said about communities. A list that was never asked for has no key. */
export interface Records {
  communities: ByKey<CommunityRecord>
  communitiesLoaded: boolean
  communityPerms: ByKey<CommunityPerms>
  communityRosters: ByKey<Roster>
  communityInvites: ByKey<readonly CommunityInviteLink[]>
  communityBans: ByKey<readonly CommunityBanEntry[]>
  /** By community and then by action filter, which is "" for all. */
  communityAudit: ByKey<ByKey<AuditPages>>
  /** When all of a community's overrides were last answered, and asked for, on the clock that measures waits. */
  communityOverridesAt: ByKey<number>
  communityOverridesAskedAt: ByKey<number>
  channelOverrides: ByKey<readonly ChannelOverride[]>
  /** Who is in each voice channel; no key while nobody is. */
  voiceStates: ByKey<readonly string[]>
  inviteInfoByCode: ByKey<InviteInfo>
  /** Null when the server knows no such bot. */
  botInfoById: ByKey<BotPublicCard | null>
}

/** Every map is by channel id. */
interface ChannelThreads {
  channelMessages: ByKey<Messages>
  channelUnread: Counts
  channelMentionUnread: Counts
  /** A key is there once `requestChannelPins` was answered. */
  channelPins: ByKey<Messages>
  /** A key is there once a history page has landed. */
  channelHasMore: ByKey<boolean>
  /** True while the thread is a jumped window that stops short of the newest message. */
  channelHasMoreNewer: ByKey<boolean>
  /** A key is there from a reconnect until the next history page. */
  channelStaleUpTo: ByKey<number>
  channelJumpTarget: ByKey<string>
  /** By channel and then by `typingKeyFor`. */
  channelTyping: ByKey<ByKey<boolean>>
  channelReads: MemberReads
  pendingChannelSends: PendingRows
}

export type CommunitiesState = Records & ChannelThreads

export interface CommunityEvents {
  /** For a message that isn't seen, and for an unseen edit that adds a mention of oneself. */
  onChannelMessage?(message: ChatMessage, community: CommunityRecord, senderName: string, mention: boolean): void
  /** The community that was created or joined on this device is there. */
  onCommunityCreated?(community: CommunityRecord, created: boolean): void
  /** A refusal that no screen has claimed. */
  onCommunityError?(error: string): void
  onChannelReadElsewhere?(communityId: string, channelId: string, upToTs: number): void
}

export interface CommunitySyncOptions extends MultiPartyLink, CommunityEvents {
  expected?: Expected
  /** Sends what puts a saved change back. Nobody is told that it waits, since it may just end the waiting. */
  withdraw?: Send
}

/** What the slice's handlers and actions share. */
export interface Communities extends Pick<Clock, 'now' | 'monotonic' | 'after'> {
  records: Store<Records>
  chat: MultiPartyChat
  asks: Asks
  outcomes: Outcomes
  /** The community of each channel that a screen has named; the chat itself knows only channel ids. */
  homes: Map<string, string>
  /** The voice channel that this account is in. */
  voice: Store<ChannelRef | null>
  options(): CommunitySyncOptions
}
