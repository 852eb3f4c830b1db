// Pictures as tiles and over the whole window. Not built yet.
import type { ReactNode } from 'react'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { laterScreen, notBuilt } from '../../ground/state/later.ts'

export interface Picture {
  attachment: AttachmentDescriptor
  senderId: string
  conversationRef: string
  messageId: string
}

export const MediaImage = laterScreen<Picture & { noAutoDownload?: boolean; onOpen(): void }>()

/** How the lightbox gets past the last picture that its host holds. */
interface OlderPictures {
  hasMore: boolean
  loading: boolean
  failed: boolean
  prefetch(): void
  fetchMore(): void
}

interface Lightbox {
  openAt(index: number): void
  /** Null while it is closed. */
  node: ReactNode
}

export const useMediaLightbox: (items: readonly Picture[], more?: OlderPictures) => Lightbox = notBuilt
