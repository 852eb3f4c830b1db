/*
 * Supplies a search slice that does nothing and a context that starts out null, so that callers
 * can already be wired to both.
 */
import { createContext } from 'react'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'

/** Searching messages. Not built yet. */
export type SearchApi = Record<never, never>

const NONE = inertSlice<SearchApi>({})

export const useSearchSync = (_options: object): Slice<SearchApi> => NONE

export const SearchContext = createContext<SearchApi | null>(null)
export const useSearchApi = () => useDomain(SearchContext, 'useSearchApi')
