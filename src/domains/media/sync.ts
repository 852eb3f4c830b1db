// Files and encrypted attachments on the gateway. Not built yet.
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'

export type MediaKeyNotice = { kind: 'conflict' } | { kind: 'added'; label?: string; platform?: string }

export interface MediaEvents {
  onMediaKeyNotice?(notice: MediaKeyNotice): void
}

export type FilesApi = Record<never, never>
export type MediaSyncApi = Record<never, never>
export type DirectApi = Record<never, never>

/**
 * One shared slice for the three hooks below. They ignore their options, so `onMediaKeyNotice`
 * isn't called from here, and callers get the same object at each render.
 */
const NONE = inertSlice({})

export const useFileSync = (_options: object): Slice<FilesApi> => NONE
export const useMediaSync = (_options: MediaEvents): Slice<MediaSyncApi> => NONE
export const useDirectSync = (_options: object): Slice<DirectApi> => NONE

/**
 * Kept apart from the hook, so that a provider can supply the slice that `useMediaSyncApi` selects
 * from.
 */
export const MediaSyncContext = domainContext<MediaSyncApi>('useMediaSyncApi')
export const useMediaSyncApi = selectorHook(MediaSyncContext)
