// A message may name only what was granted to its sender for that conversation, and each item once.
import type { AttachmentDescriptor, SendExtra } from '../../shared/frames/index.ts'
import { MAX_MEDIA_ATTACHMENTS_PER_MSG } from '../../shared/limits.ts'
import { videoLook, WAVEFORM_RE } from '../../shared/media/attachments.ts'
import { MEDIA_DIRECT } from '../../shared/media/retention.ts'
import type { Seat } from '../chat/kinds.ts'
import type { Message } from '../chat/messages.ts'
import type { Context } from '../core/context.ts'
import { updateRow } from '../store/table.ts'
import { offerDirect } from './direct.ts'
import { type Item, items, KEPT_MS } from './items.ts'
import { keepCopy, meetsTerms, type ObjectKey } from './key-terms.ts'

export type Attached = Pick<SendExtra, 'attachments' | 'mediaKeys' | 'mediaWraps' | 'mediaSeals'>

/**
 * What a claim must repeat exactly as it was granted. Other fields, such as the name, are taken
 * from the claim.
 */
const GRANTED_FIELDS = ['kind', 'mime', 'bytes', 'sha256'] as const

/**
 * Gathers the parts of one item's key from the lists of the send. The first envelope and the first
 * seal count, but every wrap is kept.
 */
function keyOf({ mediaKeys = [], mediaWraps = [], mediaSeals = [] }: Attached, mediaId: string): ObjectKey {
  const isMeant = (entry: { mediaId: string }) => entry.mediaId === mediaId
  const envelope = mediaKeys.find(isMeant)?.keyEnvelope
  return {
    keyEnvelope: typeof envelope === 'string' ? envelope : undefined,
    wraps: mediaWraps.filter(isMeant),
    seal: mediaSeals.find(isMeant),
  }
}

/** Of a Direct-only item the service keeps nothing that tells of its content. */
function storedForm(
  { mediaId, kind, mime, bytes, sha256, tier }: Item,
  claimed: AttachmentDescriptor,
): AttachmentDescriptor {
  // `blurhash` is split off so that the early return for a Direct-only item leaves it out, along
  // with the real name and the waveform.
  const { blurhash, ...look } = videoLook(claimed)
  const base = { mediaId, kind, mime, bytes, sha256, ...look, retention: tier === 'legacy' ? undefined : tier }
  if (tier === MEDIA_DIRECT) return { ...base, name: '' }
  const { name, waveform = '' } = claimed
  // A waveform that doesn't match the pattern is dropped without refusing the message.
  return { ...base, name, blurhash, waveform: WAVEFORM_RE.test(waveform) ? waveform : undefined }
}

function checked(ctx: Context, seat: Seat, sent: Attached, claimed: AttachmentDescriptor) {
  const item = items(ctx).get(claimed.mediaId)
  // `terms` exists only until a message claims the item, so an item can't be attached to a second
  // message. A grant to another sender or for another thread doesn't count either.
  if (!item?.terms || item.senderId !== seat.userId || item.threadKey !== seat.threadKey) return undefined
  const asGranted = GRANTED_FIELDS.every((field) => claimed[field] === item[field])
  return asGranted && meetsTerms(ctx, item, item.mediaId, item.terms, keyOf(sent, item.mediaId))
    ? storedForm(item, claimed)
    : undefined
}

/** The descriptors as they are stored; undefined unless all are sound. Changes nothing. */
export function attachmentsOf(ctx: Context, seat: Seat, sent: Attached): AttachmentDescriptor[] | undefined {
  const { attachments = [] } = sent
  if (attachments.length > MAX_MEDIA_ATTACHMENTS_PER_MSG) return undefined
  // Unsound claims vanish here, and the next line notices by counting distinct ids. Three claims
  // with one unsound leave two ids; three sound claims that name one item twice also leave two.
  // Neither equals three, so the whole send is refused.
  const sound = attachments.flatMap((claimed) => checked(ctx, seat, sent, claimed) ?? [])
  return new Set(sound.map(({ mediaId }) => mediaId)).size === attachments.length ? sound : undefined
}

/** Binds the items to the message that was just stored, and keeps their keys. */
export function claimAttachments(ctx: Context, seat: Seat, message: Message, sent: Attached): void {
  // Checks nothing itself: `attachmentsOf` must have accepted the same `sent` before the message
  // was stored.
  for (const { mediaId } of message.attachments ?? []) {
    // Has to precede `offerDirect`, which starts sessions only for items that `reach` finds, and
    // `reach` needs the `messageId`. Clearing `terms` uses up the grant.
    const item = updateRow(items(ctx), mediaId, { messageId: message.id, terms: undefined })
    if (item.tier === MEDIA_DIRECT) offerDirect(ctx, seat, item)
    else
      keepCopy(ctx, mediaId, { objectId: mediaId, until: ctx.clock.now() + KEPT_MS[item.tier] }, keyOf(sent, mediaId))
  }
}
