import type { MediaRetentionPick } from '../../../../shared/media/retention.ts'
import type { TrayItem } from '../../../domains/media/index.ts'

export interface ComposerAttach {
  onFiles(files: readonly File[]): void
  disabled?: boolean
  title?: string
  /** Nothing can be attached here. The button then passes no files, so that the host can say why. */
  refused?: boolean
}

export interface ComposerRetention {
  value: MediaRetentionPick
  options: readonly MediaRetentionPick[]
  onChange(pick: MediaRetentionPick): void
  /** Something is too big for the server. */
  forcedDirect: boolean
}

export interface ComposerMedia {
  pending: readonly TrayItem[]
  onRemove(itemId: string): void
  sending: boolean
  /** From 0 to 1. */
  progress: number | null
  onCancelSend?(): void
  retention?: ComposerRetention
}
