import type { DayBlocks, LeaveRequestRecord } from '../../../shared/frames/index.ts'
import { rangeHolds } from '../../../shared/time/calendar-days.ts'
import { formatLeaveSpan } from '../../../shared/time/leave/pricing.ts'
import { parseRequestState, type RequestState } from '../../../shared/time/requests.ts'

interface OwnWork {
  mine?: readonly LeaveRequestRecord[]
  typeName(typeId: string): string
  holidayOf(day: string): string | null | undefined
  /** Empty on a day off; absent while the hours aren't known. */
  hours?: DayBlocks | null
}

const LEADS: Partial<Record<RequestState, string>> = { approved: 'On leave', pending: 'Time off asked for' }

/** What the panel says first about one of the person's own days. */
export function ownWorkFirstLines(day: string, { mine = [], typeName, holidayOf, hours }: OwnWork): string[] {
  const lines = mine.flatMap((request) => {
    const lead = LEADS[parseRequestState(request.state)]
    if (!lead || !rangeHolds(request, day)) return []
    return `${lead}: ${typeName(request.typeId)}${request.span ? ` · ${formatLeaveSpan(request.span)}` : ''}`
  })
  const holiday = holidayOf(day)
  if (holiday) lines.push(`Public holiday: ${holiday}`)
  return lines.length === 0 && hours?.length === 0 ? ['You don’t work this day.'] : lines
}
