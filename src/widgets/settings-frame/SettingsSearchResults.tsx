import CornerDownLeft from 'lucide-react/icons/corner-down-left'
import styles from './SettingsFrame.module.css'
import type { SettingsSearchHit } from './search.ts'
import type { TabMeta } from './tabs.ts'

interface ResultsProps<Tab extends string> {
  hits: readonly SettingsSearchHit<Tab>[]
  query: string
  tabMeta(tab: Tab): TabMeta
  noun: string
  emptyHint: string
  onPick(tab: Tab, id: string): void
}

export function SettingsSearchResults<Tab extends string>(props: ResultsProps<Tab>) {
  const { hits, query, tabMeta, noun, emptyHint, onPick } = props
  if (hits.length === 0) {
    return (
      <p className={styles.noHits}>
        No {noun} matches “{query.trim()}”. {emptyHint}
      </p>
    )
  }
  return (
    <ul className={styles.hits} aria-label="Matching settings">
      {hits.map(({ entry: { id, tab, label, section } }, place) => {
        const { icon: Icon, label: tabLabel } = tabMeta(tab)
        return (
          <li key={id}>
            <button type="button" className={`row ${styles.hit}`} onClick={() => onPick(tab, id)}>
              <Icon className="icon" aria-hidden />
              <span className={styles.hitWords}>
                <span>{label}</span>{' '}
                <small>{section && section !== label ? `${tabLabel} › ${section}` : tabLabel}</small>
              </span>
              {place === 0 && <CornerDownLeft className="icon s" aria-hidden />}
            </button>
          </li>
        )
      })}
    </ul>
  )
}
