// An item's address with its key, and the pages of a conversation's gallery.
import type { MediaUnavailableReason, ServerFrameOf } from '../../shared/frames/index.ts'
import { messagesOf } from '../chat/messages.ts'
import { id, optional, textUpTo, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { grantDownload } from '../storage/addresses.ts'
import { reach, seatByRef } from './access.ts'
import { epochId, epochs } from './epoch-records.ts'
import { copyOf, type Item, type ServerCopy } from './items.ts'
import { seekWrap } from './key-asks.ts'
import { deviceKeys, slotOf } from './keyring.ts'
import { hasRequested } from './requests.ts'

type KeyFields = Pick<ServerFrameOf<'media-url'>, 'keyEnvelope' | 'wrap' | 'epoch'>

const PAGE_SIZE = 50

/**
 * Tries the key forms in turn: an envelope stored with the copy, then a wrap made for this login's
 * device. A string result is a refusal reason, which `answerFetch` tells from key fields by
 * `typeof`.
 */
function keyFor(
  ctx: Context,
  caller: Caller,
  { threadKey: channelId }: Item,
  copy: ServerCopy,
): KeyFields | MediaUnavailableReason {
  const { objectId, keyEnvelope, seal } = copy
  if (keyEnvelope) return { keyEnvelope }
  const keyId = deviceKeys(ctx).get(caller.sessionId)?.keyId
  if (!keyId) return 'retry' // a new login is about to register its key
  // A sealed object has no wraps of its own. With channel `c1` and epoch 2 the wrap is looked up
  // under `c1:2`, so one wrap serves each object sealed in that epoch.
  const secretId = seal ? epochId(channelId, seal.epoch) : objectId
  const wrap = slotOf(ctx, secretId, keyId)?.wrap
  // This refusal also acts: `seekWrap` opens a slot for the device and asks connected holders to
  // fill it. `need-key` can still mean a long wait, since the holders may all be offline.
  if (!wrap) return seekWrap(ctx, secretId, keyId) ? 'need-key' : 'key-unavailable'
  const kcv = epochs(ctx).get(secretId)?.kcv
  return seal && kcv ? { epoch: { channelId, kcv, wrap, ...seal } } : { wrap }
}

function answerFetch(ctx: Context, caller: Caller, { mediaId }: { mediaId: string }) {
  const refuse = (reason: MediaUnavailableReason) => caller.send({ type: 'media-unavailable', mediaId, reason })
  const reached = reach(ctx, caller.userId, mediaId)
  if (typeof reached === 'string') return refuse(reached)
  if (reached.item.withdrawn) return refuse('deleted')
  const copy = copyOf(ctx, reached.item)
  if (!copy) return refuse(hasRequested(ctx, caller.userId, mediaId) ? 'requested' : 'expired')
  const key = keyFor(ctx, caller, reached.item, copy)
  if (typeof key === 'string') return refuse(key)
  // Set only when the copy is stored under another id than the media id, because the chunks are
  // bound to that other id.
  const servedAs = copy.objectId === mediaId ? undefined : copy.objectId
  caller.send({ type: 'media-url', mediaId, servedAs, ...grantDownload(ctx, copy.objectId), ...key })
}

/** Newest first. Someone without a seat gets an empty page. */
function sendHistory(
  ctx: Context,
  caller: Caller,
  { conversationRef, before }: { conversationRef: string; before?: number },
) {
  const seat = seatByRef(ctx, caller.userId, conversationRef)
  const older = (seat ? messagesOf(ctx, seat.threadKey) : []).flatMap(({ id, fromUserId, ts, attachments }) =>
    attachments && ts < (before ?? Infinity) ? { messageId: id, fromUserId, ts, attachments } : [],
  )
  // Takes the page from the end, so it relies on `messagesOf` listing oldest first. With 120 older
  // messages this gives the last 50 and `hasMore` is true; with exactly 50 it is false.
  const items = older.slice(-PAGE_SIZE).reverse()
  caller.send({ type: 'media-history', conversationRef, items, hasMore: older.length > PAGE_SIZE, before })
}

export const downloads: Domain = {
  frames: [
    on('media-fetch', { mediaId: id }, answerFetch),
    on('media-history-req', { conversationRef: textUpTo(256), before: optional(time) }, sendHistory),
  ],
}
