// The stored form of what is unsent. Nothing in it is trusted when it is read back.
import type { SealedFields } from '../../../../../shared/frames/secret.ts'
import { isRecord } from '../../../../../shared/json.ts'
import { MAX_LONG_TEXT_LEN } from '../../../../../shared/limits.ts'
import { SECRET_OUTBOX_MAX_CHARS } from '../../../../../shared/outbox.ts'
import { b64Bytes } from '../../../../../shared/secret/bytes.ts'
import { isSdIdShape, isSecretUserId } from '../../../../../shared/secret/ids.ts'
import * as limits from '../../../../../shared/secret/limits.ts'
import { isV2Header } from '../../../../../shared/secret/message/header-fields.ts'
import type { DeviceWrap, OwnedHkWrap } from '../../../../../shared/secret/message/types.ts'
import { extraOf, type SecretExtra, type SecretHeldEdit, type SecretPendingSend, type SendFrame } from '../state.ts'

const ENTRIES_MAX = 50
const ID_MAX = 64
const REASON_MAX = 200
/**
 * The URL-safe alphabet without padding; a plus sign, slash or equals sign fails.
 */
const B64 = /^[\w-]+$/
/**
 * The two header versions have their own size limits; readSealed picks the pair by the first bytes
 * of the header.
 */
const V1_MAX = { header: limits.SECRET_HEADER_B64_MAX, ct: limits.SECRET_CT_B64_MAX }
const V2_MAX = { header: limits.SECRET_HEADER_V2_B64_MAX, ct: limits.SECRET_CT_V2_B64_MAX }
/** One for each of the two accounts. */
const HK_WRAPS_MAX = 2

interface Unsent {
  entries: SecretPendingSend[]
  edits: SecretHeldEdit[]
}

export interface SecretSendQueue extends Unsent {
  v: 1
  userId: string
}

/**
 * Counts characters of the JSON text, escapes included, and not bytes: '語' counts as one.
 */
const charsOf = (value: unknown) => JSON.stringify(value).length

/** The main process deletes a queue that is too large. The newest frames go first; words go last, oldest first. */
function trimToCap(queue: SecretSendQueue): void {
  const { entries, edits } = queue
  // Above zero means too long. Each step below subtracts only the removed value, not its key or
  // comma, so the real text shrinks at least as much as is counted.
  let excess = charsOf(queue) - SECRET_OUTBOX_MAX_CHARS
  for (const entry of entries.toReversed()) {
    // Once the excess is used up, the older entries keep their frames and can go out as they are
    // after a restart.
    if (excess <= 0 || !entry.frame) continue
    excess -= charsOf(entry.frame)
    entry.frame = undefined
  }
  // An edit goes as a whole, because readEdit accepts none without its frame.
  while (excess > 0 && edits.length > 0) excess -= charsOf(edits.shift())
  while (excess > 0 && entries.length > 0) excess -= charsOf(entries.shift())
}

/** Null when there is nothing to keep. Forwarding choices are not kept. */
export function serializeSecretOutbox(
  userId: string,
  pending: readonly SecretPendingSend[],
  held: readonly SecretHeldEdit[] = [],
): SecretSendQueue | null {
  // Choices have no text and are filtered out first, so they don't use up any of the fifty places.
  const written = pending.filter(({ text }) => text !== '').slice(-ENTRIES_MAX)
  // The copies matter: trimToCap clears frames on them, and the live entries must not lose theirs.
  // isResealing is left out since no reseal outlives the process; stored, it would make Retry
  // return at once.
  const entries = written.map(({ sent, isResealing, ...entry }) => ({ ...entry, ...(sent && { sent }) }))
  const queue: SecretSendQueue = { v: 1, userId, entries, edits: held.slice(-ENTRIES_MAX) }
  trimToCap(queue)
  // Counted after trimming, which can remove everything.
  return queue.entries.length + queue.edits.length > 0 ? queue : null
}

/**
 * The empty string fails too, so a stored entry without words is not read back.
 */
const isStr = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= max

/**
 * With `min` equal to `max`, as for wraps and key ids, the length has to match exactly.
 */
const isB64 = (value: unknown, max: number, min = 1): value is string =>
  isStr(value, max) && value.length >= min && B64.test(value)

const isWrap = (value: unknown): value is string =>
  isB64(value, limits.SECRET_MSG_WRAP_B64_LEN, limits.SECRET_MSG_WRAP_B64_LEN)

const isKeyId = (value: unknown): value is string =>
  isB64(value, limits.SECRET_SDID_B64_LEN, limits.SECRET_SDID_B64_LEN)

type ReadRecord<Item> = (fields: Record<string, unknown>) => Item | null

const readWrap: ReadRecord<DeviceWrap> = ({ sdId, wrap }) => (isKeyId(sdId) && isWrap(wrap) ? { sdId, wrap } : null)

const readHkWrap: ReadRecord<OwnedHkWrap> = ({ userId, hkId, wrap }) =>
  isSecretUserId(userId) && isKeyId(hkId) && isWrap(wrap) ? { userId, hkId, wrap } : null

/**
 * An unsound item gives null or false, which becomes an empty list and so vanishes from the
 * result. Callers that can't accept a gap use wholeList.
 */
const soundOnes = <Item>(list: unknown[], read: ReadRecord<Item>): Item[] =>
  list.flatMap((value) => (isRecord(value) && read(value)) || [])

/** Null unless there are 1 to `max` items, all sound. */
function wholeList<Item>(list: unknown, max: number, read: ReadRecord<Item>): Item[] | null {
  if (!Array.isArray(list) || list.length === 0 || list.length > max) return null
  const items = soundOnes(list, read)
  // All or nothing: of two wraps with one too short, a single item is read, 1 is not 2, and the
  // whole list is refused.
  return items.length === list.length ? items : null
}

