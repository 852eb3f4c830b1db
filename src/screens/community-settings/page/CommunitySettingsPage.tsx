/*
 * Assembles the community settings page: it works out what the member may reach, hands tabs and
 * search index to the shared settings frame, and renders the pane of the open tab. A single
 * `gates` object, made from the record, the member's rights and the server's features, decides
 * both which tabs open and which entries the search can offer, so the two agree. Rights and
 * features are read through hooks, so tabs can open or shut while the page is showing.
 */
import { useMemo } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { type CommunityRecord, useChannelPerms } from '../../../domains/communities/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { usePreloadWhenIdle } from '../../../ground/state/lazy-screen.tsx'
import { SettingsFrame } from '../../../widgets/settings-frame/index.ts'
import styles from './CommunitySettingsPage.module.css'
import { COMMUNITY_SETTINGS_INDEX, canReachEntry } from './entries/index.ts'
import { communitySettingsGates } from './gates.ts'
import { hasSettingsTab, PANES } from './panes.ts'
import { COMMUNITY_TAB_GROUPS, COMMUNITY_TABS, type CommunityTab, canOpenTab } from './tabs.ts'

const TEXTS = {
  nav: 'Community settings categories',
  search: 'Search community settings',
  close: 'Close community settings',
  noun: 'community setting',
  emptyHint:
    'Try a shorter word — search covers each setting’s name, its explanation and the words people tend to type for it (so “link”, “crown” or “delete” all work).',
  noTab: 'You don’t have permission to change anything in this community.',
}

/**
 * Presents all panes as one thing to preload. It sits outside the component so that
 * `usePreloadWhenIdle` is given the same object at each render.
 */
const ALL_PANES = {
  async preload() {
    await Promise.all(Object.values(PANES).map((pane) => pane.preload()))
  },
}

interface CommunitySettingsPageProps {
  community: CommunityRecord
  selfId: string
  /** An unknown or shut tab gives the first one that opens. */
  initialTab?: string
  initialJump?: string
  initialQuery?: string
  onClose(): void
  onDeleted(): void
  /** Closes the page and shows the community's calendar. */
  onOpenCalendar?(): void
}

export function CommunitySettingsPage(props: CommunitySettingsPageProps) {
  const { community, selfId, initialTab = '', onDeleted, onOpenCalendar } = props
  const perms = useChannelPerms(community.id)
  const gates = useConnectionApi(({ features }) => communitySettingsGates(community, selfId, perms, features))
  const isCompany = isCompanyCommunity(community.kind)
  // The index is filtered before the frame gets it, so the search cannot offer a row that the
  // member has no way to reach. The memo lasts only as long as `gates` keeps its identity.
  const index = useMemo(
    () => COMMUNITY_SETTINGS_INDEX.filter((entry) => canReachEntry(entry, gates, isCompany)),
    [gates, isCompany],
  )
  usePreloadWhenIdle(ALL_PANES)

  // An `initialTab` that names no tab is turned into undefined here, so the frame receives either
  // a real tab or none.
  return (
    <SettingsFrame<CommunityTab>
      className={styles.page}
      texts={{ ...TEXTS, dialog: `${community.name} settings` }}
      owner={{ name: community.name, tooltip: community.name }}
      tabs={COMMUNITY_TABS}
      groups={COMMUNITY_TAB_GROUPS}
      canOpen={(tab) => canOpenTab(tab, gates, isCompany)}
      index={index}
      initialTab={hasSettingsTab(initialTab) ? initialTab : undefined}
      initialJump={props.initialJump}
      initialQuery={props.initialQuery}
      whenShut="first"
      onClose={props.onClose}
    >
      {({ tab, suspended }) => {
        // JSX takes a lower-case name for an HTML element, so the component that was looked up
        // needs a capitalised variable.
        const Pane = PANES[tab]
        return <Pane {...{ community, selfId, suspended, onDeleted, onOpenCalendar }} />
      }}
    </SettingsFrame>
  )
}
