// The room that an attachment takes, known before its bytes or its view's code are here.
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'

const ALBUM_WIDTH = 550
const SINGLE_MAX_HEIGHT = 500
const UNSIZED_SIDE = 320
const VIDEO = { minWidth: 200, maxWidth: 420, maxHeight: 360, minAspect: 0.25, maxAspect: 4 }
const DEFAULT_AR = 16 / 9

type Size = Pick<AttachmentDescriptor, 'w' | 'h'>

export interface Box {
  width: number
  aspect: number
}

export function albumLayout(pictures: number): 'single' | 'trio' | 'two-columns' | 'three-columns' {
  if (pictures === 1) return 'single'
  if (pictures === 3) return 'trio'
  return pictures <= 4 ? 'two-columns' : 'three-columns'
}

/**
 * A width or height that is missing, zero or negative gives a 320 square, and the test also keeps
 * the divisions below away from zero.
 */
export function singlePictureBox({ w = 0, h = 0 }: Size): Box {
  if (w <= 0 || h <= 0) return { width: UNSIZED_SIDE, aspect: 1 }
  // The tightest of three limits wins. A picture of 1000 by 2000 gives min(550, 1000, 250) = 250
  // at aspect 0.5, so it stands 500 high.
  return { width: Math.min(ALBUM_WIDTH, w, (SINGLE_MAX_HEIGHT * w) / h), aspect: w / h }
}

export function videoBox({ w, h }: Size): Box {
  const aspect = w && h ? Math.min(VIDEO.maxAspect, Math.max(VIDEO.minAspect, w / h)) : DEFAULT_AR
  // For 1080 by 1920 the aspect is 0.5625 and the height limit allows 360 * 0.5625 = 202.5, which
  // is the width.
  const fitting = Math.min(VIDEO.maxWidth, w || VIDEO.maxWidth, VIDEO.maxHeight * aspect)
  return { width: Math.max(VIDEO.minWidth, fitting), aspect }
}
