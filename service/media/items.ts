// An item is one attachment, from its grant until some time after its message has gone.
import { DAY_MS, HOUR_MS } from '../../shared/days.ts'
import type { AttachmentKind, EpochSeal } from '../../shared/frames/index.ts'
import type { MediaRetentionPick } from '../../shared/media/retention.ts'
import type { Context } from '../core/context.ts'
import { removeObject } from '../storage/addresses.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'
import { forgetSecret } from './keyring.ts'

type Tier = MediaRetentionPick | 'legacy'

/** In which form a grant wants the content key. */
export type KeyTerms = Frozen<
  { form: 'none' | 'plain' } | { form: 'wraps'; keyIds: string[] } | { form: 'seal'; epoch: number }
>

/** The encrypted object. With neither `keyEnvelope` nor `seal`, its key is wrapped for each device. */
export type ServerCopy = Frozen<{
  /** Its key in the storage, and the id to which its chunks are bound: the media id, or the id of a re-serve. */
  objectId: string
  until: number
  keyEnvelope?: string
  seal?: EpochSeal
  /** The login that served it again. */
  servedBy?: string
}>

export type Item = Frozen<{
  mediaId: string
  senderId: string
  senderSessionId: string
  threadKey: string
  /** As its sender names the conversation. */
  conversationRef: string
  kind: AttachmentKind
  mime: string
  bytes: number
  sha256: string
  tier: Tier
  createdAt: number
  /** Until then it can be uploaded. */
  grantedUntil?: number
  /** Until a message names it. */
  terms?: KeyTerms
  messageId?: string
  copy?: ServerCopy
  /** Its sender has removed the copy, so nobody serves it again. */
  withdrawn?: true
  deletedAt?: number
}>

export const KEPT_MS: Record<Tier, number> = { '30d': 30 * DAY_MS, '1d': DAY_MS, legacy: 72 * HOUR_MS, direct: 0 }
const UNNAMED_KEPT_MS = 25 * HOUR_MS // a queued send may come a day later
const DELETED_KEPT_MS = 30 * DAY_MS // as a row, so that a report can still ask for it

export const items = storedTable<Item>('media-items')
export const itemsOf = groupIndex(items, ({ senderId }) => senderId)
const byObject = groupIndex(items, ({ copy, mediaId }) => copy?.objectId ?? mediaId)

export const itemOfObject = (ctx: Context, objectId: string): Item | undefined => byObject(ctx, objectId)[0]

export const copyOf = (ctx: Context, { copy }: Item): ServerCopy | undefined =>
  copy && copy.until > ctx.clock.now() ? copy : undefined

/** What a device needs to find the item in its own store. */
export const factsOf = ({ mediaId, kind, mime, bytes, sha256, senderId }: Item) => ({
  mediaId,
  kind,
  mime,
  bytes,
  sha256,
  senderId,
})

export function dropCopy(ctx: Context, mediaId: string): void {
  const copy = items(ctx).get(mediaId)?.copy
  if (!copy) return
  updateRow(items(ctx), mediaId, { copy: undefined })
  forgetSecret(ctx, copy.objectId)
  removeObject(ctx, copy.objectId)
}

export function deleteItem(ctx: Context, mediaId: string): void {
  dropCopy(ctx, mediaId)
  updateRow(items(ctx), mediaId, { deletedAt: ctx.clock.now() })
}

export function sweepItems(ctx: Context): void {
  const now = ctx.clock.now()
  for (const { mediaId, messageId, createdAt, grantedUntil = createdAt, copy, deletedAt = now } of items(
    ctx,
  ).values()) {
    if (copy && copy.until <= now) dropCopy(ctx, mediaId)
    const isAbandoned = !messageId && now - grantedUntil > UNNAMED_KEPT_MS
    if (isAbandoned) removeObject(ctx, mediaId)
    if (isAbandoned || now - deletedAt > DELETED_KEPT_MS) items(ctx).delete(mediaId)
  }
}
