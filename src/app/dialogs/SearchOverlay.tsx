/*
 * Opens the global search by keyboard shortcut and draws its panel, as long as the server offers
 * search. Whether it is open is held in the overlays, so other parts of the app can open it too. A
 * chosen hit goes first to the domain of its conversation, which notes the message to land on, and
 * then to openFromTag, which opens the conversation.
 */
import { useEffect } from 'react'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useGroupsApi } from '../../domains/groups/index.ts'
import { type NotificationTag, parseNotificationTag } from '../../domains/notifications/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useStable } from '../../ground/state/latest.ts'
import { letterOf, noteRequest } from '../../ground/ui/overlay/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { GlobalSearchPanel } from '../../screens/search/index.ts'
import type { Overlays } from './use-app-overlays.ts'

interface SearchProps {
  overlays: Overlays
  selfId: string
}

/**
 * Ctrl+Shift+F, or Cmd+Shift+F on a Mac.
 */
const isSearchChord = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey) && event.shiftKey && !event.altKey && letterOf(event) === 'f' // with Alt it is AltGr

export function SearchOverlay({ overlays, selfId }: SearchProps) {
  const offered = useConnectionApi(({ features }) => features.search)
  const { searchOpen, openSearch } = overlays

  useEffect(() => {
    // Without the feature no listener is added, and the chord stays with the browser.
    if (!offered) return
    const openOnChord = (event: KeyboardEvent) => {
      if (!isSearchChord(event)) return
      event.preventDefault()
      noteRequest()
      openSearch()
    }
    window.addEventListener('keydown', openOnChord)
    return () => window.removeEventListener('keydown', openOnChord)
  }, [offered, openSearch])

  // Also takes an open panel away if the server stops offering search.
  return offered && searchOpen && <OpenSearch overlays={overlays} selfId={selfId} />
}

function OpenSearch({ overlays: { openFromTag, closeSearch }, selfId }: SearchProps) {
  const landOnMessage = useDmsApi((api) => api.landOnMessage)
  const landOnGroupMessage = useGroupsApi((api) => api.landOnGroupMessage)
  const landOnChannelMessage = useCommunitiesApi((api) => api.landOnChannelMessage)

  // The thread is told where to land before it opens.
  const openHit = useStable((tag: NotificationTag, messageId: string) => {
    // At most one branch below matches. A tag that cannot be parsed sets no landing place but is
    // still passed to openFromTag.
    const place = parseNotificationTag(tag)
    if (place?.kind === 'dm') landOnMessage(place.userId, messageId)
    if (place?.kind === 'group') landOnGroupMessage(place.groupId, messageId)
    if (place?.kind === 'channel') landOnChannelMessage(place.channelId, messageId)
    openFromTag(tag)
  })

  return (
    <LazyIsland onFail={closeSearch}>
      <GlobalSearchPanel selfId={selfId} onClose={closeSearch} onOpen={openHit} />
    </LazyIsland>
  )
}
