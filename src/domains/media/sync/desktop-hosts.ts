// The media slice's hosts over the bridge. A page without the bridge has none.

import type { Bridge } from '../../../../bridge/api.ts'
import type { Bytes } from '../../../../bridge/records.ts'
import { b64UrlToBytes } from '../../../../shared/base64url.ts'
import { type Clock, pause, systemClock } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import { extForMime, storeExtFor } from '../../../../shared/media/store-names.ts'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import type { ReportEvidenceHost } from '../evidence/steps.ts'
import type { DeviceKeyHost } from '../keys/device-key.ts'
import type { HeldCopy, MediaHolderHost, PutTarget } from '../reserve/serve.ts'
import { forgetDirectNames } from '../transport/direct-names.ts'
import { asBytes, type MediaStore } from '../transport/store.ts'
import { voicePlayer } from '../voice/page-player.ts'
import type { MediaHosts } from './media-sync.ts'
import type { UnsentMedia } from './unsent.ts'

/**
 * The waits before the second and third attempts; the first starts at once.
 */
const PUT_RETRY_DELAYS_MS = [1000, 3000]

const desktopDeviceKeyHost = (keys: Bridge['deviceKey']): DeviceKeyHost => ({
  ensure: keys.publicKey,
  unwrap: keys.unwrap,
  rewrap: keys.rewrap,
  // The bridge hands the key over as base64url text, while the slice works with bytes. Null stays
  // null.
  async unwrapEpoch(...wrapped) {
    const cmk = await keys.unwrapEpoch(...wrapped)
    return cmk ? b64UrlToBytes(cmk) : null
  },
})

async function verified(copy: Bytes | null | undefined, item: { bytes: number; sha256: string }) {
  // A missing copy has no length, so it fails the comparison and gives null. The length is
  // compared first, which saves hashing a copy of the wrong size.
  const bytes = copy && asBytes(copy)
  return bytes?.length === item.bytes && (await sha256Hex(bytes)) === item.sha256 ? bytes : null
}

/** Returns the key of the attempt that succeeded; each has a fresh one. */
async function putWithRetries(clock: Clock, complaint: string, transferId: string, bytes: Uint8Array, to: PutTarget) {
  for (const delayMs of [0, ...PUT_RETRY_DELAYS_MS]) {
    if (delayMs > 0) await pause(clock, delayMs)
    try {
      // Loaded on first use and inside the `try`, so a module that fails to load costs one
      // attempt, like a failed upload.
      const { encryptAndPutBytes } = await import('../transport/encrypted-upload.ts')
      return (await encryptAndPutBytes(transferId, bytes, to.url, to.headers)).keyEnvelope
    } catch (error) {
      console.warn(complaint, errorText(error))
    }
  }
  return null
}

/** A store that fails hasn't said that the copy is missing: the holder reads a failure as "later". */
export function desktopMediaHolder(store: MediaStore, clock: Clock = systemClock): MediaHolderHost {
  // A rejected read isn't caught here, as `lookUp` and `serve` turn it into "defer".
  const readVerified = async (copy: HeldCopy) =>
    verified((await store.read(copy.mediaId, extForMime(copy.mime), copy.origin))?.bytes, copy)
  return {
    has: async (copy) => (await readVerified(copy)) !== null,
    async encryptAndPut(copy, grant) {
      // Read and checked again, since the copy may have changed or gone since `has` said yes.
      const bytes = await readVerified(copy)
      if (!bytes) return null
      const complaint = `[media] re-serve upload failed for ${copy.mediaId}`
      const keyEnvelope = await putWithRetries(clock, complaint, grant.reserveId, bytes, grant)
      // The copy is there and only the upload failed, so the holder may try later. The null above
      // means no copy and becomes a final "no".
      return keyEnvelope ? { keyEnvelope } : 'defer'
    },
  }
}

export const desktopEvidenceHost = (store: MediaStore, clock: Clock = systemClock): ReportEvidenceHost => ({
  // Unlike the holder, this gives null for a failed read too. The hidden copy is tried when the
  // normal one is missing or doesn't match, and it has to pass the same check.
  async readVerified(item, origin) {
    const ext = storeExtFor(item)
    try {
      const stored = await verified((await store.read(item.mediaId, ext, origin))?.bytes, item)
      return stored ?? (await verified(await store.readQuarantined(item.mediaId, ext), item))
    } catch (error) {
      console.warn('[evidence] copy unreadable:', errorText(error))
      return null
    }
  },
  // The upload is bound to the grant's `aadId`, where the holder uses the reserve id.
  encryptAndPut: (bytes, grant) => putWithRetries(clock, '[evidence] upload failed:', grant.aadId, bytes, grant),
})

function dropUnsentMedia({ mediaIds, keepQuarantine }: UnsentMedia): void {
  // A hidden copy may still be reported, under its name.
  if (!keepQuarantine) forgetDirectNames(mediaIds)
  for (const mediaId of mediaIds) voicePlayer.forget(mediaId)
  // Without the bridge the whole chain is skipped, `catch` included; the names and the player have
  // been dealt with by then.
  window.palvorin?.media
    .unsent([...mediaIds], keepQuarantine)
    .catch((error) => console.warn('[media] could not drop unsent copies:', errorText(error)))
}

/**
 * Without the bridge the three hosts are undefined, but `onMediaUnsent` is still there, because
 * part of its work needs no bridge.
 */
export function desktopMediaHosts(): MediaHosts {
  const { deviceKey, media } = window.palvorin ?? {}
  return {
    deviceKeys: deviceKey && desktopDeviceKeyHost(deviceKey),
    mediaHolder: media && desktopMediaHolder(media),
    reportEvidenceHost: media && desktopEvidenceHost(media),
    onMediaUnsent: dropUnsentMedia,
  }
}
