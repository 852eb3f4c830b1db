import X from 'lucide-react/icons/x'
import { type ReactNode, useMemo, useRef } from 'react'
import { useCoversConversation } from '../../ground/state/covered.ts'
import { classNames, IconButton } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import { ErrorBoundary } from '../../ground/ui/panes/index.ts'
import { SettingsPaneCrumb, SettingsPaneTitle } from './PaneHead.tsx'
import styles from './SettingsFrame.module.css'
import { SearchBox, SettingsTabs } from './SettingsNav.tsx'
import { SettingsSearchResults } from './SettingsSearchResults.tsx'
import { type SettingsPageOptions, useSettingsPage } from './use-settings-page.ts'

interface SettingsFrameProps<Tab extends string> extends SettingsPageOptions<Tab> {
  texts: {
    /** The accessible names of the dialog, its navigation, its search box and its close button. */
    dialog: string
    nav: string
    search: string
    close: string
    /** As in "No setting matches", which `emptyHint` follows. */
    noun: string
    emptyHint: string
    /** The blurb while no tab may open. */
    noTab?: string
  }
  /** For a page that needs another width. */
  className?: string
  /** Whose settings these are. */
  owner: { name: string; tooltip: string }
  /** Stands at the end of a tab's button. */
  badge?(tab: Tab): ReactNode
  /** Stands between the head and the pane, and doesn't scroll. */
  dock?(tab: Tab): ReactNode
  onClose(): void
  /** Draws the pane of a tab that may open. While `suspended`, a search hides it. */
  children(place: { tab: Tab; suspended: boolean; jumpToPane(tab: Tab): void }): ReactNode
}

/** A settings dialog: tabs and a search on the left, the pane or the hits on the right. */
export function SettingsFrame<Tab extends string>(props: SettingsFrameProps<Tab>) {
  const { texts, owner, tabs, canOpen, onClose, children } = props
  useCoversConversation()
  const searchBox = useRef<HTMLInputElement>(null)
  const page = useSettingsPage(props)
  const { tab, query, searching, hits, cameFrom, back, jumpToPane } = page
  const paneTab = tab !== null && canOpen(tab) ? tab : null
  const backTo = cameFrom === null ? undefined : tabs[cameFrom].label
  // A key in the search box doesn't redraw the hidden pane.
  const pane = useMemo(
    () => paneTab !== null && children({ tab: paneTab, suspended: searching, jumpToPane }),
    [children, paneTab, searching, jumpToPane],
  )

  return (
    <Modal
      ariaLabel={texts.dialog}
      className={classNames(styles.frame, props.className)}
      initialFocusRef={searchBox}
      onClose={onClose}
      onBack={back}
      backLabel={back && `Back to ${backTo ?? 'the pane'}`}
    >
      <nav className={styles.nav} aria-label={texts.nav}>
        <div className={`${styles.owner} cut`} title={owner.tooltip}>
          {owner.name}
        </div>
        <SearchBox
          ref={searchBox}
          label={texts.search}
          query={query}
          onChange={page.setQuery}
          onEnter={page.goToFirstHit}
        />
        <SettingsTabs
          tabs={tabs}
          groups={page.groups}
          current={searching ? null : tab}
          currentRef={page.currentButton}
          badge={props.badge}
          onPick={page.pickTab}
        />
      </nav>
      <div className={styles.side}>
        <header className={styles.head}>
          <div className={styles.titles}>
            {backTo && back && <SettingsPaneCrumb label={backTo} onBack={back} />}
            <SettingsPaneTitle
              pane={tab === null ? { label: owner.name, blurb: texts.noTab ?? '' } : tabs[tab]}
              query={query.trim()}
              hitCount={hits.length}
            />
          </div>
          <IconButton icon={X} label={texts.close} title="Close" onClick={() => onClose()} />
        </header>
        {paneTab !== null && !searching && props.dock?.(paneTab)}
        <div ref={page.body} className={styles.body}>
          {searching && (
            <SettingsSearchResults
              hits={hits}
              query={query}
              tabMeta={(key) => tabs[key]}
              noun={texts.noun}
              emptyHint={texts.emptyHint}
              onPick={(next, id) => {
                searchBox.current?.focus() // the picked button is about to go
                page.goTo(next, id)
              }}
            />
          )}
          {/* The scroller is the pane's own: a new tab starts at the top, and a search leaves the place as it was. */}
          <div key={paneTab} className={styles.scroller} hidden={searching}>
            <ErrorBoundary>{pane}</ErrorBoundary>
          </div>
        </div>
      </div>
    </Modal>
  )
}
