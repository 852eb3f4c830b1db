import type { Clock } from '../../../../shared/clock.ts'
import type { IceServer } from '../../../../shared/frames/index.ts'
import type { OwnBytes } from '../../../../shared/media/web-crypto.ts'
import type { ControlFrame } from './control-frames.ts'

export interface FileChannelError {
  kind: 'connection' | 'protocol' | 'rejected' | 'aborted' | 'hash-mismatch'
  /** A later attempt may go on from the bytes that the receiver holds. */
  resumable: boolean
  message: string
}

/** Where the two ends meet. */
export interface FileRoom {
  serverUrl: string
  room: string
  name: string
  iceServers: IceServer[]
  getSessionId(): string | null
  /** Members of any other account are ignored. Absent when only the server knows who the other end is. */
  peerUserId?: string
}

interface AnnouncedFile {
  transferId: string
  size: number
  /** Empty when it isn't known. */
  sha256: string
}

export interface FileSource {
  role: 'send'
  chunkSize?: number
  fileName?: string
  mime?: string
  /** For a receiver that may miss the first `meta`. */
  repeatMetaMs?: number
  readChunk(offset: number, length: number): Promise<OwnBytes>
}

export interface FileDestination {
  role: 'receive'
  /** Opens the destination, and returns how many bytes it holds. */
  getResumeOffset(): Promise<number>
  writeChunk(bytes: OwnBytes): Promise<void>
  hashReceived(): Promise<string>
  finalize?(): Promise<void>
}

/** One of `onDone` and `onError` is called, once, and nothing after `close`. */
export interface FileChannelCallbacks {
  onProgress?(moved: number, total: number): void
  onMeta?(meta: { name?: string; mime?: string }): void
  onDone?(): void
  onError?(error: FileChannelError): void
}

export type FileChannelOptions = FileRoom &
  AnnouncedFile &
  (FileSource | FileDestination) & { callbacks: FileChannelCallbacks }

/** What the channel offers to its sending or receiving side. */
export interface Wire extends AnnouncedFile {
  clock: Clock
  hasEnded(): boolean
  sendFrame(frame: ControlFrame): void
  onProgress(moved: number): void
  succeed(): void
}

/** A side ends the transfer by throwing a `ChannelFailure`. */
export interface Side {
  onOpen?(channel: RTCDataChannel): void
  onFrame(frame: ControlFrame): void | Promise<void>
  onBytes?(data: unknown): Promise<void>
  moved(): number
  /** Every byte has moved. Hashing and committing may still take minutes. */
  isComplete(): boolean
  stop?(): void
}
