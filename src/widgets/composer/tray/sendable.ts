import type { ComposerMedia } from './types.ts'

/** A text, or a ready attachment if no upload is under way. */
export const isSendable = (textLength: number, media: ComposerMedia | undefined): boolean =>
  textLength > 0 || (media?.sending === false && media.pending.some(({ status }) => status === 'ready'))
