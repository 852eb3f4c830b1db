// What is staged in a composer before it is sent. Not built yet: the tray stays empty.
import type { AttachmentKind } from '../../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../ground/prefs/index.ts'
import { notBuilt } from '../../ground/state/later.ts'
import type { PreparedFile, PreparedItem } from './prepared.ts'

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
  clear(): void
  /** Includes what was staged since the last draw. */
  readyPrepared(): PreparedItem[]
  beginSend(): SendJob
  cancelSend(): void
  /** Returns false when the tray is full. */
  stageNote(note: PreparedFile): boolean
}

export interface RecordedNote {
  kind: 'voice' | 'videonote'
  mime: string
  bytes: Uint8Array
  durationMs: number
  waveform?: string
  w?: number
  h?: number
  blurhash?: string
}

const EMPTY_TRAY: MediaComposer = {
  pending: [],
  preparing: false,
  directOnly: false,
  inflight: null,
  setRetentionOverride: notBuilt,
  addFiles: notBuilt,
  remove: notBuilt,
  clear() {},
  readyPrepared: () => [],
  beginSend: notBuilt,
  cancelSend: notBuilt,
  stageNote: notBuilt,
}

export const useMediaComposer = (_options: MediaComposerOptions): MediaComposer => EMPTY_TRAY

export const prepareNote: (note: RecordedNote) => Promise<PreparedFile> = notBuilt

type FilesBridge = NonNullable<Window['palvorin']>['files']

export const hashFileInMain: (file: File, files: FilesBridge, signal: AbortSignal) => Promise<string> = notBuilt
