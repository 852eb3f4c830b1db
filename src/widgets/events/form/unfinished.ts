import { forgetAtSignOut } from '../../../ground/state/private-memory.ts'
import type { CreateMode, Fields } from './fields.ts'

/** New events that were begun, by community. Whoever leaves the calendar to look something up goes on with theirs. */
const unfinished = new Map<string, Fields>()

forgetAtSignOut(() => unfinished.clear())

export const keepUnfinished = (communityId: string, fields: Fields) => void unfinished.set(communityId, fields)

export const forgetUnfinished = (communityId: string) => void unfinished.delete(communityId)

/** A slot of the calendar that is pressed means another event. Times that have passed give way to the ones that are offered now. */
export function unfinishedEvent(communityId: string, mode: CreateMode, opened: Fields): Fields | undefined {
  const fields = mode.startsAt === undefined ? unfinished.get(communityId) : undefined
  const hasPassed = fields && (fields.allDay ? fields.firstDay < opened.firstDay : fields.start < opened.start)
  if (!hasPassed) return fields
  const { start, end, firstDay, lastDay } = opened
  return { ...fields, start, end, firstDay, lastDay, timesAtUntick: undefined }
}
