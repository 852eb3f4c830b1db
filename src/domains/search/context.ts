import { systemClock } from '../../../shared/clock.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { createSearchSync, type SearchApi, type SearchSyncOptions } from './search-sync.ts'

export const useSearchSync = (options: SearchSyncOptions): Slice<SearchApi> =>
  useSlice(options, (latest) => createSearchSync(latest, systemClock))

export const SearchContext = domainContext<SearchApi>('useSearchApi')
export const useSearchApi = selectorHook(SearchContext)
