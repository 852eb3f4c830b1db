// In which form the keys of uploaded objects travel. Null means that they can't, and nothing may be sent.
import type { ClientFrameOf, EpochGrant, MediaDevice, MediaKeyFields } from '../frames/index.ts'
import { type EpochKey, sealContentKey } from './channel-keys.ts'
import { parseKeyEnvelope } from './envelope.ts'
import { type KeyedMedia, sealSendWraps } from './sealing.ts'
import { MEDIA_WRAPS_MAX_PER_OBJECT } from './wrap-formats.ts'

/** What a grant says about keys. */
export interface KeyGrant {
  devices?: readonly MediaDevice[]
  legacy?: boolean
  tier?: string
  epoch?: EpochGrant
}

async function sealEpochSeals(keyed: readonly KeyedMedia[], granted: EpochGrant, key: EpochKey | null) {
  if (key?.channelId !== granted.channelId || key.epoch !== granted.epoch) return null
  const { cmk, channelId, epoch } = key
  const seals = keyed.map(async ({ mediaId, keyEnvelope }) => ({
    mediaId,
    epoch,
    seal: await sealContentKey(parseKeyEnvelope(keyEnvelope), cmk, channelId, epoch, mediaId),
  }))
  return Promise.all(seals).catch(() => null)
}

const wrapsFor = async (keyed: readonly KeyedMedia[], devices: readonly MediaDevice[]) =>
  devices.length > 0 ? sealSendWraps(keyed, devices).catch(() => null) : null

/** Plain keys travel only under a grant without a retention tier. */
export async function sendKeysFor(
  grant: KeyGrant,
  keyed: readonly KeyedMedia[],
  epochKey: EpochKey | null,
): Promise<MediaKeyFields | null> {
  if (keyed.length === 0) return {}
  if (grant.epoch) {
    const mediaSeals = await sealEpochSeals(keyed, grant.epoch, epochKey)
    return mediaSeals && { mediaSeals }
  }
  const mediaWraps = grant.legacy === false && (await wrapsFor(keyed, grant.devices ?? []))
  if (mediaWraps) return { mediaWraps }
  const tiered = grant.tier !== undefined && grant.tier !== 'legacy'
  return tiered ? null : { mediaKeys: [...keyed] }
}

/** For a copy that is served again. Its key is bound to the reserve id, and never travels plain. */
export async function reserveDoneFrame(
  { mediaId, reserveId, epoch, devices = [] }: KeyGrant & { mediaId: string; reserveId: string },
  keyEnvelope: string,
  epochKey: EpochKey | null,
): Promise<ClientFrameOf<'media-reserve-done'> | null> {
  const done = { type: 'media-reserve-done', mediaId, reserveId } as const
  const keyed = [{ mediaId: reserveId, keyEnvelope }]
  if (epoch) {
    const [sealed] = (await sealEpochSeals(keyed, epoch, epochKey)) ?? []
    return sealed ? { ...done, seal: { epoch: sealed.epoch, seal: sealed.seal } } : null
  }
  const wraps = devices.length <= MEDIA_WRAPS_MAX_PER_OBJECT ? await wrapsFor(keyed, devices) : null
  return wraps && { ...done, wraps: wraps.map(({ keyId, wrap }) => ({ keyId, wrap })) }
}
