import type { ConversationSummary } from '../../../shared/frames/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { read, readStored, SK } from '../../ground/prefs/index.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'

/** Times by conversation id. No id is in both. */
export interface RailState {
  /** The open conversations' last activity; 0 where none is known. */
  activity: ByKey<number>
  /** For the closed ones: activity up to this time doesn't open them again. */
  closedAt: ByKey<number>
}

export type ListedConversation = Pick<ConversationSummary, 'id' | 'lastActivityTs'>

const sanitize = read.mapOf(read.finite)

export function loadRail(): RailState {
  const stored = readStored(SK.openConversations, (value) => (isRecord(value) ? value : null))
  if (stored) return { activity: sanitize(stored.activity), closedAt: sanitize(stored.closedAt) }

  const earlierIds = readStored(SK.openConversationsLegacy, read.listOf(read.text))
  return { activity: Object.fromEntries(earlierIds.map((id) => [id, 0])), closedAt: {} }
}

const openAt = (rail: RailState, id: string, ts: number): RailState => ({
  activity: withKey(rail.activity, id, Math.max(ts, rail.activity[id] ?? 0)),
  closedAt: without(rail.closedAt, id),
})

/** A closed conversation keeps its last activity, so that its history, arriving after it is closed again, is no news. */
export const opened = (rail: RailState, id: string): RailState =>
  id in rail.activity && !(id in rail.closedAt) ? rail : openAt(rail, id, rail.closedAt[id] ?? 0)

export const bumped = (rail: RailState, id: string, ts: number): RailState =>
  ts > Math.max(rail.activity[id] ?? 0, rail.closedAt[id] ?? 0) ? openAt(rail, id, ts) : rail

export function closed(rail: RailState, id: string): RailState {
  const lastActivity = rail.activity[id]
  if (lastActivity === undefined) return rail
  // Not the time of day: with our clock ahead of the server's, new messages would leave the conversation closed.
  const threshold = Math.max(lastActivity, rail.closedAt[id] ?? 0)
  return { activity: without(rail.activity, id), closedAt: withKey(rail.closedAt, id, threshold) }
}

/**
 * The server decides which conversations are open. Only of those that are `untold` its list is outdated: newer activity
 * alone brings a closed one back.
 */
export function mergeServerRail(
  rail: RailState,
  listed: readonly ListedConversation[],
  untold: ReadonlySet<string>,
): RailState {
  const listedIds = new Set(listed.map(({ id }) => id))
  const unlisted = Object.keys(rail.activity).filter((id) => !listedIds.has(id) && !untold.has(id))
  const remaining = unlisted.reduce((state, id) => closed(state, id), rail)
  return listed.reduce(
    (state, { id, lastActivityTs }) =>
      untold.has(id) && id in rail.closedAt ? bumped(state, id, lastActivityTs) : openAt(state, id, lastActivityTs),
    remaining,
  )
}
