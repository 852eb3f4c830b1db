import { useEffect, useState } from 'react'
import { MIN_SEARCH_QUERY_LEN } from '../../../shared/limits.ts'
import { useSearchApi } from '../../domains/search/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { pick } from '../../ground/state/source.ts'

const DEBOUNCE_MS = 350

/** The text of the box, and when it is searched for. The search ends with the box. */
export function useSearchBox() {
  const { query, status, search, clearSearch } = useSearchApi(pick('query', 'status', 'search', 'clearSearch'))
  const [text, setText] = useState(query)
  const [term, setTerm] = useState(query)
  const length = text.trim().length

  const searchFor = useStable((words: string) => {
    search(words)
    setTerm(words.trim())
  })

  useEffect(() => {
    const timer = setTimeout(() => searchFor(text), DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [text, searchFor])

  // The first search doesn't wait, and one that a reset dropped starts again.
  const isDue = status === 'idle' && length >= MIN_SEARCH_QUERY_LEN
  useEffect(() => {
    if (isDue) searchFor(text)
  }, [isDue, text, searchFor])

  useEffect(() => clearSearch, [clearSearch])

  return {
    text,
    setText,
    /** What was last searched for: the snippets mark this, not what is being typed. */
    term,
    tooShort: length > 0 && length < MIN_SEARCH_QUERY_LEN,
    searchNow: () => searchFor(text),
  }
}
