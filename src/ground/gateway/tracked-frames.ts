// The frames that are kept until the server answers them, in every kind of conversation, and what answers each.
import type { ClientFrame, ClientFrameOf, EditedFields, ServerFrame } from '../../../shared/frames/index.ts'

const EDIT_TYPES = ['dm-edit', 'group-edit', 'channel-edit'] as const
const CHANGE_TYPES = [...EDIT_TYPES, 'dm-delete', 'group-delete', 'channel-delete-msg'] as const

type Edit = ClientFrameOf<(typeof EDIT_TYPES)[number]>
/** An edit or a deletion of a message. */
type Change = ClientFrameOf<(typeof CHANGE_TYPES)[number]>

const isEdit = (frame: ClientFrame): frame is Edit => EDIT_TYPES.some((type) => type === frame.type)
export const isChange = (frame: ClientFrame): frame is Change => CHANGE_TYPES.some((type) => type === frame.type)

/** The nonce of a message to a person, a group or a channel; null for every other frame. */
export function plainSendNonce(frame: ClientFrame): string | null {
  const isPlainSend = frame.type === 'dm-send' || frame.type === 'group-send' || frame.type === 'channel-send'
  return (isPlainSend && frame.clientNonce) || null
}

export function plainSettledNonce(frame: ServerFrame): string | undefined {
  switch (frame.type) {
    case 'dm':
    case 'group-message':
    case 'channel-message':
      return frame.message.clientNonce
    case 'dm-rejected':
    case 'group-rejected':
    case 'channel-rejected':
      return frame.clientNonce
    default:
      return undefined
  }
}

/** An edit has no nonce, so its words tell its echo from that of an edit made on another device. */
function isEchoOf({ newBody }: Edit, { body, fullLen }: EditedFields): boolean {
  return fullLen === undefined ? newBody.trim() === body.trim() : newBody.trim().startsWith(body.trim())
}

/** Returns those of the `written` changes, oldest first, that `answer` settles. */
export function settledChanges(written: readonly Change[], answer: ServerFrame): Change[] {
  if (!('messageId' in answer)) return []
  const changes = written.filter(({ messageId }) => messageId === answer.messageId)
  const edits = changes.filter(isEdit)
  switch (answer.type) {
    case 'dm-deleted':
    case 'group-deleted':
    case 'channel-deleted':
      return changes
    case 'dm-edited':
    case 'group-edited':
    case 'channel-edited':
      // The earlier edits too: written again, they would undo this one.
      return edits.slice(0, edits.findIndex((edit) => isEchoOf(edit, answer)) + 1)
    case 'message-edit-rejected':
      return edits.slice(0, 1)
    default:
      return []
  }
}
