/*
 * Finds the held messages whose text contains the query and keeps one of them active. The active
 * match is derived on each render from the matches and the last step, and an effect shows it while
 * search is open. The find shortcut opens the search from anywhere in the window, provided the
 * thread is laid out.
 */
import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'
import { useLatest } from '../../../ground/state/latest.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { letterOf, listen, noteRequest } from '../../../ground/ui/overlay/index.ts'

interface SearchOptions {
  rootRef: RefObject<HTMLElement | null>
  getBody(message: ChatMessage): string
  isSearchable(message: ChatMessage): boolean
  showMatch(messageId: string): void
}

export type ThreadSearch = ReturnType<typeof useThreadSearch>

/** With Alt it is AltGr, which types characters. */
const isFindChord = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey && letterOf(event) === 'f'

/** Searches the messages that are held; it never asks the server. */
export function useThreadSearch(messages: Messages, options: SearchOptions) {
  const latest = useLatest(options)
  const searchInputRef = useRef<HTMLInputElement>(null)
  const [searchOpen, setOpen] = useState(false)
  const [query, setQuery] = useState('')
  const needle = query.trim().toLowerCase()

  const matchIds = useMemo(() => {
    const { getBody, isSearchable } = latest.current
    const matches = (message: ChatMessage) => isSearchable(message) && getBody(message).toLowerCase().includes(needle)
    // A blank query matches nothing; without this test the empty needle would be found in every
    // body.
    return needle ? messages.filter(matches).map(({ id }) => id) : []
  }, [messages, needle, latest])
  const matchSet = useMemo(() => new Set(matchIds), [matchIds])

  // A step holds until the query changes or a newer match arrives. Matches in an older page don't undo it.
  const newestId = matchIds.at(-1)
  // The step stores the needle and the newest match it was made under, so that a later render can
  // tell whether it still holds.
  const [step, setStep] = useState<{ id?: string; needle: string; newestId?: string } | null>(null)
  // Setting state while rendering makes React render again at once, before an outdated step
  // reaches the screen.
  if (step && (step.needle !== needle || step.newestId !== newestId)) setStep(null)
  const activeMatchId = step?.id !== undefined && matchSet.has(step.id) ? step.id : newestId
  // Found by id, since an older page shifts positions: a match at 0 moves to 3 when three matches
  // come in above it.
  const safeActive = activeMatchId === undefined ? 0 : matchIds.indexOf(activeMatchId)

  useEffect(() => {
    if (searchOpen && activeMatchId !== undefined) latest.current.showMatch(activeMatchId)
  }, [searchOpen, activeMatchId, latest])

  useEffect(
    () =>
      listen(window, 'keydown', (event) => {
        // A thread without layout boxes, as under `display: none`, ignores the chord, so hidden
        // threads don't open their search too.
        if (!isFindChord(event) || !latest.current.rootRef.current?.getClientRects().length) return
        event.preventDefault()
        // Checked after preventDefault: over a modal the browser's own find stays shut as well,
        // but this search doesn't open.
        if (document.querySelector('[aria-modal="true"]')) return
        noteRequest()
        setOpen(true)
        // This serves a field that is already mounted; a new one is focused by the bar's mount
        // effect.
        searchInputRef.current?.focus()
      }),
    [latest],
  )

  return {
    searchOpen,
    searchInputRef,
    query,
    setQuery,
    matchCount: matchIds.length,
    safeActive,
    /** Keeps the query, and with it the highlights. */
    toggleSearch: () => setOpen(!searchOpen),
    closeSearch() {
      setOpen(false)
      setQuery('')
    },
    stepMatch(direction: 1 | -1) {
      // Steps wrap round: of three matches, 2 + 1 gives 0, and 0 - 1 gives -1, which `at` reads as
      // the last. With no matches the index is NaN and the id undefined.
      const id = matchIds.at((safeActive + direction) % matchIds.length)
      // With one match nothing changes, but the reader may have scrolled away from it.
      if (id !== undefined && id === activeMatchId) options.showMatch(id)
      setStep({ id, needle, newestId })
    },
    searchCls: (id: string) =>
      classNames(matchSet.has(id) && 'search-match', id === activeMatchId && 'search-active') ?? '',
  }
}
