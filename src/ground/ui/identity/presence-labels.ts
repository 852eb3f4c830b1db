import { relativeSince } from '../../../../shared/days.ts'
import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { presenceLabel } from './PresenceDot.tsx'

/** Lists put the lower rank first. */
const RANK = { online: 0, away: 1, busy: 2, offline: 3 } as const satisfies Record<PresenceStatus, number>

export const presenceRank = (status: PresenceStatus): number => RANK[status]

export const isPresent = (status: PresenceStatus): boolean => status !== 'offline'

const lastSeenLabel = (lastSeen: number, now?: number): string => relativeSince('Last seen', lastSeen, now)

/** The line under someone's name. */
export const presenceSubLabel = (status: PresenceStatus, lastSeen?: number, mobile?: boolean, now?: number): string =>
  status === 'offline' && lastSeen ? lastSeenLabel(lastSeen, now) : presenceLabel(status, mobile)
