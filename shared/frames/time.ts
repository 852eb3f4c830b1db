// Company time: the notice that all its subjects share, and their frames together.
import { amount, type FramesOf, type FrameTable, id, oneOf, optional, recordOf, text } from './readers.ts'
import { HOLIDAY_FRAMES, type HolidayClientFrame } from './time-holidays.ts'
import { LEAVE_FRAMES, type LeaveClientFrame } from './time-leave.ts'
import { WORK_PLACE_FRAMES, type WorkPlaceClientFrame } from './time-places.ts'
import { calendarDay } from './time-readers.ts'
import { SCHEDULE_FRAMES, type ScheduleClientFrame } from './time-schedules.ts'
import { SICK_FRAMES, type SickClientFrame } from './time-sick.ts'

export type * from './time-balances.ts'
export type * from './time-holidays.ts'
export type * from './time-leave.ts'
export type * from './time-places.ts'
export type * from './time-readers.ts'
export type * from './time-schedules.ts'
export type * from './time-sick.ts'

export interface TimeNoticeItem {
  /** "leave"; anything else reads as a change of hours. */
  kind?: string
  id: string
  /** Whom it concerns. */
  userId?: string
  fromDay?: string
  toDay?: string
}

/** Something happened to a leave, sick or schedule request that concerns the person. */
export interface TimeNotice {
  kind: 'request' | 'escalated' | 'nudge' | 'step' | 'absence' | 'cancelled' | 'decided' | 'expiry'
  communityId: string
  item: TimeNoticeItem
  /** Of a "nudge": how long the request has waited. */
  ageDays?: number
  /** Of "decided": "approved" or "reversed"; anything else reads as declined. */
  outcome?: string
  /** Of an "expiry": the carried minutes that are due to expire. */
  minutes?: number
  byUserId?: string
}

export interface TimeNoticeNames {
  subjectName?: string
  byName?: string
}

export type TimeClientFrame =
  LeaveClientFrame | SickClientFrame | WorkPlaceClientFrame | ScheduleClientFrame | HolidayClientFrame

export const TIME_FRAMES = {
  ...LEAVE_FRAMES,
  ...SICK_FRAMES,
  ...WORK_PLACE_FRAMES,
  ...SCHEDULE_FRAMES,
  ...HOLIDAY_FRAMES,
  'time-notice': {
    kind: oneOf('request', 'escalated', 'nudge', 'step', 'absence', 'cancelled', 'decided', 'expiry'),
    communityId: id,
    item: recordOf<TimeNoticeItem>({
      kind: optional(text),
      id: text,
      userId: optional(id),
      fromDay: optional(calendarDay),
      toDay: optional(calendarDay),
    }),
    ageDays: optional(amount),
    outcome: optional(text),
    minutes: optional(amount),
    byUserId: optional(id),
  },
} satisfies FrameTable

export type TimeServerFrame = FramesOf<typeof TIME_FRAMES>