/** Only the shape: the header is judged before the frame goes. */
function readSealed({ header, ct, sig, ...lists }: Record<string, unknown>): SealedFields | null {
  // Four base64 characters make three bytes, enough to tell the version. A header that can't be
  // read this way gets the V1 limits and still has to pass the checks below.
  const firstBytes = typeof header === 'string' && b64Bytes(header.slice(0, 4), 3)
  const max = firstBytes && isV2Header(firstBytes) ? V2_MAX : V1_MAX
  const wraps = wholeList(lists.wraps, limits.SECRET_AUDIENCE_MAX, readWrap)
  // Undefined means that the frame has no history wraps, which is allowed. Null means that it has
  // a bad list, which refuses the frame.
  const hkWraps = lists.hkWraps === undefined ? undefined : wholeList(lists.hkWraps, HK_WRAPS_MAX, readHkWrap)
  if (!isB64(header, max.header) || !isB64(ct, max.ct) || !wraps || hkWraps === null) return null
  if (!isB64(sig, limits.SECRET_SIG_B64_LEN, limits.SECRET_SIG_B64_LEN)) return null
  return { header, ct, sig, wraps, ...(hkWraps && { hkWraps }) }
}

function readFrame(frame: unknown, toUserId: string, clientNonce: string): SendFrame | null {
  if (!isRecord(frame) || frame.type !== 'secret-dm-send') return null
  // The frame must name the same recipient and nonce as its entry; otherwise words shown in one
  // chat could go out to another.
  const sealed = frame.toUserId === toUserId && frame.clientNonce === clientNonce && readSealed(frame)
  // Built anew from the checked fields, so anything else in the stored frame stays behind.
  return sealed ? { type: 'secret-dm-send', toUserId, clientNonce, ...sealed } : null
}

function readExtra(extra: unknown): SecretExtra | undefined {
  if (!isRecord(extra)) return undefined
  // Without a replyTo record both fields are undefined and fail the check below. A bad reply costs
  // the reply only, not the forwarded name or the words.
  const { fromUserId, uuid } = isRecord(extra.replyTo) ? extra.replyTo : {}
  return extraOf({
    replyTo: isSecretUserId(fromUserId) && isSdIdShape(uuid) ? { fromUserId, uuid } : undefined,
    forwardedFrom: isStr(extra.forwardedFrom, limits.SECRET_FORWARD_NAME_MAX) ? extra.forwardedFrom : undefined,
  })
}

/** Words without a sound frame come back as failed, to be sealed again. */
const readEntry: ReadRecord<SecretPendingSend> = ({ clientNonce, peerId, text, at, state, reason, ...stored }) => {
  if (!isStr(clientNonce, ID_MAX) || !isStr(peerId, ID_MAX) || !isStr(text, MAX_LONG_TEXT_LEN)) return null
  // JSON can still yield Infinity, from a number such as 1e999. The time has to be finite, as the
  // search for a stored message calculates with it.
  if (typeof at !== 'number' || !Number.isFinite(at)) return null
  if (state !== 'waiting' && state !== 'sending' && state !== 'failed') return null
  // Anything but a stored true counts as no.
  const allowsOut = stored.allowsOut === true
  const words = { clientNonce, peerId, text, at, allowsOut, extra: readExtra(stored.extra), sent: stored.sent === true }
  const frame = readFrame(stored.frame, peerId, clientNonce)
  // This reason makes Retry seal the words anew instead of looking for a frame to repeat. `sent`
  // is kept, so the server is asked first whether it has the message.
  if (!frame) return { ...words, state: 'failed', reason: 'secret-stale' }
  // A send that was under way lost its connection with the restart, so 'sending' comes back as
  // 'waiting'.
  if (state !== 'failed') return { ...words, frame, state: 'waiting' }
  return { ...words, frame, state, reason: isStr(reason, REASON_MAX) ? reason : undefined }
}

/**
 * Unlike a message, an edit without a sound frame is dropped together with its words: the id of
 * the message it changes is stored in the frame alone.
 */
const readEdit: ReadRecord<SecretHeldEdit> = ({ peerId, text, extra, allowsOut, frame }) => {
  if (!isStr(peerId, ID_MAX) || !isStr(text, MAX_LONG_TEXT_LEN) || !isRecord(frame)) return null
  const { type, messageId } = frame
  const sealed = readSealed(frame)
  if (type !== 'secret-dm-edit' || !isStr(messageId, ID_MAX) || !sealed) return null
  const said = { peerId, text, extra: readExtra(extra), allowsOut: allowsOut === true }
  return { ...said, frame: { type, messageId, ...sealed } }
}

/**
 * Cut before reading, so unsound items among the last fifty take up places and no older ones move
 * in.
 */
const newest = (list: unknown): unknown[] => (Array.isArray(list) ? list.slice(-ENTRIES_MAX) : [])

/** Never throws: a foreign, old or malformed queue is empty. */
export function parseSecretOutbox(stored: unknown, userId: string): Unsent {
  if (!isRecord(stored) || stored.v !== 1 || stored.userId !== userId) return { entries: [], edits: [] }
  // Entries are found by their nonce, so it has to be unique. The first of several wins: n1, n2,
  // n1 comes back as n1, n2.
  const entries = soundOnes(newest(stored.entries), readEntry).filter(
    (entry, index, all) => all.findIndex(({ clientNonce }) => clientNonce === entry.clientNonce) === index,
  )
  return { entries, edits: soundOnes(newest(stored.edits), readEdit) }
}
