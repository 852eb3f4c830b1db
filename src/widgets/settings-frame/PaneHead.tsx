import ChevronLeft from 'lucide-react/icons/chevron-left'
import styles from './SettingsFrame.module.css'
import type { TabMeta } from './tabs.ts'

export function SettingsPaneCrumb({ label, onBack }: { label: string; onBack(): void }) {
  const name = `Back to ${label}`
  return (
    <button type="button" className={`bare ${styles.crumb}`} aria-label={name} title={name} onClick={() => onBack()}>
      <ChevronLeft className="icon s" aria-hidden />
      {label}
    </button>
  )
}

interface PaneTitleProps {
  pane: Pick<TabMeta, 'label' | 'blurb'>
  /** Trimmed; empty while no search runs. */
  query: string
  hitCount: number
}

export function SettingsPaneTitle({ pane, query, hitCount }: PaneTitleProps) {
  return (
    <>
      <h2>{query ? 'Search' : pane.label}</h2>
      {!query && <p>{pane.blurb}</p>}
      {/* Always there: a screen reader misses the first text of a status that has only just appeared. */}
      <p role="status">{query && matchesText(query, hitCount)}</p>
    </>
  )
}

const matchesText = (query: string, count: number) =>
  count === 0 ? `Nothing matches “${query}”.` : `${count} setting${count === 1 ? '' : 's'} match “${query}”.`
