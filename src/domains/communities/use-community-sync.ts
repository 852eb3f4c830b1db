/*
 * Binds the communities sync to React through `useSlice`. Clock and randomness are passed in here,
 * so `createCommunitySync` can run with others.
 */
import { systemClock } from '../../../shared/clock.ts'
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { createCommunitySync } from './community-sync.ts'
import type { CommunitiesApi } from './context.ts'
import type { CommunitySyncOptions } from './types.ts'

export const useCommunitySync = (options: CommunitySyncOptions): Slice<CommunitiesApi> =>
  useSlice(options, (latest) => createCommunitySync(latest, { clock: systemClock, random: Math.random }))
