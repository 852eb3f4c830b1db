import type { AttachmentDescriptor, MediaRequestState } from '../../../../shared/frames/index.ts'
import { MEDIA_TILE_COPY, type MediaTileState, type TileCopy } from '../attachment-states.ts'

export interface Picture {
  attachment: AttachmentDescriptor
  senderId: string
  conversationRef: string
  /** Absent for a message that the server doesn't hold. */
  messageId?: string
}

export type PictureState = MediaTileState | 'loading' | 'ready'

/** What it takes to show an animated picture without its motion. */
export interface Motion {
  file: Blob
  size: readonly [width: number, height: number]
}

export interface PictureView {
  state: PictureState
  /** The object URL of the stored bytes, once they were read. */
  url: string | null
  /** Null for a picture that stands still. */
  motion: Motion | null
  /** A request for an expired picture waits for its answer. */
  asking: boolean
}

/** The words and the action of a state. Where no request can be made, an expired picture has no button. */
export function mediaTileFace(state: MediaTileState, canRequest: boolean): TileCopy {
  const copy = MEDIA_TILE_COPY[state]
  return copy.action === 'request' && !canRequest && copy.note ? copy.note : copy
}

/** What follows from the server's word on a request: loading again, or a state to show. */
export function mediaRequestStep(state: MediaRequestState): 'load' | MediaTileState {
  if (state === 'available') return 'load'
  if (state === 'waiting') return 'requested'
  return state === 'retry' ? 'expired' : state
}
