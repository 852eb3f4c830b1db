import { createContext } from 'react'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'

/** The person's bots. Not built yet. */
export type BotsApi = Record<never, never>

const NONE = inertSlice<BotsApi>({})

export const useBotSync = (_options: object): Slice<BotsApi> => NONE

export const BotsContext = createContext<BotsApi | null>(null)
export const useBotsApi = () => useDomain(BotsContext, 'useBotsApi')
