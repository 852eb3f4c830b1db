// Serving one picture again: this device's copy goes up under a fresh key that is bound to the grant's reserve id.
import type { MediaOrigin } from '../../../../bridge/records.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { ClientFrameOf, ServerFrameOf, WantedItem } from '../../../../shared/frames/index.ts'
import { isPlausibleMediaSize, PREPARABLE_MIMES } from '../../../../shared/media/attachments.ts'
import { reserveDoneFrame } from '../../../../shared/media/send-keys.ts'
import { MEDIA_ID_RE, mediaOriginFor, SHA256_HEX_RE } from '../../../../shared/media/store-names.ts'
import type { MediaKeys } from '../keys/media-keys.ts'
import type { MediaLink } from '../sync/link.ts'

export type ReserveGrant = ServerFrameOf<'media-reserve-grant'>
export type ReserveDone = ClientFrameOf<'media-reserve-done'>
export type HeldCopy = WantedItem & { origin: MediaOrigin }
export type PutTarget = Pick<ReserveGrant, 'url' | 'headers'>

/** Only a copy of exactly the wanted size and hash counts. A failure means "not now". */
export interface MediaHolderHost {
  has(copy: HeldCopy): Promise<boolean>
  /** Null: there is no such copy. */
  encryptAndPut(copy: HeldCopy, grant: ReserveGrant): Promise<{ keyEnvelope: string } | null | 'defer'>
}

export interface HolderDeps extends MediaLink {
  host(): MediaHolderHost | undefined
  /**
   * The holder uses no more of the keys than these three.
   */
  keys: Pick<MediaKeys, 'canHold' | 'watchConnection' | 'prepareChannelEpoch'>
}

/**
 * The item comes from a frame, so its id and hash must have the expected form before they reach
 * the host. An id such as "../x" fails here.
 */
const wantedItemServable = ({ mediaId, mime, bytes, sha256 }: WantedItem) =>
  MEDIA_ID_RE.test(mediaId) &&
  PREPARABLE_MIMES.includes(mime) &&
  isPlausibleMediaSize(bytes) &&
  SHA256_HEX_RE.test(sha256)

const copyOf = (item: WantedItem, { selfId }: HolderDeps) => ({
  ...item,
  origin: mediaOriginFor(item.senderId, selfId()),
})

/**
 * Turns a rejection into "defer" for both the look-up and the upload, so neither is mistaken for a
 * missing copy.
 */
function deferred(error: unknown) {
  console.warn('[media] stored copy unreadable:', errorText(error))
  return 'defer' as const
}

export const mayServe = (deps: HolderDeps, item: WantedItem): boolean =>
  deps.host() !== undefined && deps.keys.canHold() && wantedItemServable(item)

/**
 * Without a host the optional chain skips the call and the answer is false; "defer" passes through
 * unchanged.
 */
export const lookUp = async (deps: HolderDeps, item: WantedItem): Promise<boolean | 'defer'> =>
  (await deps.host()?.has(copyOf(item, deps)).catch(deferred)) ?? false

/**
 * "no" is final and is told to the server, whereas "defer" leaves the caller free to try again.
 */
export async function serve(
  deps: HolderDeps,
  item: WantedItem,
  grant: ReserveGrant,
  isStale: () => boolean,
): Promise<ReserveDone | 'no' | 'defer'> {
  const host = deps.host()
  // A grant that names neither an epoch nor a device has nobody who could receive the key, so
  // nothing is uploaded.
  if (!host || !(grant.epoch || grant.devices?.length)) return 'no'
  const epochKey = grant.epoch ? await deps.keys.prepareChannelEpoch(grant.epoch) : null
  // Preparing the epoch takes time, so the hold is checked again before the upload starts. A
  // missing epoch key may still turn up, hence "defer".
  if (isStale() || (grant.epoch && !epochKey)) return 'defer'
  const put = await host.encryptAndPut(copyOf(item, deps), grant).catch(deferred)
  if (put === 'defer') return put
  // "no" covers both a copy that the host doesn't have and a frame that couldn't be made for this
  // grant.
  return (put && (await reserveDoneFrame(grant, put.keyEnvelope, epochKey))) ?? 'no'
}
