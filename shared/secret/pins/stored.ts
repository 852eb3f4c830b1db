// A stored pin that doesn't read back whole is red, never absent: else damage to the file would pass for a first contact.

import { isRecord, parseJson } from '../../json.ts'
import { isWhole } from '../bytes.ts'
import { SECRET_LINKS_MAX } from '../limits.ts'
import { isChainLink, type RosterPin } from './types.ts'

/**
 * Checks a stored pin field by field before the rest of the program may use it as a `RosterPin`.
 * `parseStoredPin` parses the text and tests it against the predicate tables, with a separate test
 * for `side`, whose links and hop depend on each other. A value that passes comes back as parsed,
 * with keys the tables don't name left in place. Anything else is replaced by a fresh pin at epoch
 * 0 with a `tampered` mark.
 */
type Check = (value: unknown) => boolean

const isText: Check = (value) => typeof value === 'string'
const isTexts: Check = (value) => Array.isArray(value) && value.every(isText)
const isTrue: Check = (value) => value === true
const isCount = (value: unknown): value is number => isWhole(value, 0, Number.MAX_SAFE_INTEGER)

/**
 * JSON has no undefined, so undefined here means that the key is absent. A stored null is present
 * and must pass the check, which `isText` refuses.
 */
function optional(check: Check): Check {
  return (value) => value === undefined || check(value)
}

const hasFields = (value: unknown, checks: Record<string, Check>): value is Record<string, unknown> =>
  isRecord(value) && Object.entries(checks).every(([name, check]) => check(value[name]))

const SIDE_FIELDS = {
  held: Array.isArray,
  dropped: isTexts,
  startHkPub: optional(isText),
  ended: optional(isTrue),
  restarted: optional(isTrue),
  needPrev: optional(isCount),
  passed: optional(isTexts),
  at: isCount,
  chain: optional(isRecord),
  prev: optional(isRecord),
}

function isSide(value: unknown): boolean {
  if (!hasFields(value, SIDE_FIELDS) || !Array.isArray(value.links)) return false
  const { links, hop } = value
  // With three links the hop may be 0, 1 or 2. With none the range is 0 to -1, so a side without
  // links is refused.
  return links.length <= SECRET_LINKS_MAX && links.every(isChainLink) && isWhole(hop, 0, links.length - 1)
}

const PIN_FIELDS: Record<string, Check> = {
  v: (value) => value === 1,
  aikPub: isText,
  rosterHash: isText,
  epoch: isCount,
  pinnedAt: isCount,
  devices: Array.isArray,
  removed: Array.isArray,
  heldAiks: Array.isArray,
  verified: (value) => typeof value === 'boolean',
  v2: optional((value) => hasFields(value, { since: isCount })),
  hkIds: optional(isTexts),
  hashes: optional(isRecord),
  heldRosters: optional(Array.isArray),
  side: optional(isSide),
}

/** The marks and the entries of the lists are taken as stored. */
const isPinOf = (value: unknown, userId: string): value is RosterPin =>
  hasFields(value, PIN_FIELDS) && value.userId === userId

/**
 * Epoch 0 lets `walk` step onto the first entry whatever its epoch.
 */
export const emptyPin = (userId: string, aikPub: string, now: number): RosterPin => ({
  v: 1,
  userId,
  aikPub,
  epoch: 0,
  rosterHash: '',
  devices: [],
  removed: [],
  heldAiks: [],
  verified: false,
  pinnedAt: now,
})

/** Never throws. */
export function parseStoredPin(raw: string, userId: string, now: number): RosterPin {
  const value = parseJson(raw)
  // A pin stored for another user fails like a broken one. The replacement takes its user id from
  // the caller and nothing from the stored text.
  return isPinOf(value, userId) ? value : { ...emptyPin(userId, '', now), tampered: { reason: 'unreadable', at: now } }
}
