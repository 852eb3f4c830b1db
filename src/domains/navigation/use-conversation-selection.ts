import { useLayoutEffect, useState } from 'react'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { DmsApi } from '../dms/index.ts'
import { FRIENDS_PLACE, type Place, placeExists, recordsAt, type World } from './places.ts'
import type { OpenConversations } from './use-open-conversations.ts'

interface SelectionOptions {
  gateway: World & Pick<DmsApi, 'dms' | 'unread' | 'requestHistory' | 'markRead'>
  openConvos: Pick<OpenConversations, 'open' | 'bump' | 'close'>
}

/** Each stays the same function for the page's life. */
interface Selectors {
  showFriends(): void
  selectFriend(userId: string): void
  selectSecret(userId: string): void
  selectGroup(groupId: string): void
  selectCommunity(communityId: string): void
  selectChannel(communityId: string, channelId: string): void
  selectCalendar(communityId: string): void
  selectMyCalendar(): void
}

export type SelectionNav = Selectors & World & { place: Place }

/** What the home screen shows. It starts on the friends page, and returns there when what it names disappears. */
export function useConversationSelection({ gateway, openConvos }: SelectionOptions) {
  const { friends, groups, communities } = gateway
  const [place, setPlace] = useState(FRIENDS_PLACE)
  const [openUnread, setOpenUnread] = useState(0)
  if (!placeExists(place, gateway)) setPlace(FRIENDS_PLACE)
  useActivityBumps(gateway.dms, openConvos.bump)

  const selectFriend = useStable((id: string) => {
    setOpenUnread(gateway.unread[id] ?? 0)
    setPlace({ kind: 'dm', id })
    openConvos.open(id)
    openConvos.bump(id, gateway.dms[id]?.at(-1)?.ts ?? 0)
    gateway.requestHistory(id)
    gateway.markRead(id)
  })

  const closeConvo = useStable((id: string) => {
    gateway.markRead(id)
    openConvos.close(id)
    setPlace((held) => ((idAt(held, 'dm') ?? idAt(held, 'group')) === id ? FRIENDS_PLACE : held))
  })

  const selectors = useOnce(() => ({ ...plainSelectors(setPlace), selectFriend }))
  const nav: SelectionNav = useSameRecord({ ...selectors, place, friends, groups, communities })
  return { ...idsAt(place), ...recordsAt(place, gateway), ...selectors, openUnread, closeConvo, nav }
}

const plainSelectors = (go: (place: Place) => void): Omit<Selectors, 'selectFriend'> => ({
  showFriends: () => go(FRIENDS_PLACE),
  selectSecret: (id) => go({ kind: 'sdm', id }),
  selectGroup: (id) => go({ kind: 'group', id }),
  selectCommunity: (communityId) => go({ kind: 'community', communityId }),
  selectChannel: (communityId, channelId) => go({ kind: 'channel', communityId, channelId }),
  selectCalendar: (communityId) => go({ kind: 'calendar', communityId }),
  selectMyCalendar: () => go({ kind: 'my-calendar' }),
})

const idAt = (place: Place, kind: Place['kind']) => (place.kind === kind && 'id' in place ? place.id : null)

function idsAt(place: Place) {
  const channelSelection = place.kind === 'channel' ? place : null
  return {
    selectedFriend: idAt(place, 'dm'),
    selectedSecret: idAt(place, 'sdm'),
    selectedGroupId: idAt(place, 'group'),
    selectedCommunityId: 'communityId' in place ? place.communityId : null,
    selectedChannelId: channelSelection?.channelId ?? null,
    channelSelection,
    calendarOpen: place.kind === 'calendar',
    myCalendarOpen: place.kind === 'my-calendar',
  }
}

/** Before the paint, so that a row's new preview and its new position show in the same frame. */
function useActivityBumps(threads: DmsApi['dms'], bump: OpenConversations['bump']): void {
  useLayoutEffect(() => {
    for (const [id, messages] of Object.entries(threads)) bump(id, messages.at(-1)?.ts ?? 0)
  }, [threads, bump])
}
