/*
 * Draws the search field, the match counter and the step and close buttons of a thread's search.
 * It keeps no state: the query, the matches and the active one come from the `search` object, and
 * typing or stepping goes back through it. Closing is left to the host's `onClose`.
 */
import ChevronDown from 'lucide-react/icons/chevron-down'
import ChevronUp from 'lucide-react/icons/chevron-up'
import Search from 'lucide-react/icons/search'
import X from 'lucide-react/icons/x'
import { type KeyboardEvent, useEffect } from 'react'
import { Field, IconButton, REPEATABLE } from '../../../ground/ui/controls/index.ts'
import { isComposing } from '../../../ground/ui/overlay/index.ts'
import styles from './ThreadSearchBar.module.css'
import type { ThreadSearch } from './use-thread-search.ts'

interface SearchBarProps {
  search: ThreadSearch
  placeholder: string
  onClose(): void
}

export function ThreadSearchBar({ search, placeholder, onClose }: SearchBarProps) {
  const { query, matchCount, safeActive, stepMatch, searchInputRef } = search
  // The field takes the focus as the bar mounts, so typing can start at once.
  useEffect(() => searchInputRef.current?.focus(), [searchInputRef])

  function onKeyDown(event: KeyboardEvent) {
    // Enter steps only from the field; on a focused button it must stay a plain press, or Close
    // would step instead. Escape closes from anywhere in the bar.
    const steps = event.key === 'Enter' && event.target === searchInputRef.current
    // During composition, Enter and Escape belong to the input method, so they pass through
    // untouched.
    if (isComposing(event) || !(steps || event.key === 'Escape')) return
    event.preventDefault()
    // A handled key stops here, so handlers further up don't act on the same Escape or Enter.
    event.stopPropagation()
    if (steps) stepMatch(event.shiftKey ? -1 : 1)
    else onClose()
  }

  return (
    <search className={styles.bar} aria-label="This conversation" onKeyDown={onKeyDown} {...REPEATABLE}>
      <Field
        ref={searchInputRef}
        className="grow"
        label="Search this conversation"
        labelHidden
        icon={Search}
        value={query}
        onChange={({ target }) => search.setQuery(target.value)}
        placeholder={placeholder}
        autoCapitalize="off"
        autoComplete="off"
        spellCheck={false}
      />
      <span className={styles.count} role="status">
        {query.trim() && `${matchCount > 0 ? safeActive + 1 : 0}/${matchCount}`}
      </span>
      <IconButton
        icon={ChevronUp}
        label="Previous match"
        title="Previous match (Shift+Enter)"
        disabled={matchCount === 0}
        onClick={() => stepMatch(-1)}
      />
      <IconButton
        icon={ChevronDown}
        label="Next match"
        title="Next match (Enter)"
        disabled={matchCount === 0}
        onClick={() => stepMatch(1)}
      />
      <IconButton icon={X} label="Close search" onClick={onClose} />
    </search>
  )
}
