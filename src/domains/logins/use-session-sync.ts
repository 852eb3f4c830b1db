import type { Slice } from '../../ground/gateway/slice.ts'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import { createSessionSync } from './session-sync.ts'
import type { SessionSyncOptions, SessionsApi } from './types.ts'

export function useSessionSync(options: SessionSyncOptions): Slice<SessionsApi> {
  const send = useStable(options.send)
  const { list, actions, ...slice } = useOnce(() => createSessionSync(send))
  return { ...slice, api: useSameRecord({ sessions: useStore(list), ...actions }) }
}
