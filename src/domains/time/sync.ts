import type { TimeNotice, TimeNoticeNames } from '../../../shared/frames/index.ts'
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'

export interface TimeEvents {
  onTimeNotice?(notice: TimeNotice, names: TimeNoticeNames): void
}

/** Where people work. Not built yet. */
export type WorkLocationsApi = Record<never, never>

const NONE = inertSlice<WorkLocationsApi>({})

export const useWorkLocationSync = (_options: object): Slice<WorkLocationsApi> => NONE

export const WorkLocationsContext = domainContext<WorkLocationsApi>('useWorkLocationsApi')
export const useWorkLocationsApi = selectorHook(WorkLocationsContext)
