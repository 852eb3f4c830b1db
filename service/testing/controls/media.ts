import { buffer } from 'node:stream/consumers'
import { createDecryptor } from '../../../shared/media/chunks.ts'
import { TAG_BYTES } from '../../../shared/media/layout.ts'
import type { Context, Settings } from '../../core/context.ts'
import { evidence } from '../../media/evidence.ts'
import { dropCopy } from '../../media/items.ts'
import { downloadAddresses } from '../../storage/addresses.ts'
import { blobs } from '../../storage/blobs.ts'

const bytesOf = (ctx: Context, key: string) => buffer(blobs(ctx).read(key, 0, blobs(ctx).sizeOf(key) ?? 0))

export async function decryptObject(object: Uint8Array, transferId: string, keyEnvelope: string): Promise<Buffer> {
  const decryptor = createDecryptor({ transferId, keyEnvelope })
  const step = decryptor.chunkSize + TAG_BYTES
  const chunks: Uint8Array[] = []
  for (let at = 0; at < object.length; at += step) {
    chunks.push(await decryptor.decryptChunk(chunks.length, object.subarray(at, at + step), at + step >= object.length))
  }
  return Buffer.concat(chunks)
}

export const mediaControls = (ctx: Context) => ({
  /** The quota, the daily budget, and how long new download addresses work. */
  setStorageLimits(changes: Partial<Settings['storage']>) {
    ctx.settings.storage = { ...ctx.settings.storage, ...changes }
  },
  /** As if its retention had run out. */
  expireMedia: (mediaId: string) => dropCopy(ctx, mediaId),
  /** Every download address that was given so far answers 403. */
  expireAddresses: () => downloadAddresses(ctx).clear(),
  /** Everything in the storage, as it lies there. */
  storedObjects: () =>
    Promise.all(
      blobs(ctx)
        .keys()
        .map((key) => bytesOf(ctx, key)),
    ),
  /** What the reports have delivered, decrypted. */
  evidence: () =>
    Promise.all(
      [...evidence(ctx).values()].flatMap(({ kept, objectId }) =>
        kept ? bytesOf(ctx, objectId).then((object) => decryptObject(object, kept.aadId, kept.keyEnvelope)) : [],
      ),
    ),
})
