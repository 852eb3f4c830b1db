import type { AttachmentDescriptor, FriendRecord } from '../../../shared/frames/index.ts'
import type { ForwardTarget } from './types.ts'

export const friend = (name: string): FriendRecord => ({
  userId: name.toLowerCase(),
  username: `${name}#1234`,
  displayName: name,
  status: 'online',
})

export const attachment = (mediaId: string, fields?: Partial<AttachmentDescriptor>): AttachmentDescriptor => ({
  mediaId,
  kind: 'image',
  mime: 'image/png',
  name: mediaId,
  bytes: 3,
  sha256: 'hash',
  ...fields,
})

export const target = (body: string, ...attachments: AttachmentDescriptor[]): ForwardTarget => ({
  ref: 'dm:ilvo',
  messageId: 'm1',
  body,
  authorName: 'Ilvo',
  attachments,
  senderId: 'ilvo',
  priorDropped: 0,
})
