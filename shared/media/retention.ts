// How long the server keeps an attachment.

export const MEDIA_RETENTION_TIERS = ['30d', '1d'] as const
/** Never at the server: the item goes from device to device. */
export const MEDIA_DIRECT = 'direct'
export const RETENTION_PICKS = [...MEDIA_RETENTION_TIERS, MEDIA_DIRECT] as const

export type MediaRetentionPick = (typeof RETENTION_PICKS)[number]

export const knownMediaRetentionPick = (value: unknown): MediaRetentionPick | undefined =>
  RETENTION_PICKS.find((pick) => pick === value)

export const isDirectAttachment = ({ retention }: { retention?: string }): boolean => retention === MEDIA_DIRECT

/** Whether attachments are kept by retention tier in that conversation. */
export const mediaTierApplies = (ref: string, channelEpochs: boolean): boolean =>
  ref.startsWith('dm:') || ref.startsWith('group:') || (channelEpochs && ref.startsWith('chan:'))
