import { forgetAtSignOut } from '../../../ground/state/private-memory.ts'
import type { CreateMode, Fields, Opening } from './fields.ts'

/** New events that were begun, by community. Whoever leaves the calendar to look something up goes on with theirs. */
const unfinished = new Map<string, Fields>()

forgetAtSignOut(() => unfinished.clear())

export const keepUnfinished = (communityId: string, fields: Fields) => void unfinished.set(communityId, fields)

export const forgetUnfinished = (communityId: string) => void unfinished.delete(communityId)

/** A slot of the calendar that was pressed gives its own times. */
export function unfinishedEvent(communityId: string, mode: CreateMode, opened: Opening['fields']): Fields | undefined {
  const fields = unfinished.get(communityId)
  if (!fields || mode.startsAt === undefined) return fields
  const { start, end, firstDay, lastDay } = opened
  return { ...fields, start, end, firstDay, lastDay, timesAtUntick: undefined }
}
