import { createContext, useContext } from 'react'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../../shared/media/retention.ts'
import type { ByteSource, FileLoad, Load, PreparedItem, UploadResult, UploadWatch } from './prepared.ts'
import type { DirectViews, MediaRequests } from './transport/ports.ts'

/** The calls with a `mime` are for pictures; files, videos and notes have their own. */
export interface LocalCopies {
  hasLocal(mediaId: string, mime: string, senderId: string): Promise<boolean>
  readLocal(mediaId: string, mime: string, senderId: string): Promise<{ mime: string; bytes: Uint8Array } | null>
  writeLocal(mediaId: string, mime: string, senderId: string, bytes: Uint8Array): Promise<void>
  deleteLocal(mediaId: string, mime: string): Promise<void>
  /** Through the save dialog. False when it is cancelled or there is no copy; fails when the copy can't be written. */
  exportLocal(mediaId: string, mime: string, suggestedName: string): Promise<boolean>

  hasLocalFile(mediaId: string, senderId: string): Promise<boolean>
  /** One read takes at most `MAX_READ_RANGE_BYTES`. */
  fileSource(mediaId: string, senderId: string, bytes: number): ByteSource
  exportLocalFile(mediaId: string, suggestedName: string): Promise<boolean>
}

/** The one object through which message views reach media. Loads and uploads return their failures, and never throw. */
export interface MediaClient extends LocalCopies, MediaRequests, DirectViews {
  /** An expired item can be asked for again. */
  readonly canRequest: boolean
  /** Direct only works: items can go from device to device. */
  readonly directOn: boolean
  /** A Direct-only descriptor carries no name; this is the one that came with the item. */
  directName(mediaId: string): string | null
  forgetDirectNames(mediaIds: readonly string[]): void

  shouldAutoDownload(senderId: string): boolean
  ensureLocal(picture: AttachmentDescriptor, senderId: string): Promise<Load>
  /** For pictures, and for every Direct-only item. */
  onLocalReady(listener: (mediaId: string) => void): () => void

  shouldAutoDownloadFile(file: AttachmentDescriptor, senderId: string): boolean
  ensureLocalFile(file: AttachmentDescriptor, senderId: string): Promise<FileLoad>
  /** From 0 to 1; null while no download of it runs or waits. */
  fileProgress(mediaId: string): number | null
  /** Some file's download began, moved on or ended. */
  onFileProgress(listener: () => void): () => void
  cancelFile(mediaId: string): void

  uploadPrepared(
    ref: string,
    items: readonly PreparedItem[],
    retention?: MediaRetentionPick,
    watch?: UploadWatch,
  ): Promise<UploadResult>
  /** Deletes this device's copies of uploads that no message will carry. */
  discardUploaded(attachments: readonly AttachmentDescriptor[]): void

  /** Cancels the files' downloads. Those of pictures end by themselves. */
  reset(): void
}

/** Holds `null` while the server offers no attachments. */
const MediaContext = createContext<MediaClient | null>(null)
export const MediaProvider = MediaContext.Provider
export const useMediaClient = () => useContext(MediaContext)
