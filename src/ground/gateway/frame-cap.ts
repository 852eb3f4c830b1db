/*
 * Checks a frame's text against the byte cap and builds the local refusal for sends and edits that
 * exceed it.
 */
import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../../../shared/limits.ts'
import { utf8ByteLength } from '../../../shared/text.ts'

const MAX_BYTES_PER_UNIT = 3 // of UTF-8, for one UTF-16 unit

/**
 * The cheap bound comes first: 100 units take at most 300 bytes, so short texts are never measured
 * exactly. A surrogate pair stays within it, with four bytes for two units.
 */
export const fitsFrameCap = (text: string): boolean =>
  text.length * MAX_BYTES_PER_UNIT <= MAX_FRAME_BYTES || utf8ByteLength(text) <= MAX_FRAME_BYTES

/** What the server would answer to a frame over the cap, if it didn't close the socket instead. */
export function tooLongRefusal(frame: ClientFrame): ServerFrame | null {
  const reason = 'too-long'
  // Without a nonce the refusal couldn't be matched to a message, so there is none.
  const ofSend = (clientNonce: string | undefined, refusal: ServerFrame) =>
    clientNonce ? { ...refusal, clientNonce } : null
  const ofEdit = (ref: string, messageId: string): ServerFrame => ({
    type: 'message-edit-rejected',
    ref,
    messageId,
    reason,
  })

  switch (frame.type) {
    case 'dm-send':
      return ofSend(frame.clientNonce, { type: 'dm-rejected', toUserId: frame.toUserId, reason })
    case 'group-send':
      return ofSend(frame.clientNonce, { type: 'group-rejected', groupId: frame.groupId, reason })
    case 'channel-send':
      return ofSend(frame.clientNonce, { type: 'channel-rejected', channelId: frame.channelId, reason })
    case 'dm-edit':
      return ofEdit('', frame.messageId)
    case 'group-edit':
      // For group `g1` the ref is `group:g1`; channels use the prefix `chan:`.
      return ofEdit(`group:${frame.groupId}`, frame.messageId)
    case 'channel-edit':
      return ofEdit(`chan:${frame.channelId}`, frame.messageId)
    default:
      return null
  }
}
