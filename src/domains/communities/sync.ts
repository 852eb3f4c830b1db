// Communities and their channels. Not built yet: nobody is in a community.
import { createContext } from 'react'
import type { ChatMessage, SendExtra, TimeNotice, TimeNoticeNames } from '../../../shared/frames/index.ts'
import type { CommunityPerms } from '../../../shared/permissions.ts'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'
import { notBuilt } from '../../ground/state/later.ts'
import type { ByKey } from '../../ground/state/records.ts'

export interface ChannelRecord {
  id: string
  name: string
  kind: 'text' | 'voice'
  /** Members' AIs may post here. */
  aiPosts?: boolean
}

export type CommunityKind = 'social' | 'company'

export interface CommunityRecord {
  id: string
  name: string
  channels: readonly ChannelRecord[]
  myPerms?: CommunityPerms
}

export interface RosterMember {
  userId: string
  displayName: string
  avatarAccent?: string
  avatarUrl?: string
}

/**
 * Every callback is optional, so an empty object is valid here.
 */
export interface CommunityEvents {
  onChannelMessage?(message: ChatMessage, community: CommunityRecord, senderName: string, mention: boolean): void
  onCommunityCreated?(community: CommunityRecord, createdHere: boolean): void
  onCommunityError?(error: string): void
  onTimeNotice?(notice: TimeNotice, names: TimeNoticeNames): void
  onChannelReadElsewhere?(communityId: string, channelId: string, upToTs: number): void
}

export interface CommunitiesApi {
  communities: ByKey<CommunityRecord>
  /** By community, then by user. */
  communityRosters: ByKey<ByKey<RosterMember>>
  channelUnread: ByKey<number>
  createCommunity(name: string | undefined, kind: CommunityKind): void
  sendChannelMessage(communityId: string, channelId: string, body: string, extra?: SendExtra): void
  landOnChannelMessage(channelId: string, messageId: string): void
}

/**
 * One value made at module load and shared by all callers. The three maps are empty, so a lookup
 * by a community or channel id gives undefined, and the three actions are one and the same
 * function, `notBuilt`.
 */
const NONE = inertSlice<CommunitiesApi>({
  communities: {},
  communityRosters: {},
  channelUnread: {},
  createCommunity: notBuilt,
  sendChannelMessage: notBuilt,
  landOnChannelMessage: notBuilt,
})

/**
 * Ignores its options, so none of the `CommunityEvents` callbacks is called from here. Each render
 * returns the same object, which therefore never counts as a changed dependency.
 */
export const useCommunitySync = (_options: CommunityEvents): Slice<CommunitiesApi> => NONE

/**
 * Null is what a component reads when no provider is above it, so the type makes direct readers
 * handle that case.
 */
export const CommunitiesContext = createContext<CommunitiesApi | null>(null)
/**
 * The string repeats the hook's own name, so renaming the hook means changing both.
 */
export const useCommunitiesApi = () => useDomain(CommunitiesContext, 'useCommunitiesApi')
