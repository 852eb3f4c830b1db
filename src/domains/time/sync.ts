import { createContext } from 'react'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'

/** Where people work. Not built yet. */
export type WorkLocationsApi = Record<never, never>

const NONE = inertSlice<WorkLocationsApi>({})

export const useWorkLocationSync = (_options: object): Slice<WorkLocationsApi> => NONE

export const WorkLocationsContext = createContext<WorkLocationsApi | null>(null)
export const useWorkLocationsApi = () => useDomain(WorkLocationsContext, 'useWorkLocationsApi')
