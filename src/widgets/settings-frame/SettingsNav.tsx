import Search from 'lucide-react/icons/search'
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useId, useRef } from 'react'
import { isComposing } from '../../ground/ui/overlay/index.ts'
import styles from './SettingsFrame.module.css'
import type { TabGroup, TabMeta } from './tabs.ts'

interface SearchBoxProps {
  ref: Ref<HTMLInputElement>
  label: string
  query: string
  onChange(query: string): void
  onEnter(): void
}

export function SearchBox({ ref, label, query, onChange, onEnter }: SearchBoxProps) {
  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return
    if (event.key === 'Enter') onEnter()
    if (event.key === 'Escape' && query !== '') {
      event.preventDefault()
      event.stopPropagation()
      onChange('')
    }
  }
  return (
    <div className={`input-wrap ${styles.search}`}>
      <Search className="icon" aria-hidden />
      <input
        ref={ref}
        className="input"
        type="search"
        placeholder="Search settings"
        aria-label={label}
        autoCapitalize="none"
        spellCheck={false}
        value={query}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
    </div>
  )
}

interface SettingsTabsProps<Tab extends string> {
  tabs: Record<Tab, TabMeta>
  groups: readonly TabGroup<Tab>[]
  current: Tab | null
  currentRef: Ref<HTMLButtonElement>
  badge?(tab: Tab): ReactNode
  onPick(tab: Tab): void
}

export function SettingsTabs<Tab extends string>(props: SettingsTabsProps<Tab>) {
  const { tabs, groups, current, currentRef, badge, onPick } = props
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  // A jump from the search or from another pane can lead to a tab out of sight.
  useEffect(() => {
    if (current) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [current])

  function button(key: Tab) {
    const { icon: Icon, label }: TabMeta = tabs[key]
    return (
      <li key={key}>
        <button
          ref={key === current ? currentRef : undefined}
          type="button"
          className={`row ${styles.tab}`}
          aria-current={key === current ? 'page' : undefined}
          onClick={() => onPick(key)}
        >
          <Icon className="icon s" aria-hidden />
          <span className="grow">{label}</span>
          {badge?.(key)}
        </button>
      </li>
    )
  }
  return (
    <div ref={list} className={styles.groups}>
      {groups.map(({ title, keys }, place) => (
        <div key={title}>
          <div id={id + place} className={`list-head ${styles.groupTitle}`}>
            {title}
          </div>
          <ul aria-labelledby={id + place}>{keys.map(button)}</ul>
        </div>
      ))}
    </div>
  )
}
