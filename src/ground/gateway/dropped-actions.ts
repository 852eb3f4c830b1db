import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { DEDUPE_ON_FLUSH_TYPES, EPHEMERAL_TYPES } from './frame-fates.ts'

export interface DroppedActions {
  /** To a person, a group or a channel. */
  messages: number
  edits: number
  deletions: number
  reports: number
  leaveRequests: number
  hoursRequests: number
  /** Of being sick, or of being back. */
  sickReports: number
  decisions: number
  /** Reactions, pins, friend requests, blocks, profile changes … */
  others: number
}

/** Frames that the program sends by itself: the person isn't told of a lost read mark or call leave. */
const HOUSEKEEPING = /-(req|read)$|^(dm-call|group-call|voice)-leave$/

const KINDS: readonly [RegExp, keyof DroppedActions][] = [
  [/^(dm|group|channel)-send$/, 'messages'],
  [/^(dm|group|channel)-edit$/, 'edits'],
  [/-delete(-msg)?$|^media-remove-server-copy$/, 'deletions'],
  [/^report-/, 'reports'],
  [/^leave-request$/, 'leaveRequests'],
  [/^schedule-(change-request|deviation-set)$/, 'hoursRequests'],
  [/^sick-(report|recovered)$/, 'sickReports'],
  [/^(leave-request|schedule-change)-decide$/, 'decisions'],
]

function kindOf(type: ClientFrame['type']): keyof DroppedActions | null {
  const named = KINDS.find(([pattern]) => pattern.test(type))
  if (named) return named[1]
  return DEDUPE_ON_FLUSH_TYPES.has(type) || HOUSEKEEPING.test(type) ? null : 'others'
}

/** Whether a person did it, and it still counts when the server gets it later. */
export const isAction = (type: ClientFrame['type']): boolean => !EPHEMERAL_TYPES.has(type) && kindOf(type) !== null

/** What the person did that will never reach the server, by kind. */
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
  for (const { msg } of entries) {
    const kind = kindOf(msg.type)
    if (kind) counts[kind] += 1
  }
  return counts
}
