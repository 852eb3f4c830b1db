import type { AttachmentKind } from '../../../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../../ground/prefs/index.ts'
import type { PreparedFile, PreparedItem } from '../prepared.ts'

export interface TrayItem {
  id: string
  kind: AttachmentKind
  name: string
  bytes?: number
  /** May be empty. */
  previewUrl: string
  status: 'preparing' | 'ready' | 'error'
  prepared?: PreparedItem
  directOnly?: true
  /** While it is being prepared. */
  preparation?: AbortController
}

/** What one send takes out of the tray. */
export interface SendJob {
  items: PreparedItem[]
  signal: AbortSignal
  report(fraction: number): void
  /** Items that weren't sent go back into the tray. */
  finish(sent: boolean): void
}

export interface FileHashing {
  hash(file: File, signal: AbortSignal): Promise<string>
}

export interface MediaComposerOptions {
  onOverflow(file: File): void
  toast(text: string, kind: 'info' | 'warn' | 'error'): void
  /** The staged items are kept under this key when the view goes away. */
  cacheKey: string
  /** Trays with the same key share one send. */
  sendKey: string
  /** Each is absent while that kind can't be attached. */
  files?: FileHashing
  videos?: FileHashing
  direct: boolean
  notes: { voice: boolean; video: boolean }
}

export interface MediaComposer {
  pending: readonly TrayItem[]
  preparing: boolean
  directOnly: boolean
  inflight: { progress: number } | null
  retentionOverride?: MediaRetentionPick
  setRetentionOverride(pick: MediaRetentionPick | undefined): void
  addFiles(files: readonly File[]): void
  remove(itemId: string): void
  /** A send that is under way goes on. */
  clear(): void
  /** Includes what was staged since the last draw. */
  readyPrepared(): PreparedItem[]
  beginSend(): SendJob
  cancelSend(): void
  /** "dropped" is a note that was finished only after its sign-in had ended. */
  stageNote(note: PreparedFile): 'staged' | 'full' | 'dropped'
}
