/*
 * Lets the user pick a screen or a window to share, on two tabs, with a text filter for the
 * windows. Only the open tab and the filter text are state of the browser; the offers, the
 * selected id and the live id come in as props, and a click goes out through `onSelect`. On each
 * render the sources are split by tab, narrowed by the filter and drawn as toggle buttons. While
 * `sources` is null a waiting line stands in for the list.
 */
import AppWindow from 'lucide-react/icons/app-window'
import Check from 'lucide-react/icons/check'
import Monitor from 'lucide-react/icons/monitor'
import Search from 'lucide-react/icons/search'
import { type KeyboardEvent, type ReactNode, useId, useState } from 'react'
import type { ScreenSource } from '../../../../bridge/records.ts'
import { isScreenId } from '../../../domains/calls/index.ts'
import { classNames, Field, rovingTabKeyDown } from '../../../ground/ui/controls/index.ts'
import styles from './ScreenPicker.module.css'
import type { Offers } from './use-offers.ts'

/**
 * The two `holds` tests are opposites, so a source falls under exactly one tab. The order matters:
 * the browser takes index 1 for the windows.
 */
const SOURCE_TABS = [
  { id: 'screens', label: 'Screens', Icon: Monitor, holds: isScreenId },
  { id: 'windows', label: 'Windows', Icon: AppWindow, holds: (sourceId: string) => !isScreenId(sourceId) },
] as const

interface SourceBrowserProps {
  offers: Offers
  selectedId: string | undefined
  liveId: string | undefined
  onSelect(source: ScreenSource): void
}

/**
 * `filter` comes in trimmed, so a box of mere spaces gives the last text instead of quoting
 * blanks.
 */
function emptyText(onWindows: boolean, filter: string) {
  if (!onWindows) return 'No screens found.'
  return filter ? `No window matches “${filter}”.` : 'No open windows to share.'
}

export function SourceBrowser({ offers: { sources, error }, selectedId, liveId, onSelect }: SourceBrowserProps) {
  const id = useId()
  // Starts on the tab of the live share, or on screens when nothing is live. It is read at mount
  // only: a later change of `liveId` leaves the tab alone.
  const [onWindows, setOnWindows] = useState(liveId !== undefined && !isScreenId(liveId))
  const [filter, setFilter] = useState('')
  const open = SOURCE_TABS[onWindows ? 1 : 0]
  const showTab = (index: number) => setOnWindows(index === 1)
  // Null sources count as none, and a count of 0 is drawn as blank.
  const sourcesOf = (tab: typeof open) => sources?.filter((source) => tab.holds(source.id)) ?? []
  // The filter text outlives a switch to the screens tab, where its box is hidden. It must count
  // as empty there, or it would hide screens with nothing to show why.
  const sought = onWindows ? filter.trim() : ''
  const listed = sourcesOf(open).filter(({ name }) => name.toLowerCase().includes(sought.toLowerCase()))

  // The first Escape empties the box and goes no further, so that a handler higher up doesn't act
  // on it too. With the box already empty the key passes through.
  function clearOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape' || filter === '') return
    event.preventDefault()
    event.stopPropagation()
    setFilter('')
  }

  return (
    <div className={styles.browser}>
      <div className={styles.tools}>
        <div role="tablist" aria-label="Source type" className="tabs">
          {SOURCE_TABS.map((tab, index) => (
            <button
              key={tab.id}
              type="button"
              role="tab"
              className="tab"
              aria-selected={tab === open}
              aria-controls={id}
              tabIndex={tab === open ? 0 : -1}
              onClick={() => showTab(index)}
              onKeyDown={(event) => rovingTabKeyDown(event, index, SOURCE_TABS.length, showTab)}
            >
              <tab.Icon className="icon s" aria-hidden />
              {tab.label} <span className="num">{sourcesOf(tab).length || ''}</span>
            </button>
          ))}
        </div>
        {onWindows && (
          <Field
            labelHidden
            label="Find a window"
            placeholder="Find a window"
            icon={Search}
            value={filter}
            onChange={(event) => setFilter(event.target.value)}
            onKeyDown={clearOnEscape}
          />
        )}
      </div>
      <div id={id} role="tabpanel" aria-label={open.label} className={styles.sources}>
        {error && <p role="alert">{error}</p>}
        {!error && listed.length === 0 && (
          <p>{sources ? emptyText(onWindows, sought) : 'Looking for screens and windows…'}</p>
        )}
        {listed.map((source) => (
          <SourceButton
            key={source.id}
            source={source}
            selected={source.id === selectedId}
            live={source.id === liveId}
            onSelect={onSelect}
          />
        ))}
      </div>
    </div>
  )
}

interface SourceButtonProps extends Pick<SourceBrowserProps, 'onSelect'> {
  source: ScreenSource
  selected: boolean
  live: boolean
}

const SourceButton = ({ source, selected, live, onSelect }: SourceButtonProps) => (
  <button
    type="button"
    className={classNames('bare', styles.source)}
    title={source.name}
    aria-pressed={selected}
    onClick={() => onSelect(source)}
  >
    <Thumbnail source={source} />
    {selected && <Check className={classNames('icon', styles.tick)} aria-hidden />}
    <span className="cut">{source.name}</span> {live && <LiveBadge>Live now</LiveBadge>}
  </button>
)

/**
 * A picture that fails to load leaves an empty frame. The failure is remembered until unmount, so
 * a list must key by source, as the one above does.
 */
export function Thumbnail({ source }: { source: ScreenSource }) {
  const [failed, setFailed] = useState(false)
  return (
    <span className={styles.thumbnail}>
      {source.thumbnail && !failed && (
        <img src={source.thumbnail} alt="" draggable={false} onError={() => setFailed(true)} />
      )}
    </span>
  )
}

export const LiveBadge = ({ children }: { children: ReactNode }) => <span className={styles.live}>{children}</span>
