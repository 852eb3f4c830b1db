import { systemClock } from '../../../shared/clock.ts'
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { createDmSync } from './dm-sync.ts'
import type { DmSyncOptions, DmsApi } from './types.ts'

export const useDmSync = (options: DmSyncOptions): Slice<DmsApi> =>
  useSlice(options, (latest) => createDmSync(latest, { clock: systemClock, random: Math.random }))
