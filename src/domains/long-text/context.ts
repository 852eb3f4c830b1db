/*
 * Offers the full texts of long messages to React through a slice and a context. `latest` is
 * handed over uncalled, so the link can be looked up at each use, and timers run on the system
 * clock.
 */
import { systemClock } from '../../../shared/clock.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import type { FetchLink } from './fetches.ts'
import { createLongTextSync, type LongTextApi } from './long-text-sync.ts'

export const useLongTextSync = (options: FetchLink): Slice<LongTextApi> =>
  useSlice(options, (latest) => createLongTextSync(latest, systemClock))

export const LongTextContext = domainContext<LongTextApi>('useLongTextApi')
export const useLongTextApi = selectorHook(LongTextContext)
