// Names the hits of a search from what this client already knows.
import { isolate } from '../../../shared/bidi.ts'
import type { CommunityRecord, FriendRecord, GroupRecord, SearchHit } from '../../../shared/frames/index.ts'
import type { Roster } from '../../domains/communities/index.ts'
import { groupLabel } from '../../domains/groups/index.ts'
import { type NotificationTag, searchHitTag } from '../../domains/notifications/index.ts'
import type { ByKey } from '../../ground/state/records.ts'

const UNKNOWN_AUTHOR = 'Someone'
const PREFIX = { dm: 'dm:', group: 'group:', channel: 'chan:' }

export interface DisplayContext {
  selfId: string
  friends: readonly FriendRecord[]
  groups: ByKey<GroupRecord>
  communities: ByKey<CommunityRecord>
  rosters: ByKey<Roster>
}

interface HitGroup {
  /** The conversation's reference. */
  key: string
  kind: keyof typeof PREFIX
  label: string
  /** Null when the conversation can't be opened. */
  tag: NotificationTag | null
  communityId?: string
  hits: SearchHit[]
}

function placeOf(conv: string) {
  const kind = (['dm', 'group'] as const).find((known) => conv.startsWith(PREFIX[known])) ?? 'channel'
  return { kind, id: conv.slice(PREFIX[kind].length) } as const
}

/** The ids come from the server's text, and may be names such as "constructor". */
const lookUp = <Value>(table: ByKey<Value> | undefined, id: string | undefined): Value | undefined =>
  table && id !== undefined && Object.hasOwn(table, id) ? table[id] : undefined

const nameAmong = (people: readonly { userId: string; displayName: string }[] | undefined, id: string) =>
  people?.find(({ userId }) => userId === id)?.displayName

function labelOf({ conv, communityId }: SearchHit, known: DisplayContext): string {
  const { kind, id } = placeOf(conv)
  if (kind === 'dm') return nameAmong(known.friends, id) ?? 'Direct message'
  if (kind === 'group') {
    const group = lookUp(known.groups, id)
    return group ? groupLabel(group, known.selfId) : 'Group'
  }
  const community = lookUp(known.communities, communityId)
  if (!community) return 'Channel'
  const channelName = community.channels.find((channel) => channel.id === id)?.name ?? 'channel'
  return `${isolate(community.name)} › ${isolate(channelName)}`
}

/** One group for each conversation, in the order of their first hits. */
export function groupSearchHits(hits: readonly SearchHit[], known: DisplayContext): HitGroup[] {
  const groups = new Map<string, HitGroup>()
  for (const hit of hits) {
    const { conv, communityId } = hit
    const group = groups.get(conv) ?? {
      key: conv,
      kind: placeOf(conv).kind,
      label: labelOf(hit, known),
      tag: searchHitTag(conv, communityId),
      communityId,
      hits: [],
    }
    group.hits.push(hit)
    groups.set(conv, group)
  }
  return [...groups.values()]
}

export function searchAuthorName(hit: SearchHit, known: DisplayContext, communityId?: string): string {
  const { fromId } = hit
  if (hit.fromKind === 'bot') return 'Bot'
  if (fromId === known.selfId) return 'You'

  const { kind, id } = placeOf(hit.conv)
  const group = kind === 'group' ? lookUp(known.groups, id) : undefined
  return (
    nameAmong(known.friends, fromId) ??
    nameAmong(group?.members, fromId) ??
    lookUp(lookUp(known.rosters, communityId), fromId)?.displayName ??
    UNKNOWN_AUTHOR
  )
}
