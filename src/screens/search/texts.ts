import { isolate } from '../../../shared/bidi.ts'
import { MIN_SEARCH_QUERY_LEN } from '../../../shared/limits.ts'
import type { SearchStatus } from '../../domains/search/index.ts'

export const KEEP_TYPING = `Keep typing — at least ${MIN_SEARCH_QUERY_LEN} characters.`
export const INVITATION = 'Search across your direct messages, groups and community channels.'
export const SEARCHING = 'Searching…'

const UNREACHABLE = 'Couldn’t reach the server.'
export const UNREACHABLE_ADVICE = `${UNREACHABLE} Check your connection and try again.`

const SEARCH_CUT_EMPTY_NOTE = 'No matches found, but some conversations weren’t searched — results may be incomplete.'
const SEARCH_CUT_NOTE = 'Results may be incomplete — some matches or conversations aren’t shown.'

export function searchDoneNote(hitCount: number, truncated: boolean, term: string): string | null {
  if (hitCount > 0) return truncated ? SEARCH_CUT_NOTE : null
  return truncated ? SEARCH_CUT_EMPTY_NOTE : `No messages match “${isolate(term)}”.`
}

/** What a screen reader is told. */
export function statusLine(status: SearchStatus, hitCount: number, doneNote: string | null): string {
  const count = hitCount > 0 && (hitCount === 1 ? '1 result' : `${hitCount} results`)
  const done = [count, doneNote].filter(Boolean).join('. ')
  return { idle: '', searching: SEARCHING, unreachable: UNREACHABLE, done }[status]
}
