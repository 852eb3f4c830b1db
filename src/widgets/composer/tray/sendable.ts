import type { ComposerMedia } from './types.ts'

/** A text or a ready attachment, and no upload under way. */
export const isSendable = (textLength: number, media: ComposerMedia | undefined): boolean =>
  !media?.sending && (textLength > 0 || media?.pending.some(({ status }) => status === 'ready') === true)
