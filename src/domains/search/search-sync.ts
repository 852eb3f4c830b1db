import type { Clock } from '../../../shared/clock.ts'
import type { SearchHit, ServerFrame } from '../../../shared/frames/index.ts'
import { MIN_SEARCH_QUERY_LEN } from '../../../shared/limits.ts'
import type { GatewayChannel } from '../../ground/gateway/channel.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'

export type SearchStatus = 'idle' | 'searching' | 'done' | 'unreachable'

interface SearchState {
  /** The trimmed text that was last given to `search`. */
  query: string
  /** The hits of the last answer; they belong to `query` only while the status is "done". */
  results: readonly SearchHit[] | null
  status: SearchStatus
  /** The server left matches or conversations out. */
  truncated: boolean
}

export interface SearchApi extends SearchState {
  /** Takes the raw text of the search box. A text that is too short ends the search. */
  search(text: string): void
  clearSearch(): void
}

export type SearchSyncOptions = Pick<GatewayChannel, 'send' | 'awaitLive'>

const LIVE_WAIT_MS = 3000 // the request is never queued
const SEARCH_TIMEOUT_MS = 12_000

const IDLE: SearchState = { query: '', results: null, status: 'idle', truncated: false }

/** The search through all of the account's conversations. Only the latest query is answered. */
export function createSearchSync(options: () => SearchSyncOptions, clock: Clock) {
  const state = createStore(IDLE)
  let cancelTimeout: (() => void) | undefined

  const isInFlight = (query: string) => state.get().status === 'searching' && state.get().query === query

  function become(changes: Partial<SearchState>) {
    cancelTimeout?.()
    state.set(patched(state.get(), changes))
  }

  async function ask(query: string) {
    const isLive = await options().awaitLive(LIVE_WAIT_MS)
    if (!isInFlight(query)) return
    if (!isLive) return become({ status: 'unreachable' })
    cancelTimeout?.()
    cancelTimeout = clock.after(SEARCH_TIMEOUT_MS, () => become({ status: 'unreachable' }))
    options().send({ type: 'message-search-req', query })
  }

  function search(text: string) {
    const query = text.trim()
    if (query.length < MIN_SEARCH_QUERY_LEN) return become({ ...IDLE, query })
    become({ query, status: 'searching' })
    void ask(query)
  }

  const clearSearch = () => become(IDLE)

  return {
    state,
    actions: { search, clearSearch },
    start: () => clearSearch,
    handle(frame: ServerFrame) {
      // The open panel's answer is as old as the outage.
      if (frame.type === 'auth-ok' && state.get().status !== 'idle') search(state.get().query)
      if (frame.type !== 'message-search-result' || !isInFlight(frame.query)) return
      become({ status: 'done', results: frame.hits, truncated: frame.truncated })
    },
    reset: clearSearch,
  }
}
