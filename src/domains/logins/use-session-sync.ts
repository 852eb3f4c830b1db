/*
 * Runs the session sync as a slice, looking `send` up through `latest()` for each frame and not
 * once at creation.
 */
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { createSessionSync } from './session-sync.ts'
import type { SessionSyncOptions, SessionsApi } from './types.ts'

export const useSessionSync = (options: SessionSyncOptions): Slice<SessionsApi> =>
  useSlice(options, (latest) => createSessionSync((frame) => latest().send(frame)))
