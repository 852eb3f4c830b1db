import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

interface MediaAlbumProps {
  attachments: readonly AttachmentDescriptor[]
  senderId: string
  conversationRef: string
  /** Absent for a row that the server doesn't hold. */
  messageId?: string
  senderName: string
  selfId: string
}

/** The attachments of one message. */
export const MediaAlbum = laterScreen<MediaAlbumProps>()
