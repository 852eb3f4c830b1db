import { useEffect, useLayoutEffect } from 'react'
import { SK, writeStored } from '../../ground/prefs/index.ts'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { derived, type Source, watch } from '../../ground/state/source.ts'
import { createStore, useOnce } from '../../ground/state/store.ts'
import {
  bumped,
  closed,
  type ListedConversation,
  loadRail,
  mergeServerRail,
  opened,
  type RailState,
} from './open-conversations.ts'

interface OpenConversationsOptions {
  serverConversations?: Source<{
    conversationList: readonly ListedConversation[] | null
    untold: ReadonlySet<string>
  }>
  onHide?(id: string): void
  onUnhide?(id: string): void
}

export interface OpenConversations {
  /** The time of each open conversation's last activity, by id. */
  activity: Source<ByKey<number>>
  open(id: string): void
  /** Reports activity. It opens the conversation unless that was closed later, and tells the server nothing. */
  bump(id: string, ts: number): void
  close(id: string): void
}

/** Which conversations the rail lists: stored on this device, and corrected by every list that the server sends. */
export function useOpenConversations(options: OpenConversationsOptions = {}): OpenConversations {
  const { serverConversations, onHide, onUnhide } = options
  const store = useOnce(() => createStore(loadRail()))

  useEffect(() => watch(store, (rail) => writeStored(SK.openConversations, rail)), [store])
  const tellOpen = useStable((id: string) => onUnhide?.(id))
  useLayoutEffect(() => {
    if (!serverConversations) return
    return watch(serverConversations, ({ conversationList, untold }) => {
      if (!conversationList) return
      store.set(mergeServerRail(store.get(), conversationList, untold))
      // A closing that waited for the connection has just been sent, and would hide what came since.
      for (const id of untold) if (id in store.get().activity) tellOpen(id)
    })
  }, [store, serverConversations, tellOpen])

  const change = (next: RailState, tellServer: () => void) => {
    if (next === store.get()) return
    store.set(next)
    tellServer()
  }

  return useSameRecord({
    activity: useOnce(() => derived([store], () => store.get().activity)),
    open: useStable((id: string) => change(opened(store.get(), id), () => onUnhide?.(id))),
    bump: useStable((id: string, ts: number) => store.set(bumped(store.get(), id, ts))),
    close: useStable((id: string) => change(closed(store.get(), id), () => onHide?.(id))),
  })
}
