// What is staged and what is being sent, for all conversations. It outlives the views, but not the sign-in.
import type { MediaRetentionPick } from '../../../ground/prefs/index.ts'
import { type ByKey, without } from '../../../ground/state/records.ts'
import { createStore } from '../../../ground/state/store.ts'
import { createGeneration } from '../sync/generation.ts'
import type { TrayItem } from './types.ts'

interface InflightSend {
  /** From 0 to 1, in whole hundredths. */
  progress: number
  ctrl: AbortController
  count: number
}

const NO_ITEMS: readonly TrayItem[] = []

/** By cache key. Never holds an empty list. */
export const trayCache = createStore<ByKey<readonly TrayItem[]>>({})
export const retentionCache = createStore<ByKey<MediaRetentionPick>>({})
/** By send key. */
export const inflightSends = createStore<ByKey<InflightSend>>({})
export const trayGeneration = createGeneration()

export const itemsOf = (cacheKey: string) => trayCache.get()[cacheKey] ?? NO_ITEMS

export function changeItems(cacheKey: string, change: (items: readonly TrayItem[]) => readonly TrayItem[]): void {
  const items = change(itemsOf(cacheKey))
  trayCache.update((trays) => (items.length > 0 ? { ...trays, [cacheKey]: items } : without(trays, cacheKey)))
}

export function revoke(url: string | undefined): void {
  if (url) URL.revokeObjectURL(url)
}

export function disposeItem({ preparation, previewUrl }: TrayItem): void {
  preparation?.abort()
  revoke(previewUrl)
}

/** Returns what was dropped. */
export function dropItems(cacheKey: string, goes: (item: TrayItem) => boolean): TrayItem[] {
  const dropped = itemsOf(cacheKey).filter(goes)
  if (dropped.length > 0) changeItems(cacheKey, (items) => items.filter((item) => !dropped.includes(item)))
  dropped.forEach(disposeItem)
  return dropped
}

/** Their items don't come back: nothing staged under one sign-in may reach another. */
function abortAllSends(): void {
  trayGeneration.next()
  for (const send of Object.values(inflightSends.get())) send.ctrl.abort()
  inflightSends.set({})
}

export function disposeAllTrays(): void {
  Object.values(trayCache.get()).flat().forEach(disposeItem)
  trayCache.set({})
  retentionCache.set({})
  abortAllSends()
}
