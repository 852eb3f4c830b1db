// A company in which "me" may do everything, for tests and pictures.
import { communityOf, memberOf } from '../../../shared/communities/test-records.ts'
import type { LeaveRequestRecord, ScheduleDeviation, ServerFrame } from '../../../shared/frames/index.ts'
import { ALL_PERMS } from '../../../shared/permissions.ts'
import { calendarDaysOf } from '../../../shared/time/calendar-days.ts'
import { blocks } from '../../../shared/time/test-blocks.ts'

/**
 * "me" is both the owner and a holder of all permissions. A test of a narrower role has to change
 * both.
 */
export const FIRM = communityOf('firm', {
  kind: 'company',
  ownerId: 'me',
  myPerms: { community: ALL_PERMS, channels: {} },
})

/**
 * "Me" has no department, unlike the three in Sales.
 */
export const STAFF = [
  memberOf('Me'),
  ...['Ann', 'Bob', 'Cid'].map((name) => memberOf(name, { position: { department: 'Sales' } })),
]

export const FIRM_FRAMES: ServerFrame[] = [
  { type: 'community-list', communities: [FIRM] },
  { type: 'community-roster', communityId: 'firm', members: STAFF },
]

/** Ann's pending request for whole days of eight hours. */
export function leaveOf(id: string, fields: Partial<LeaveRequestRecord> = {}): LeaveRequestRecord {
  // With no `toDay` the request is for one day, and with neither it is for 9 March.
  const { fromDay = '2026-03-09', toDay = fromDay } = fields
  const days = calendarDaysOf(fromDay, toDay).map((dayKey) => ({ dayKey, blocks: blocks('9-17'), minutes: 480 }))
  const asked = { userId: 'ann', requestedBy: 'ann', typeId: 'holiday', state: 'pending', createdAt: Date.now() }
  // `fields` comes last, so given `days` or `minutes` replace the computed ones. From 9 to 10
  // March gives two days and 960 minutes.
  return { id, ...asked, fromDay, toDay, days, minutes: days.length * 480, ...fields }
}

/**
 * With no deviations it still reports the range as read, which is what tests of range merging
 * need.
 */
export const annsDays = (fromDay: string, toDay: string, deviations: ScheduleDeviation[] = []) =>
  ({
    type: 'schedule-deviations',
    communityId: 'firm',
    userId: 'ann',
    fromDay,
    toDay,
    deviations,
    corrections: [],
  }) satisfies ServerFrame
