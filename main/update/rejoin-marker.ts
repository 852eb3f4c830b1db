// What a call needs to be joined again, kept across the restart for an update.
import { join } from 'node:path'
import type { UpdateRejoinMarker } from '../../bridge/records.ts'
import type { Clock } from '../../shared/clock.ts'
import { isRecord } from '../../shared/json.ts'
import { UPDATE_RECONNECT_HOLD_MS } from '../../shared/limits.ts'
import { cutText } from '../../shared/text.ts'
import { markerFile } from './marker-file.ts'

const REJOIN_MARKER = 'pending-rejoin.json'
const REJOIN_TTL_MS = UPDATE_RECONNECT_HOLD_MS + 2 * 60_000
const MAX_ROOM_ID_LEN = 256
const MAX_ID_LEN = 128

const clamp = (value: unknown, max = MAX_ID_LEN) => (typeof value === 'string' ? cutText(value, max) : '')

/** An id that was cut would name someone else, so the records around it are kept whole or not at all. */
const isId = (value: unknown, max = MAX_ID_LEN): value is string =>
  typeof value === 'string' && value !== '' && value.length <= max

const groupOf = ({ kind, groupId }: Record<string, unknown>) =>
  kind === 'group' && isId(groupId) ? ({ kind, groupId } as const) : undefined

function bindingOf(value: unknown): UpdateRejoinMarker['binding'] {
  if (!isRecord(value)) return undefined
  return value.kind === 'dm' && isId(value.withUserId) ? { kind: 'dm', withUserId: value.withUserId } : groupOf(value)
}

function chatOf(value: unknown): UpdateRejoinMarker['chat'] {
  if (!isRecord(value)) return undefined
  return value.kind === 'dm' && isId(value.userId) ? { kind: 'dm', userId: value.userId } : groupOf(value)
}

function callLogOf(value: unknown, now: number): UpdateRejoinMarker['callLog'] {
  if (!isRecord(value)) return undefined
  const { roomId, withUserId, direction, kind, connectedAt, group } = value
  const isWhole =
    isId(roomId, MAX_ROOM_ID_LEN) &&
    isId(withUserId) &&
    (direction === 'outgoing' || direction === 'incoming') &&
    (kind === 'voice' || kind === 'video') &&
    (connectedAt === null || (typeof connectedAt === 'number' && connectedAt > 0 && connectedAt <= now)) &&
    typeof group === 'boolean'
  return isWhole ? { roomId, withUserId, direction, kind, connectedAt, group } : undefined
}

function rejoinContext(marker: Record<string, unknown>, now: number) {
  const [binding, chat, callLog] = [bindingOf(marker.binding), chatOf(marker.chat), callLogOf(marker.callLog, now)]
  return { ...(binding && { binding }), ...(chat && { chat }), ...(callLog && { callLog }) }
}

/** Checks a marker, both when it comes from the page and when it is read from the file. */
function markerOf(value: unknown, now: number): UpdateRejoinMarker | null {
  if (!isRecord(value) || clamp(value.roomId) === '') return null
  const [communityId, channelId] = [clamp(value.communityId), clamp(value.channelId)]
  return {
    roomId: clamp(value.roomId, MAX_ROOM_ID_LEN),
    clientId: clamp(value.clientId),
    name: clamp(value.name),
    micOn: value.micOn !== false,
    camOn: Boolean(value.camOn),
    ...(communityId && channelId ? { communityId, channelId } : {}),
    ...rejoinContext(value, now),
  }
}

function storedRejoinMarker(value: unknown, now: number) {
  const marker = markerOf(value, now)
  if (!marker) return null
  const { roomId, clientId, name, micOn, camOn, ...context } = marker
  return { roomId, clientId, name, micOn, camOn, ts: now, ...context }
}

function readRejoinMarker(stored: Record<string, unknown>, now: number): UpdateRejoinMarker | null {
  const isFresh = typeof stored.ts === 'number' && now - stored.ts <= REJOIN_TTL_MS
  return isFresh ? markerOf(stored, now) : null
}

/** `userId` is whoever is signed in, or null for nobody: only the same one gets the call back. */
export function createRejoinStore(userDataDir: string, clock: Clock) {
  const file = markerFile(join(userDataDir, REJOIN_MARKER))
  return {
    store(value: unknown, userId: string | null): boolean {
      const stored = storedRejoinMarker(value, clock.now())
      return stored !== null && file.write({ ...stored, userId })
    },

    /** At most once, fresh or not. */
    take(userId: string | null): UpdateRejoinMarker | null {
      const stored = file.take()
      return stored?.userId === userId ? readRejoinMarker(stored, clock.now()) : null
    },
  }
}
