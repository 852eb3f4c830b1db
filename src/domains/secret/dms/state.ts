import type { ChatMessage } from '../../../../shared/frames/index.ts'
import type { SecretClientFrame, SecretThreadSummary } from '../../../../shared/frames/secret.ts'
import type { OpenFailure } from '../../../../shared/secret/message/open-failure.ts'
import type { OpenWarning } from '../../../../shared/secret/message/open-message.ts'
import type { MessageKind, MessagePayload, SecretEnvelope } from '../../../../shared/secret/message/types.ts'
import type { ByKey } from '../../../ground/state/records.ts'

export type SecretWarning = OpenWarning | 'equivocation'

/** What a message says beside its words. */
export type SecretExtra = Pick<MessagePayload, 'replyTo' | 'forwardedFrom'>

/** What this device concluded about a row. */
export interface SecretRowView extends SecretExtra {
  state: 'opening' | 'ok' | OpenFailure
  /** It may be a forgery. */
  red: boolean
  warnings: readonly SecretWarning[]
  /** These three are known once the header decodes, and proven only when the state is "ok". */
  kind?: MessageKind
  uuid?: string
  editSeq?: number
  sentAt?: number
  allowForwardOut?: boolean
  deviceLabel?: string
  /** As signed. Screens never take the author from the server's record. */
  fromUserId?: string
  toUserId?: string
}

export interface Verdict {
  /** Empty unless the row opened. */
  body: string
  secretRow: SecretRowView
}

type ServerFields = 'id' | 'fromUserId' | 'toUserId' | 'ts' | 'editedAt' | 'deliveredAt' | 'clientNonce'

export interface SecretRow extends Pick<ChatMessage, ServerFields | 'reactions' | 'pinnedAt' | 'pinnedBy'>, Verdict {
  envelope?: SecretEnvelope
}

export interface SecretThreadState {
  /** Oldest first. */
  messages: readonly SecretRow[]
  /**
   * The rows before a new newest page, until their own pages have come again. They are only drawn, so that the reader
   * keeps the place.
   */
  earlier: readonly SecretRow[]
  hasMore: boolean
  loading: boolean
  /** From a reconnect until the next newest page: rows after this time may be missing. */
  staleUpTo: number | null
  /** How far the peer has read, and when. */
  readUpTo: number | null
  readAt: number | null
  typing: boolean
  /** Null while none of the peer's messages has opened. */
  peerAllowsOut: boolean | null
  myAllowsOut: boolean
}

export type SendFrame = Extract<SecretClientFrame, { type: 'secret-dm-send' }>
type EditFrame = Extract<SecretClientFrame, { type: 'secret-dm-edit' }>

export interface SecretPendingSend {
  clientNonce: string
  peerId: string
  /** Empty only for a forwarding choice. */
  text: string
  at: number
  state: 'waiting' | 'sending' | 'failed'
  reason?: string
  /** It is being sealed anew, as another entry. */
  isResealing?: boolean
  /** It was written to a socket at least once, so the server may have it. */
  sent?: boolean
  /** Absent while the seal runs, and when only the words came back from the store. */
  frame?: SendFrame
  /** The frame says that this account allows forwarding out. */
  allowsOut?: boolean
  extra?: SecretExtra
}

/** The newest edit of a message that the server has not echoed yet. */
export interface SecretHeldEdit {
  peerId: string
  text: string
  frame: EditFrame
  /** As for a send. */
  allowsOut?: boolean
  extra?: SecretExtra
}

export interface RefusedEdit {
  messageId: string
  peerId: string
  text: string
  reason: string
}

export interface SecretDmState {
  /** Newest activity first. */
  threads: readonly SecretThreadSummary[]
  byPeer: ByKey<SecretThreadState>
  pending: readonly SecretPendingSend[]
  /** They wait here until their thread gives the words back. */
  refusedEdits: readonly RefusedEdit[]
}

export type SendBlock =
  | 'not-enabled'
  | 'not-certified'
  | 'disowned'
  | 'not-claimed'
  | 'peer-loading'
  | 'no-peer-identity'
  | 'peer-changed'
  | 'peer-tampered'

export type SealRefusal = SendBlock | 'failed'

export const EMPTY_DMS: SecretDmState = { threads: [], byPeer: {}, pending: [], refusedEdits: [] }

export const EMPTY_THREAD: SecretThreadState = {
  messages: [],
  earlier: [],
  hasMore: false,
  loading: false,
  staleUpTo: null,
  readUpTo: null,
  readAt: null,
  typing: false,
  peerAllowsOut: null,
  myAllowsOut: false,
}

/** Undefined when there is neither a reply nor a forward. */
export const extraOf = ({ replyTo, forwardedFrom }: SecretExtra = {}): SecretExtra | undefined =>
  replyTo || forwardedFrom ? { ...(replyTo && { replyTo }), ...(forwardedFrom && { forwardedFrom }) } : undefined
