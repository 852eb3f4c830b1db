// Sick reports. No frame holds a reason, and only the person and those who handle leave are sent any of these.
import { amount, type FrameTable, flag, id, oneOf, optional, orElse, recordOf, uniqueListOf } from './readers.ts'
import { calendarDay, type InCompany, leaveYear } from './time-readers.ts'

/** A follow-up that is due some weeks into a sickness. */
export interface SickStep {
  week: number
  dueDay: string
  done: boolean
}

export interface SickReportRecord {
  id: string
  userId: string
  fromDay: string
  expectedBackDay?: string
  /** The first day back. Absent while the report is open. */
  recoveredDay?: string
  reportedBy: string
  ackedBy?: string
  steps?: readonly SickStep[]
  /** The working time that it counted. Only in a member's history. */
  minutes?: number
}

const sickStep = recordOf<SickStep>({ week: amount, dueDay: calendarDay, done: orElse(flag, false) })

const sickReport = recordOf<SickReportRecord>({
  id,
  userId: id,
  fromDay: calendarDay,
  expectedBackDay: optional(calendarDay),
  recoveredDay: optional(calendarDay),
  reportedBy: orElse(id, ''),
  ackedBy: optional(id),
  steps: optional(uniqueListOf(sickStep, 'week')),
  minutes: optional(amount),
})

/** A member's sickness in one leave year. */
export interface SickBalance {
  usedMinutes: number
  allowanceMinutes: number | null
  allowanceFrom: 'member' | 'default'
}

export const sickBalance = recordOf<SickBalance>({
  usedMinutes: amount,
  allowanceMinutes: orElse(amount, null),
  allowanceFrom: orElse(oneOf('member'), 'default'),
})

export interface SickAllowanceDefault {
  minutes: number | null
  /** The leave year for which the figure was set. Later years without one of their own keep it. */
  fromYear?: string
}

export const sickAllowanceDefault = recordOf<SickAllowanceDefault>({
  minutes: orElse(amount, null),
  fromYear: optional(leaveYear),
})

export type SickScope = 'mine' | 'open'

export type SickClientFrame = InCompany<
  | { type: 'sick-reports-req'; scope: SickScope }
  | { type: 'sick-member-reports-req'; userId: string }
  /** With `userId` on a member's behalf. */
  | { type: 'sick-report'; fromDay: string; expectedBackDay?: string; userId?: string }
  /** Being back on the first sick day withdraws the report. */
  | { type: 'sick-recovered'; reportId: string; recoveredDay: string }
  | { type: 'sick-ack'; reportId: string }
  | { type: 'sick-step-set'; reportId: string; week: number; done: boolean }
  /** Null returns the member to the company's default. */
  | { type: 'sick-allowance-set'; userId: string; leaveYear: string; minutes: number | null }
  /** Null removes this year's own figure. */
  | { type: 'sick-allowance-default-set'; leaveYear: string; minutes: number | null }
  | { type: 'sick-retention-set'; years: number }
>

export const SICK_FRAMES = {
  'sick-reports': { communityId: id, scope: orElse(oneOf('open'), 'mine'), reports: uniqueListOf(sickReport, 'id') },
  'sick-member-reports': { communityId: id, userId: id, reports: uniqueListOf(sickReport, 'id') },
} satisfies FrameTable
