const PLAYBACK_RATES = [1, 1.5, 2] as const

export type PlaybackRate = (typeof PLAYBACK_RATES)[number]

export const knownPlaybackRate = (rate: number): PlaybackRate => PLAYBACK_RATES.find((known) => known === rate) ?? 1
export const nextPlaybackRate = (rate: PlaybackRate): PlaybackRate =>
  PLAYBACK_RATES[PLAYBACK_RATES.indexOf(rate) + 1] ?? 1
export const playbackRateLabel = (rate: number): string => `${rate}×`
