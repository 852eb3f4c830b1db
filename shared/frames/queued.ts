// The client's own frames, as they come back from the stored queue.
import { isRecord } from '../json.ts'
import type { ClientFrame, ClientFrameOf } from './index.ts'
import { EDIT_FIELDS, SEND_FIELDS } from './messages.ts'
import { frameReaders, id, optional, type Reader, type Readers, UNSOUND } from './readers.ts'

/** Only the frames whose fields the page itself uses after a start, to draw a waiting row or to match an answer. */
const USED_BY_THE_PAGE = {
  'dm-send': { toUserId: id, ...SEND_FIELDS },
  'group-send': { groupId: id, ...SEND_FIELDS },
  'channel-send': { communityId: optional(id), channelId: id, ...SEND_FIELDS },
  'dm-edit': EDIT_FIELDS,
  'group-edit': { groupId: id, ...EDIT_FIELDS },
  'channel-edit': { communityId: id, channelId: id, ...EDIT_FIELDS },
} satisfies { [Type in ClientFrame['type']]?: Readers<Omit<ClientFrameOf<Type>, 'type'>> }

const READERS = new Map(frameReaders(USED_BY_THE_PAGE))

/** A frame of any other type passes as it is: the page only writes it to the server, which checks it. */
export const queuedFrame: Reader<ClientFrame> = (value) => {
  if (!isRecord(value) || typeof value.type !== 'string') return UNSOUND
  return (READERS.get(value.type)?.(value) ?? value) as ClientFrame | typeof UNSOUND
}
