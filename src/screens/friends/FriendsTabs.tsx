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
  const { online, all, pending, blocked } = useFriendsApi((api) => ({
    online: api.friends.filter(({ status }) => isPresent(status)).length,
    all: api.friends.length,
    pending: api.incoming.length,
    blocked: api.blocked.length,
  }))
  const presenceLive = useConnectionApi((api) => api.presenceLive)
  const tabs = LIST_TABS.filter((tab) => tab !== 'blocked' || blocked > 0 || place === 'blocked')
  const labels = {
    online: counted('Online', presenceLive ? online : 0),
    all: counted('All', all),
    pending: <>Pending {pending > 0 && <span className="badge">{pending}</span>}</>,
    blocked: `Blocked — ${blocked}`,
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
