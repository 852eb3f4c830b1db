import { DEFAULT_MEDIA_RETENTION, type MediaRetentionPick } from '../../ground/prefs/index.ts'

interface RetentionOffer {
  tiers: boolean
  direct: boolean
  /** Something that is being sent can only go directly. */
  forcedDirect?: boolean
}

export function retentionPicks({ tiers, direct, forcedDirect }: RetentionOffer): MediaRetentionPick[] {
  if (direct && forcedDirect) return ['direct']
  if (!tiers) return []
  return direct ? ['30d', '1d', 'direct'] : ['30d', '1d']
}

export function effectiveRetentionPick(wanted: MediaRetentionPick | undefined, picks: readonly MediaRetentionPick[]) {
  if (wanted && picks.includes(wanted)) return wanted
  return picks.length === 1 ? picks[0] : picks.find((pick) => pick === DEFAULT_MEDIA_RETENTION)
}
