import type { ComposerMedia } from './types.ts'

/** A text, or a ready attachment if no upload is under way. */
export const isSendable = (textLength: number, media: ComposerMedia | undefined): boolean =>
  textLength > 0 || (media?.sending === false && media.pending.some(({ status }) => status === 'ready'))

export const isPreparing = (media: ComposerMedia | undefined): boolean =>
  media?.pending.some(({ status }) => status === 'preparing') === true
