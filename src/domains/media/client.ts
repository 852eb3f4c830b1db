import { createContext, useContext } from 'react'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../ground/prefs/index.ts'
import type { ByteSource, LoadOutcome, PreparedItem, UploadResult } from './prepared.ts'

/** What the person keeps on the server. */
export interface MediaUsage {
  usedBytes: number
  quotaBytes: number
}

/** The one object through which message views reach media. */
export interface MediaClient {
  /** Direct only works: items can go from device to device. */
  readonly directOn: boolean
  /** A Direct-only descriptor carries no name; this is the one that came with the item. */
  directName(mediaId: string): string | undefined

  hasLocal(mediaId: string, mime: string, senderId: string): Promise<boolean>
  ensureLocal(picture: AttachmentDescriptor, senderId: string): Promise<{ outcome: LoadOutcome }>
  readLocal(mediaId: string, mime: string, senderId: string): Promise<{ mime: string; bytes: Uint8Array } | null>

  hasLocalFile(mediaId: string, senderId: string): Promise<boolean>
  ensureLocalFile(file: AttachmentDescriptor, senderId: string): Promise<{ outcome: LoadOutcome | 'cancelled' }>
  fileSource(mediaId: string, senderId: string, bytes: number): ByteSource

  uploadPrepared(
    ref: string,
    items: readonly PreparedItem[],
    retention?: MediaRetentionPick,
    watch?: { onProgress(fraction: number): void; signal: AbortSignal },
  ): Promise<UploadResult>
  /** Deletes this device's copies of uploads that no message will carry. */
  discardUploaded(attachments: readonly AttachmentDescriptor[]): void

  /** Both return null when the server doesn't answer. */
  requestUsage(): Promise<MediaUsage | null>
  removeServerCopy(mediaId: string): Promise<MediaUsage | null>
  onUsage(listener: (usage: MediaUsage) => void): () => void
}

/** Holds `null` while the server offers no attachments. */
export const MediaContext = createContext<MediaClient | null>(null)
export const MediaProvider = MediaContext.Provider
export const useMediaClient = () => useContext(MediaContext)
