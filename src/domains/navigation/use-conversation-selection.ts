import { useState } from 'react'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'
import { type Source, useSelected } from '../../ground/state/source.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { DmsApi } from '../dms/index.ts'
import { FRIENDS_PLACE, type Place, placeExists, recordsAt, type World, type WorldSources, worldOf } from './places.ts'
import type { OpenConversations } from './use-open-conversations.ts'

interface SelectionOptions {
  gateway: WorldSources & { dms: Source<DmsApi> }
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

export type SelectionNav = Selectors & { place: Place; world: Source<World> }

/** What the home screen shows. It starts on the friends page, and returns there when the selected place disappears. */
export function useConversationSelection({ gateway, openConvos }: SelectionOptions) {
  const world = useOnce(() => worldOf(gateway))
  const [place, setPlace] = useState(FRIENDS_PLACE)
  const [openUnread, setOpenUnread] = useState(0)
  const exists = useSelected(world, (now) => placeExists(place, now))
  if (!exists) setPlace(FRIENDS_PLACE)

  const selectFriend = useStable((id: string) => {
    const { dms, unread, requestHistory, markRead } = gateway.dms.get()
    setOpenUnread(unread[id] ?? 0)
    setPlace({ kind: 'dm', id })
    openConvos.open(id)
    openConvos.bump(id, dms[id]?.at(-1)?.ts ?? 0)
    requestHistory(id)
    markRead(id)
  })

  const closeConvo = useStable((id: string) => {
    gateway.dms.get().markRead(id)
    openConvos.close(id)
    setPlace((held) => ((idAt(held, 'dm') ?? idAt(held, 'group')) === id ? FRIENDS_PLACE : held))
  })

  const selectors = useOnce(() => ({ ...plainSelectors(setPlace), selectFriend }))
  const nav: SelectionNav = useSameRecord({ ...selectors, place, world })
  return { ...idsAt(place), ...selectors, openUnread, closeConvo, nav }
}

/** The friend, group, community and channel of the open place, for the screen that draws them. */
export const useRecordsAt = ({ place, world }: SelectionNav) => useSelected(world, (now) => recordsAt(place, now))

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
