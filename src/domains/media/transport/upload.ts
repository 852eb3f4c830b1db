// Turns the items of one message into its descriptors and keys. A failure leaves nothing on this device.
import { errorText } from '../../../../shared/errors.ts'
import type { AttachmentDescriptor, UploadGrant } from '../../../../shared/frames/index.ts'
import { MEDIA_DIRECT, type MediaRetentionPick } from '../../../../shared/media/retention.ts'
import type { KeyedMedia } from '../../../../shared/media/sealing.ts'
import { type KeyGrant, sendKeysFor } from '../../../../shared/media/send-keys.ts'
import { FILE_STORE_EXT } from '../../../../shared/media/store-names.ts'
import { exactBytes } from '../../../../shared/media/web-crypto.ts'
import { isPreparedFile, type PreparedItem, type UploadResult, type UploadWatch } from '../prepared.ts'
import { throwIfAborted, unlessAborted } from './abort.ts'
import { descriptorOf, directDescriptor, requestItemOf, sizeOf } from './descriptors.ts'
import { forgetDirectNames, rememberDirectName } from './direct-names.ts'
import { copyFileToStore, encryptAndPutBytes, encryptFileAndPut } from './encrypted-upload.ts'
import type { MediaFace } from './ports.ts'
import { whileUploading } from './running-uploads.ts'
import { discardOwnCopies, type MediaStore } from './store.ts'

interface Send extends UploadWatch {
  media: Pick<MediaFace, 'requestUpload' | 'prepareChannelEpoch'>
  store: MediaStore
}

/** One item with its grant. `onProgress` takes the item's own fraction. */
type Step = UploadGrant & UploadWatch & { item: PreparedItem; store: MediaStore }

/**
 * Being a generator, it does nothing until the consumer asks for a step, and the code after
 * `yield` runs once the consumer is done with that item. Progress is weighted by size: with items
 * of 300 and 100 bytes, half of the second reports (300 + 50) / 400 = 0.875.
 */
function* stepsOf({ store, signal, onProgress }: Send, items: readonly PreparedItem[], grants: readonly UploadGrant[]) {
  // At least 1, so that a message of empty items doesn't divide by zero.
  const total = Math.max(
    1,
    items.reduce((sum, item) => sum + sizeOf(item), 0),
  )
  let done = 0
  for (const [at, item] of items.entries()) {
    const grant = grants[at]
    if (!grant) throw new Error('an item has no grant')
    throwIfAborted(signal)
    const before = done
    const report = (fraction: number) => onProgress?.((before + sizeOf(item) * fraction) / total)
    yield { ...grant, item, store, signal, onProgress: report } satisfies Step
    // Not reached when the consumer throws, because its loop then closes the generator at the
    // `yield`.
    report(1)
    done += sizeOf(item)
  }
}

const storeExtOf = (item: PreparedItem) => (isPreparedFile(item) ? FILE_STORE_EXT : item.ext)

function keepItem({ item, ...step }: Step): Promise<void> {
  if (isPreparedFile(item)) return copyFileToStore({ ...step, source: item.source, sha256: item.sha256 })
  return step.store.write(step.mediaId, storeExtOf(item), exactBytes(item.bytes), 'own')
}

/** Returns the item's key. */
async function uploadItem({ item, ...step }: Step): Promise<string> {
  if (isPreparedFile(item)) {
    return (await encryptFileAndPut({ ...step, source: item.source, sha256: item.sha256 })).keyEnvelope
  }
  const { keyEnvelope } = await encryptAndPutBytes(step.mediaId, item.bytes, step.url, step.headers, step.signal)
  // The local copy is written after the upload has succeeded, so a failed upload writes none here.
  await keepItem({ item, ...step })
  return keyEnvelope
}

/**
 * Sends nothing itself: the items are only stored, described and named on this device, and the
 * result has no keys.
 */
async function keepForDirect({ store }: Send, steps: Iterable<Step>): Promise<UploadResult> {
  const attachments: AttachmentDescriptor[] = []
  try {
    for (const step of steps) {
      await keepItem(step)
      // Pushed after the copy is complete, since the `catch` below takes from this list what to
      // discard and which names to forget.
      attachments.push(directDescriptor(step.mediaId, step.item))
      rememberDirectName(step.mediaId, step.item.name)
    }
    return { ok: true, media: { attachments, keys: {} }, tier: MEDIA_DIRECT }
  } catch (error) {
    console.warn('[media] direct send failed:', errorText(error))
    await discardOwnCopies(store, attachments)
    forgetDirectNames(attachments.map(({ mediaId }) => mediaId))
    return { ok: false }
  }
}

async function uploadToServer(
  { media, store, signal }: Send,
  steps: Iterable<Step>,
  grant: KeyGrant,
): Promise<UploadResult> {
  // Any failure here, an abort included, becomes null and is answered below before the first step
  // is taken, so no item has been uploaded yet.
  const epochKey = grant.epoch
    ? await unlessAborted(media.prepareChannelEpoch(grant.epoch), signal).catch(() => null)
    : null
  if (grant.epoch && !epochKey) return { ok: false, refusal: { reason: 'channel-key' } }

  const attachments: AttachmentDescriptor[] = []
  const keyed: KeyedMedia[] = []
  try {
    // Pulling the steps one by one makes the uploads run in sequence, each after an abort check in
    // `stepsOf`.
    for (const step of steps) {
      keyed.push({ mediaId: step.mediaId, keyEnvelope: await uploadItem(step) })
      attachments.push(descriptorOf(step.mediaId, step.item))
    }
    const keys = await sendKeysFor(grant, keyed, epochKey)
    // Thrown rather than returned, so that the copies stored by now are discarded in the `catch`.
    if (!keys) throw new Error('the keys could not be sealed')
    return { ok: true, media: { attachments, keys }, tier: grant.tier }
  } catch (error) {
    console.warn('[media] upload failed:', errorText(error))
    await discardOwnCopies(store, attachments)
    return { ok: false }
  }
}

export async function uploadPrepared(
  send: Send,
  ref: string,
  items: readonly PreparedItem[],
  retention?: MediaRetentionPick,
): Promise<UploadResult> {
  const grant = await unlessAborted(send.media.requestUpload(ref, items.map(requestItemOf), retention), send.signal)
  if (!grant.ok) {
    console.warn('[media] no upload grant:', grant.refusal?.reason ?? grant.reason)
    return grant.refusal ? { ok: false, refusal: grant.refusal } : { ok: false }
  }
  const direct = retention === MEDIA_DIRECT
  // Grants are matched to items by position, so the counts must agree. The tier must agree in both
  // directions: a direct request may not end in an upload, nor an ordinary one in a direct send.
  if (grant.grants.length !== items.length || direct !== (grant.tier === MEDIA_DIRECT)) {
    console.warn('[media] the upload grant does not match its request')
    return { ok: false }
  }
  // Nothing runs yet, and the steps can be gone through once.
  const steps = stepsOf(send, items, grant.grants)
  if (direct) return keepForDirect(send, steps)
  // The copies are listed before the first one is written. The lengths were compared above, so the
  // empty fallback just satisfies the type.
  const copies = items.map((item, at) => ({ mediaId: grant.grants[at]?.mediaId ?? '', ext: storeExtOf(item) }))
  return whileUploading(copies, () => uploadToServer(send, steps, grant))
}
