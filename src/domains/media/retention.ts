/*
 * Decides how long sent media may be kept: which picks to offer, which one applies, and the words
 * for each. The list from `retentionPicks` is meant for `effectiveRetentionPick`, which keeps a
 * wish only while it is on offer.
 */
import { DEFAULT_MEDIA_RETENTION, type MediaRetentionPick } from '../../ground/prefs/index.ts'

interface RetentionOffer {
  tiers: boolean
  direct: boolean
  /** Something that is being sent can only go directly. */
  forcedDirect?: boolean
}

export function retentionPicks({ tiers, direct, forcedDirect }: RetentionOffer): MediaRetentionPick[] {
  // `forcedDirect` counts only where direct sending is possible; otherwise the tiers decide.
  if (direct && forcedDirect) return ['direct']
  if (!tiers) return []
  return direct ? ['30d', '1d', 'direct'] : ['30d', '1d']
}

/**
 * A wish for "1d" with just "direct" on offer gives "direct". Among several picks the default
 * steps in, and the result is undefined if that isn't offered or the list is empty.
 */
export function effectiveRetentionPick(wanted: MediaRetentionPick | undefined, picks: readonly MediaRetentionPick[]) {
  if (wanted && picks.includes(wanted)) return wanted
  return picks.length === 1 ? picks[0] : picks.find((pick) => pick === DEFAULT_MEDIA_RETENTION)
}

const RETENTION_COPY = {
  '30d': {
    short: '30 days',
    label: 'Kept 30 days',
    hint: 'Every device of everyone in the conversation can load it for 30 days, including a new phone.',
  },
  '1d': {
    short: '1 day',
    label: 'Kept 1 day',
    hint: 'Gone from the server after a day. Devices that loaded it keep their copy.',
  },
  direct: {
    short: 'Direct only',
    label: 'Direct only',
    hint: 'Never stored on the server: it goes straight from your device to theirs while both apps are open. If someone reports it, their copy is uploaded for the admin to see (files up to 32 MB).',
  },
} as const

export const retentionPickCopy = (pick: MediaRetentionPick) => RETENTION_COPY[pick]
