import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { FileChannelError } from '../channel/types.ts'
import type { DirectItem } from '../transport/ports.ts'

export type MediaSession = ServerFrameOf<'media-session'>

export interface DirectCallbacks {
  onProgress(fraction: number): void
  /** The file name as the peer sent it. */
  onName?(name: string): void
  onDone(): void
  onError(kind: FileChannelError['kind']): void
}

export interface DirectHandle {
  /** With `keep`, a receive keeps its bytes for the next session. */
  close(options: { keep: boolean }): void
}

/** Moves the bytes of Direct-only items. */
export interface DirectHost {
  hasLocal(item: DirectItem): Promise<boolean>
  openSend(session: MediaSession, name: string | null, callbacks: DirectCallbacks): DirectHandle
  openReceive(session: MediaSession, callbacks: DirectCallbacks): DirectHandle
  nameOf(mediaId: string): string | null
  /** Cleans the name first. */
  rememberName(mediaId: string, name: string): void
  onReceived(mediaId: string): void
  /** How much of an interrupted receive is kept. */
  keptFraction(mediaId: string): number | null
  discardPartial(mediaId: string): void
  clearPartials(): void
  /** Without an id, all were cleared. */
  onPartialsCleared(listener: (mediaId?: string) => void): () => void
}
