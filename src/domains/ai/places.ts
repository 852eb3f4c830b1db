import { isolate } from '../../../shared/bidi.ts'
import type { AiDraftRecord, AiPlaceRef, FriendRecord } from '../../../shared/frames/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type ChannelRecord, type CommunityRecord, postableChannels } from '../communities/index.ts'
import { type GroupRecord, groupLabel } from '../groups/index.ts'

/** The switch of a group and of a channel. */
export const AI_POSTS_LABEL = 'Allow members’ AIs'
export const AI_POSTS_HINT = 'Members can let their AI tool post here for them. Every AI post carries an AI tag.'

interface AiPlaceChoice {
  ref: AiPlaceRef
  name: string
  allowsAi: boolean
}

export interface AiPlaceLists {
  friends: readonly Pick<FriendRecord, 'userId' | 'displayName'>[]
  groups: ByKey<GroupRecord>
  communities: ByKey<CommunityRecord>
  selfId: string
}

const channelLabel = (community: CommunityRecord, channel: ChannelRecord) =>
  `${isolate(community.name)} / #${isolate(channel.name)}`

/** The places that a token may be given: wherever the person may post. */
export function aiPlaceChoices({ groups, communities, selfId }: AiPlaceLists): AiPlaceChoice[] {
  const inGroups = Object.values(groups).map<AiPlaceChoice>((group) => ({
    ref: { kind: 'group', groupId: group.id },
    name: groupLabel(group, selfId),
    allowsAi: group.aiPosts === true,
  }))
  const inChannels = Object.values(communities).flatMap((community) =>
    postableChannels(community).map<AiPlaceChoice>((channel) => ({
      ref: { kind: 'channel', communityId: community.id, channelId: channel.id },
      name: channelLabel(community, channel),
      allowsAi: channel.aiPosts === true,
    })),
  )
  return [...inGroups, ...inChannels].sort((a, b) => a.name.localeCompare(b.name))
}

export function aiDraftWhere({ target }: AiDraftRecord, { friends, groups, communities, selfId }: AiPlaceLists) {
  if (target.kind === 'dm') return friends.find(({ userId }) => userId === target.userId)?.displayName ?? 'a friend'
  if (target.kind === 'group') {
    const group = groups[target.groupId]
    return group ? groupLabel(group, selfId) : 'a group'
  }
  const community = communities[target.communityId]
  const channel = community?.channels.find(({ id }) => id === target.channelId)
  return community && channel ? channelLabel(community, channel) : 'a channel'
}
