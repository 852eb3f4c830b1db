// What the media client needs of the gateway's slices.
import type {
  AttachmentDescriptor,
  DirectDelivery,
  EpochGrant,
  MediaDirectState,
  MediaRequestState,
  MediaUnavailableReason,
  ServerFrameOf,
  UploadGrant,
  UploadRequestItem,
} from '../../../../shared/frames/index.ts'
import type { EpochKey } from '../../../../shared/media/channel-keys.ts'
import type { MediaRetentionPick } from '../../../../shared/media/retention.ts'
import type { KeyGrant } from '../../../../shared/media/send-keys.ts'
import type { UploadRefusal } from '../prepared.ts'
import type { MediaStore } from './store.ts'

type Unsubscribe = () => void

export type UploadGrantResult =
  | ({ ok: true; grants: readonly UploadGrant[] } & KeyGrant)
  | { ok: false; reason: 'offline' | 'no-reply' | 'refused'; refusal?: UploadRefusal }

export interface MediaUrl {
  mediaId: string
  url: string
  expiresAt: number
  keyEnvelope: string
  /** The id to which a copy that was served again is bound. */
  servedAs?: string
}

export type MediaUrlResult =
  ({ ok: true } & MediaUrl) | { ok: false; reason: MediaUnavailableReason; retryAfterMs?: number }

/** What the person keeps on the server. */
export type MediaUsage = Omit<ServerFrameOf<'media-usage'>, 'type'>

/** The part of the media slice that views reach through the client as it is. */
export interface MediaRequests {
  /** Null: any item that waits for a key may try again. */
  onKeysArrived(listener: (mediaIds: readonly string[] | null) => void): Unsubscribe
  /** Both return null when the server doesn't answer. */
  requestUsage(): Promise<MediaUsage | null>
  removeServerCopy(mediaId: string): Promise<MediaUsage | null>
  onUsage(listener: (usage: MediaUsage) => void): Unsubscribe
  /** Asks for an expired item to be served again. */
  requestMedia(conversationRef: string, messageId: string, mediaId: string): Promise<MediaRequestState>
  onRequestState(listener: (mediaId: string, state: MediaRequestState) => void): Unsubscribe
  onReconnect(listener: () => void): Unsubscribe
  /** Messages with these items were deleted. */
  onUnsent(listener: (mediaIds: readonly string[]) => void): Unsubscribe
}

export interface MediaFace extends MediaRequests {
  requestUpload(ref: string, items: UploadRequestItem[], retention?: MediaRetentionPick): Promise<UploadGrantResult>
  prepareChannelEpoch(grant: EpochGrant): Promise<EpochKey | null>
  requestUrl(mediaId: string): Promise<MediaUrlResult>
  reportBadReserve(mediaId: string): void
}

/** One Direct-only item, as this device sees it. Fractions go from 0 to 1, and estimates are in seconds. */
export interface DirectView {
  /** Absent until the server has answered. */
  state?: MediaDirectState
  /** Of a transfer to this device. */
  progress: number | null
  eta?: number | null
  delivery?: readonly DirectDelivery[]
  /** Of the slowest transfer from this device. */
  serving?: number | null
  servingEta?: number | null
  /** Where a transfer to another person stopped. */
  sendPausedAt?: number | null
  /** How much of an interrupted transfer this device has kept. */
  pausedAt?: number | null
  failed?: boolean
  failReason?: 'left' | 'failed' | 'gone' | null
  /** The holder that stopped is one of the person's own devices. */
  failOwn?: boolean
  retryAt?: number | null
}

export interface DirectViews {
  /** While the item is on the screen. */
  watchDirect(mediaId: string, conversationRef: string): Unsubscribe
  wantDirect(mediaId: string, conversationRef: string): void
  directView(mediaId: string): DirectView
  onDirect(listener: (mediaId: string) => void): Unsubscribe
}

export type DirectItem = Pick<AttachmentDescriptor, 'mediaId' | 'mime' | 'bytes' | 'sha256'> & {
  kind: string
  senderId: string
}

/** The functions are read at each use, so that a new display name ends no transfer. */
export interface DirectHostOptions {
  store: MediaStore
  serverUrl: string
  selfName(): string
  selfId(): string | null
  onReceived(mediaId: string): void
}

export interface DirectFace extends DirectViews {
  setDirectAutoAccept(rule: ((item: DirectItem) => boolean) | null): void
  /** Makes the host that moves the bytes and gives it to the slice. Returns the function that removes it. */
  installHost(options: DirectHostOptions): () => void
}
