import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'

/** What each view of an attachment that isn't a picture gets. */
export interface CardProps {
  attachment: AttachmentDescriptor
  senderId: string
  senderName: string
  conversationRef: string
}
