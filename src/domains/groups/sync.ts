// Group conversations. Not built yet: nobody is in a group.
import { createContext } from 'react'
import type { ChatMessage, SendExtra } from '../../../shared/frames/index.ts'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'
import { notBuilt } from '../../ground/state/later.ts'
import type { ByKey } from '../../ground/state/records.ts'

export interface GroupMember {
  userId: string
  displayName: string
  avatarAccent?: string
  avatarUrl?: string
}

export interface GroupRecord {
  id: string
  name?: string
  members: readonly GroupMember[]
  /** Members' AIs may post here. */
  aiPosts?: boolean
}

export interface GroupEvents {
  onGroupMessage?(message: ChatMessage, group: GroupRecord, senderName: string, mention: boolean): void
  onGroupCreated?(group: GroupRecord): void
  onGroupError?(error: string): void
  onGroupReadElsewhere?(groupId: string, upToTs: number): void
}

export interface GroupsApi {
  groups: ByKey<GroupRecord>
  groupUnread: ByKey<number>
  groupMentionUnread: ByKey<number>
  requestGroupHistory(groupId: string): void
  createGroup(memberIds: string[], name?: string): void
  addGroupMember(groupId: string, userId: string): void
  sendGroupMessage(groupId: string, body: string, extra?: SendExtra): void
  landOnGroupMessage(groupId: string, messageId: string): void
}

const NONE = inertSlice<GroupsApi>({
  groups: {},
  groupUnread: {},
  groupMentionUnread: {},
  requestGroupHistory: notBuilt,
  createGroup: notBuilt,
  addGroupMember: notBuilt,
  sendGroupMessage: notBuilt,
  landOnGroupMessage: notBuilt,
})

export const useGroupSync = (_options: GroupEvents): Slice<GroupsApi> => NONE

export const GroupsContext = createContext<GroupsApi | null>(null)
export const useGroupsApi = () => useDomain(GroupsContext, 'useGroupsApi')
