// The list selects only ids and their order, and each row only what it shows.
import { useMemo } from 'react'
import { useConversationsApi } from '../../domains/conversations/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { groupLabel, useGroupsApi } from '../../domains/groups/index.ts'
import { type SecretThread, useSecretApi, useSecretThreads } from '../../domains/secret/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type Source, useSelected } from '../../ground/state/source.ts'
import { dmRowPreview, groupRowPreview } from './row-texts.ts'

/** The open conversations' last activity, by id. */
export type Activity = Source<ByKey<number>>

export type RailEntry = { kind: 'dm' | 'group'; id: string } | ({ kind: 'sdm' } & SecretThread)

export const keyOf = ({ kind, id }: RailEntry): string => `${kind}:${id}`

/** The activity of a secret chat that was just opened and has no thread yet: it stands at the top. */
export const JUST_OPENED = Number.MAX_SAFE_INTEGER

interface Selected {
  selectedFriend: string | null
  selectedGroupId?: string | null
  selectedSecret?: string | null
}

function useSecretEntries(offered: boolean, selectedSecret: string | null | undefined) {
  const enabled = useSecretApi(({ state }) => offered && state?.enabled === true)
  const threads = useSecretThreads()
  return useMemo(() => {
    const listed = (enabled && threads) || []
    const isNew = selectedSecret && !listed.some(({ id }) => id === selectedSecret)
    const all = isNew ? [...listed, { id: selectedSecret, lastActivityTs: JUST_OPENED, unread: 0 }] : listed
    return all.map((thread): RailEntry => ({ kind: 'sdm', ...thread }))
  }, [enabled, threads, selectedSecret])
}

/** The open conversations and the selected one, newest first. A former friend or group has no row. */
export function useRailEntries(activity: Activity, selected: Selected, offersSecret: boolean): readonly RailEntry[] {
  const { selectedFriend, selectedGroupId, selectedSecret } = selected
  const ids = useSelected(activity, (times) => [...new Set([...Object.keys(times), selectedFriend, selectedGroupId])])
  const groupIds = useGroupsApi(({ groups }) => Object.keys(groups))
  const friendIds = useFriendsApi(({ friends }) => friends.map(({ userId }) => userId).sort())
  const secret = useSecretEntries(offersSecret, selectedSecret)

  const entries = useMemo(() => {
    const plain = ids.flatMap((id): RailEntry[] => {
      if (id && groupIds.includes(id)) return [{ kind: 'group', id }]
      return id && friendIds.includes(id) ? [{ kind: 'dm', id }] : []
    })
    return [...plain, ...secret.filter(({ id }) => friendIds.includes(id))]
  }, [ids, groupIds, friendIds, secret])

  return useSelected(activity, (times) => {
    const timeOf = (entry: RailEntry) => (entry.kind === 'sdm' ? entry.lastActivityTs : (times[entry.id] ?? 0))
    return entries.toSorted((a, b) => timeOf(b) - timeOf(a))
  })
}

export const useFriend = (id: string) => useFriendsApi(({ friends }) => friends.find(({ userId }) => userId === id))

const useListed = (kind: 'dm' | 'group', id: string) =>
  useConversationsApi((api) => api.conversationList?.find((listed) => listed.kind === kind && listed.id === id))

export function useDmRow(id: string, selfId: string) {
  const listed = useListed('dm', id)
  return useDmsApi((api) => {
    const unread = api.unread[id] ?? 0
    const held = {
      messages: api.dms[id],
      reachesNewest: !api.hasMoreNewerHistory[id],
      reachesOldest: api.hasMoreHistory[id] === false,
      staleUpTo: api.staleUpTo[id],
    }
    return {
      preview: dmRowPreview({ ...held, listed, unread, selfId }),
      unread,
      mentions: api.mentionUnread[id] ?? 0,
      typing: api.typing[id] === true,
      markRead: api.markRead,
    }
  })
}

/** Null once the group is gone. */
export function useGroupRow(id: string, selfId: string) {
  const listed = useListed('group', id)
  const blockedIds = useFriendsApi(({ blocked }) => blocked.map(({ userId }) => userId))
  return useGroupsApi((api) => {
    const group = api.groups[id]
    if (!group) return null
    const unread = api.groupUnread[id] ?? 0
    const held = {
      messages: api.groupMessages[id],
      reachesNewest: !api.groupHasMoreNewer[id],
      reachesOldest: api.groupHasMore[id] === false,
      staleUpTo: api.groupStaleUpTo[id],
    }
    return {
      name: groupLabel(group, selfId),
      preview: groupRowPreview(group, { ...held, listed, unread, selfId }, blockedIds),
      unread,
      mentions: api.groupMentionUnread[id] ?? 0,
      markRead: api.markGroupRead,
    }
  })
}
