import { useFriendsApi } from '../../domains/friends/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { isTabStop, rovingTabKeyDown } from '../../ground/ui/controls/index.ts'
import { isPresent } from '../../ground/ui/identity/index.ts'
import { LIST_TABS, type ListTab, type PagePlace, panelId, tabId } from './use-page-place.ts'

const counted = (word: string, count: number) => (count > 0 ? `${word} — ${count}` : word)

interface FriendsTabsProps {
  place: PagePlace
  litTab: ListTab
  onSelect(tab: ListTab): void
}

export function FriendsTabs({ place, litTab, onSelect }: FriendsTabsProps) {
  const { friends, incoming, blocked } = useFriendsApi()
  const { presenceLive } = useConnectionApi()
  const tabs = LIST_TABS.filter((tab) => tab !== 'blocked' || blocked.length > 0 || place === 'blocked')
  const labels = {
    online: counted('Online', presenceLive ? friends.filter(({ status }) => isPresent(status)).length : 0),
    all: counted('All', friends.length),
    pending: <>Pending {incoming.length > 0 && <span className="badge">{incoming.length}</span>}</>,
    blocked: `Blocked — ${blocked.length}`,
  }

  return (
    <div className="tabs" role="tablist" aria-label="Friends">
      {tabs.map((tab, index) => (
        <button
          key={tab}
          type="button"
          role="tab"
          id={tabId(tab)}
          className="tab"
          aria-selected={tab === litTab}
          aria-controls={tab === place ? panelId(tab) : undefined}
          tabIndex={isTabStop(index, tabs.indexOf(litTab)) ? 0 : -1}
          onClick={() => onSelect(tab)}
          onKeyDown={(event) => rovingTabKeyDown(event, index, tabs.length, (next) => onSelect(tabs[next] ?? tab))}
        >
          {labels[tab]}
        </button>
      ))}
    </div>
  )
}
