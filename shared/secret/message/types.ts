// One version of a secret message: a signed header, an encrypted payload, and its content key wrapped for each reader.

export const ENVELOPE_VERSION = 1
export const ENVELOPE_V2_VERSION = 2

export type EnvelopeVersion = typeof ENVELOPE_VERSION | typeof ENVELOPE_V2_VERSION

/** A control message has no text: it records whether its author allows forwarding out of the chat. */
export type MessageKind = 'send' | 'edit' | 'control'

export interface HeaderParty {
  userId: string
  aikPub: string
  epoch: number
  /** Version 2 only: the roster hash at that epoch, by which each side sees if the other was shown another list. */
  head?: string
}

export interface MessageHeader {
  /** Absent means 1. */
  version?: EnvelopeVersion
  kind: MessageKind
  /** The same for all versions of a message. */
  uuid: string
  /** 1 or more exactly for an edit. */
  editSeq: number
  sentAt: number
  from: HeaderParty & { sdId: string }
  to: HeaderParty
  /** The devices that get a wrap; always the sending device too. */
  audience: readonly string[]
  nonce: string
  keyCommit: string
}

export interface MessagePayload {
  text: string
  allowForwardOut: boolean
  replyTo?: { fromUserId: string; uuid: string }
  /** The original author's name, as the forwarder states it. */
  forwardedFrom?: string
}

export interface DeviceWrap {
  sdId: string
  wrap: string
}

export interface HkWrap {
  hkId: string
  wrap: string
}

export interface OwnedHkWrap extends HkWrap {
  userId: string
}

/** What one device receives. */
export interface SecretEnvelope {
  header: string
  /** Empty, with `ctLen`, when the server withholds a large ciphertext until it is asked for. */
  ct: string
  ctLen?: number
  sig: string
  wrap?: string
  hkWraps?: HkWrap[]
}
