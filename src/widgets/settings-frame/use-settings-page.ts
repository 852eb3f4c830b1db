import { useMemo, useRef, useState } from 'react'
import { focusIfDropped } from '../../ground/ui/overlay/index.ts'
import { useSettingsJump } from './jump.ts'
import { useSettingsPaneBack } from './pane-back.ts'
import { type SettingsIndexEntry, searchSettings } from './search.ts'
import { openGroups, type TabGroup, type TabMeta } from './tabs.ts'

export interface SettingsPageOptions<Tab extends string> {
  tabs: Record<Tab, TabMeta>
  groups: readonly TabGroup<Tab>[]
  canOpen(tab: Tab): boolean
  /** Only the entries that can be reached now. */
  index: readonly SettingsIndexEntry<Tab>[]
  /** All three are read once, when the page opens. */
  initialTab?: Tab
  initialJump?: string
  initialQuery?: string
  /** While the chosen tab may not open: its head stays over an empty pane, or the first open tab shows instead. */
  whenShut: 'stay' | 'first'
}

/** Where the person is on a settings page: the tab, the search, and the way back. */
export function useSettingsPage<Tab extends string>(options: SettingsPageOptions<Tab>) {
  const { tabs, index, canOpen, initialJump } = options
  const groups = openGroups(options.groups, canOpen)
  const [tab, setTab] = useShownTab(options, groups[0]?.keys[0] ?? null)

  const [query, setQuery] = useState(options.initialQuery ?? '')
  const searching = query.trim() !== ''
  const clearSearch = () => setQuery('')
  const hits = useMemo(() => searchSettings(query, index, (key) => tabs[key].label), [query, index, tabs])

  const body = useRef<HTMLDivElement>(null)
  const { jumpTo } = useSettingsJump(body, initialJump === undefined ? undefined : { id: initialJump, focus: true })

  const currentButton = useRef<HTMLButtonElement>(null)
  const onStepped = () => focusIfDropped(currentButton.current)
  const { pickPane, ...way } = useSettingsPaneBack<Tab>({ tab, setTab, searching, clearSearch, canOpen, onStepped })

  function goTo(next: Tab, id: string) {
    way.jumpToPane(next)
    clearSearch()
    jumpTo(id)
  }
  function pickTab(next: Tab) {
    clearSearch()
    pickPane(next)
  }
  const goToFirstHit = () => hits[0] && goTo(hits[0].entry.tab, hits[0].entry.id)

  return { ...way, tab, groups, query, setQuery, searching, hits, goTo, goToFirstHit, pickTab, body, currentButton }
}

/** The choice outlasts a shut gate, so its tab shows again when the gate opens. */
function useShownTab<Tab extends string>(
  { initialTab, canOpen, whenShut }: SettingsPageOptions<Tab>,
  first: Tab | null,
) {
  const shown = (tab: Tab | null) => (tab !== null && (whenShut === 'stay' || canOpen(tab)) ? tab : first)
  const [chosen, choose] = useState(() => shown(initialTab ?? null))
  return [shown(chosen), choose] as const
}
