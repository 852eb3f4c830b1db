// Files between friends, and the uploads of profile pictures and community icons.
import { safeFileName } from '../media/file-names.ts'
import { putHeaders } from './media.ts'
import {
  amount,
  type FieldsOf,
  type FrameTable,
  id,
  oneOf,
  optional,
  orElse,
  type Reader,
  reason,
  recordOf,
  text,
  time,
  uniqueListOf,
} from './readers.ts'

const TRANSFER_PHASES = [
  'offered',
  'accepted',
  'connecting',
  'transferring',
  'uploading',
  'downloading',
  'ready',
  'completed',
  'delivered',
  'declined',
  'cancelled',
  'expired',
  'failed',
] as const

export type TransferState = (typeof TRANSFER_PHASES)[number]
export type TransferMode = 'p2p' | 'relay'
export type FileClosedReason = 'declined' | 'cancelled' | 'expired' | 'failed' | 'offline'

/** Cleaned where it enters: direction marks could disguise a program as a picture. */
const fileName: Reader<string> = (value) => safeFileName(typeof value === 'string' ? value : undefined)

const FILE = { transferId: id, name: fileName, size: amount, mime: orElse(text, '') }
const OFFER = { ...FILE, mode: oneOf('p2p', 'relay'), sha256: optional(text) }
const RECORD = { ...OFFER, fromUserId: id, toUserId: id, state: oneOf(...TRANSFER_PHASES), ts: time }

/** The server's record of one transfer. Not every server keeps `sha256`. */
export type TransferRecord = FieldsOf<typeof RECORD>

const transferRecord = recordOf<TransferRecord>(RECORD)
export const transferRecords = uniqueListOf(transferRecord, 'transferId')

export interface FileOffer {
  name: string
  size: number
  mime: string
  sha256: string
  mode: TransferMode
}

/** `requestId` comes back in the grant, from a server that knows it. */
type ImageRequest = { size: number; mime: string; requestId?: string }

export type TransferClientFrame =
  | ({ type: 'file-offer'; toUserId: string } & FileOffer)
  | { type: 'file-accept'; transferId: string }
  | { type: 'file-decline'; transferId: string }
  | { type: 'file-cancel'; transferId: string }
  | { type: 'file-complete'; transferId: string; ok: boolean }
  | { type: 'file-relay-request'; transferId: string; cipherSize: number }
  | { type: 'file-relay-done'; transferId: string; cipherSize: number; keyEnvelope: string }
  | { type: 'file-relay-fetch'; transferId: string }
  | { type: 'file-relay-ack'; transferId: string }
  | ({ type: 'avatar-upload-request' } & ImageRequest)
  | { type: 'avatar-commit' }
  | { type: 'avatar-clear' }
  | ({ type: 'community-icon-upload-request'; communityId: string } & ImageRequest)
  | { type: 'community-icon-commit'; communityId: string }
  | { type: 'community-icon-clear'; communityId: string }

const GRANT = { url: text, headers: putHeaders, expiresAt: orElse(time, 0) }
const IMAGE_GRANT = { ...GRANT, requestId: optional(text) }

export const TRANSFER_FRAMES = {
  'file-offer-in': { ...OFFER, fromUserId: id },
  'file-offer-out': { ...OFFER, toUserId: id },
  'file-session': { transferId: id, roomId: id },
  /** A `FileClosedReason`, or one that this version doesn't know. */
  'file-closed': { transferId: id, reason },
  'file-relay-grant': { transferId: id, ...GRANT },
  'file-relay-in': { ...FILE, keyEnvelope: text, sha256: text, fromUserId: id },
  'file-relay-url': { transferId: id, url: text, expiresAt: orElse(time, 0) },
  'file-delivered': { transferId: id },
  'file-event': { record: transferRecord },
  'avatar-upload-grant': IMAGE_GRANT,
  'community-icon-upload-grant': { ...IMAGE_GRANT, communityId: id },
} satisfies FrameTable
