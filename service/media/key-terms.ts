// How the key of a new object must travel, and whether it did.
import type { EpochGrant, EpochSeal, KeyWrap, MediaDevice } from '../../shared/frames/index.ts'
import { MAX_FRAME_BYTES } from '../../shared/limits.ts'
import { MEDIA_WRAPS_MAX_PER_OBJECT } from '../../shared/media/wrap-formats.ts'
import type { Seat } from '../chat/kinds.ts'
import type { Context } from '../core/context.ts'
import { endUploads, isUploaded } from '../storage/addresses.ts'
import { updateRow } from '../store/table.ts'
import { devicesAt } from './access.ts'
import { epochId, epochs } from './epoch-records.ts'
import { grantEpoch } from './epochs.ts'
import { type Item, items, type KeyTerms, type ServerCopy } from './items.ts'
import { type DeviceKey, deviceWithKey, storeWraps } from './keyring.ts'

const WRAP_BYTES = 200 // in a frame, with its ids
const OTHER_BYTES = 64 * 2 ** 10 // the message itself
const WRAPS_PER_FRAME = Math.floor((MAX_FRAME_BYTES - OTHER_BYTES) / WRAP_BYTES)

export interface KeyOffer {
  terms: KeyTerms
  /** For the grant. */
  fields: { epoch?: EpochGrant; devices?: MediaDevice[] }
}

export interface ObjectKey {
  keyEnvelope?: string
  seal?: EpochSeal
  wraps?: KeyWrap[]
}

/** For how many devices one frame can carry the keys of so many objects. */
export const devicesPerFrame = (objects: number): number => Math.floor(WRAPS_PER_FRAME / objects)

/** `epochKeyId`: the uploader's device key, if it can use a channel's epoch. */
export function offerKeyTerms(ctx: Context, seat: Seat, epochKeyId: string | undefined, objects: number): KeyOffer {
  const isOthers = ({ userId }: DeviceKey) => Number(userId !== seat.userId)
  const ownFirst = devicesAt(ctx, seat).sort((a, b) => isOthers(a) - isOthers(b))
  const all = ownFirst.map(({ keyId, pub }) => ({ keyId, pub }))
  if (all.length === 0) return { terms: { form: 'plain' }, fields: {} }
  // Those that aren't listed ask for a wrap.
  if (seat.kind.name === 'channel' && epochKeyId && ctx.settings.features.mediaEpochs) {
    const epoch = grantEpoch(ctx, seat.threadKey, all, epochKeyId)
    const devices = epoch.devices.slice(0, devicesPerFrame(1))
    return { terms: { form: 'seal', epoch: epoch.epoch }, fields: { epoch: { ...epoch, devices } } }
  }
  const devices = all.slice(0, Math.min(MEDIA_WRAPS_MAX_PER_OBJECT, devicesPerFrame(objects)))
  return { terms: { form: 'wraps', keyIds: devices.map(({ keyId }) => keyId) }, fields: { devices } }
}

/** The object is uploaded, and its key comes in the granted form and in no other. */
export function meetsTerms(ctx: Context, item: Item, objectId: string, terms: KeyTerms, key: ObjectKey): boolean {
  const { keyEnvelope, seal, wraps = [] } = key
  const forms = [keyEnvelope && 'plain', seal && 'seal', wraps.length > 0 && 'wraps'].filter(Boolean)
  if (terms.form === 'none') return forms.length === 0
  if (forms.join() !== terms.form || !isUploaded(ctx, objectId)) return false
  if (terms.form === 'wraps') return wraps.every(({ keyId }) => terms.keyIds.includes(keyId))
  if (terms.form !== 'seal') return true
  return seal?.epoch === terms.epoch && epochs(ctx).get(epochId(item.threadKey, terms.epoch))?.kcv !== undefined
}

export function keepCopy(
  ctx: Context,
  mediaId: string,
  copy: ServerCopy,
  { keyEnvelope, seal, wraps = [] }: ObjectKey,
): void {
  endUploads(ctx, copy.objectId)
  storeWraps(
    ctx,
    copy.objectId,
    wraps.filter(({ keyId }) => deviceWithKey(ctx, keyId)),
  )
  updateRow(items(ctx), mediaId, {
    copy: { ...copy, keyEnvelope, seal: seal && { epoch: seal.epoch, seal: seal.seal } },
  })
}
