import type { OutboxEntry } from '../../shared/outbox.ts'
import { type ActionKind, fateOf } from '../ground/gateway/frame-fates.ts'

export interface DroppedActions extends Record<ActionKind, number> {
  /** The names of the settings, or of their parts, that weren't changed. */
  settings: readonly string[]
}

/** What the person did that will never reach the server. Lost reads and read marks aren't counted. */
export function countDroppedActions(entries: readonly OutboxEntry[]): DroppedActions {
  const counts = {
    messages: 0,
    edits: 0,
    deletions: 0,
    reports: 0,
    leaveRequests: 0,
    hoursRequests: 0,
    sickReports: 0,
    decisions: 0,
    others: 0,
  }
  for (const { msg, lost } of entries) {
    const { action } = fateOf(msg)
    if (action && !lost) counts[action] += 1
  }
  return { ...counts, settings: [...new Set(entries.flatMap(({ lost = [] }) => lost))] }
}
