import { createContext, useContext } from 'react'
import { useDomain } from '../../ground/gateway/slice.ts'
import { NO_BLOCKED } from './lists.ts'
import type { FriendsApi } from './types.ts'

export const FriendsContext = createContext<FriendsApi | null>(null)

export const useFriendsApi = (): FriendsApi => useDomain(FriendsContext, 'useFriendsApi')

/** A context of its own, so that message rows don't redraw whenever a friend comes or goes. */
export const BlockedIdsContext = createContext(NO_BLOCKED)

export const useBlockedIds = (): ReadonlySet<string> => useContext(BlockedIdsContext)
