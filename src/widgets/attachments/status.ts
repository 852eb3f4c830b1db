import { FILE_CARD_COPY, type FileCardState } from '../../domains/media/index.ts'

export const COULD_NOT_PLAY = "Couldn't play"

/** The item won't come any more. */
export const isDead = (shown: FileCardState) => shown === 'expired' || shown === 'deleted' || shown === 'not-allowed'

/** The words of a state that no press can change. */
export const blockedStatus = (shown: FileCardState): string | undefined =>
  isDead(shown) || shown === 'waiting-key' || shown === 'key-unavailable' ? FILE_CARD_COPY[shown].status : undefined

export const statusWithProgress = (shown: FileCardState, pct: number): string =>
  shown === 'downloading' ? `${FILE_CARD_COPY.downloading.status} ${pct}%` : FILE_CARD_COPY[shown].status

/** Without the percentage, which would be read out at every step. */
export const spokenStatus = (shown: FileCardState, status: string | undefined) =>
  shown === 'downloading' ? FILE_CARD_COPY.downloading.status : status
