import { useMemo } from 'react'
import { loadNotificationPrefs, type NotificationPrefs, saveNotificationPrefs } from '../../ground/prefs/index.ts'
import { createStore, type Store, useOnce, useStore } from '../../ground/state/store.ts'

export type Category = 'calls' | 'dms' | 'friendRequests' | 'friendAccepted' | 'friendOnline' | 'events'

export interface NotificationPrefsApi {
  prefs: NotificationPrefs
  set(patch: Partial<NotificationPrefs>): void
  setCategory(category: Category, patch: Partial<NotificationPrefs[Category]>): void
  setInteraction(key: keyof NotificationPrefs['interaction'], value: boolean): void
  toggleMaster(): void
}

function changesOf(store: Store<NotificationPrefs>): Omit<NotificationPrefsApi, 'prefs'> {
  function set(patch: Partial<NotificationPrefs>) {
    const next = { ...store.get(), ...patch }
    saveNotificationPrefs(next)
    store.set(next)
  }
  return {
    set,
    setCategory: (category, patch) => set({ [category]: { ...store.get()[category], ...patch } }),
    setInteraction: (key, value) => set({ interaction: { ...store.get().interaction, [key]: value } }),
    toggleMaster: () => set({ master: !store.get().master }),
  }
}

/** The page's one live copy: only the root calls this. */
export function useNotificationPrefs(): NotificationPrefsApi {
  const store = useOnce(() => createStore(loadNotificationPrefs()))
  const changes = useOnce(() => changesOf(store))
  const prefs = useStore(store)
  return useMemo(() => ({ prefs, ...changes }), [prefs, changes])
}
