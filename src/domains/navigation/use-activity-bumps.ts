import { useLayoutEffect } from 'react'
import { useDmsApi } from '../dms/index.ts'
import type { OpenConversations } from './use-open-conversations.ts'

/** Runs before the paint, so that a row's new preview and its new position show in the same frame. */
export function useActivityBumps(bump: OpenConversations['bump']): void {
  const threads = useDmsApi((api) => api.dms)
  useLayoutEffect(() => {
    for (const [id, messages] of Object.entries(threads)) bump(id, messages.at(-1)?.ts ?? 0)
  }, [threads, bump])
}
