// The half of the media slice that deals with keys.
import type { EpochGrant, MediaUnavailableReason, ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { MediaLink } from '../sync/link.ts'
import { createListeners } from '../transport/listeners.ts'
import type { MediaUrlResult } from '../transport/ports.ts'
import { answerEpochAsks, answerKeyAsks } from './asks.ts'
import { createDeviceKey, type DeviceKeyOptions, type OwnKey } from './device-key.ts'
import { channelCrypto, createEpochKeys, type WrappedEpochKey } from './epoch-keys.ts'
import { createEpochPreparation } from './prepare-epoch.ts'

type Opened = { keyEnvelope: string } | { reason: MediaUnavailableReason }

export type MediaKeys = ReturnType<typeof createMediaKeys>

/**
 * `handle` passes each frame to the part that keeps its state, and what the parts send goes out
 * through the link. Downloads and channel preparation share one `epochs`, so a key opened for
 * either serves both.
 */
export function createMediaKeys(
  link: MediaLink,
  options: () => DeviceKeyOptions,
  deliverUrl: (mediaId: string, result: MediaUrlResult) => void,
) {
  const { send } = link
  const device = createDeviceKey(link, options)
  const epochs = createEpochKeys(link)
  const preparation = createEpochPreparation(link, epochs)
  const arrived = createListeners<[readonly string[] | null]>('[media] key listener failed:')

  async function openWrapped(own: OwnKey, boundId: string, wrap: string): Promise<Opened> {
    try {
      const keyEnvelope = await own.host.unwrap(boundId, own.keyId, wrap)
      // The host had no key to try, which says nothing against the wrap.
      return keyEnvelope ? { keyEnvelope } : { reason: 'retry' }
    } catch {
      // Only a wrap that fails under a confirmed key, on the connection where it was tried, is
      // reported as bad.
      if (own.isStale() || !own.isConfirmed()) return { reason: 'retry' }
      send({ type: 'media-key-bad', mediaId: boundId })
      return { reason: 'need-key' }
    }
  }

  async function openSealed(own: OwnKey, boundId: string, sealed: WrappedEpochKey & { seal: string }): Promise<Opened> {
    const cmk = await epochs.getEpochKey(own, sealed)
    // A bad wrap was already reported while it was being opened, so "need-key" goes out without
    // another frame; null means that a later try may work.
    if (!cmk || cmk === 'bad') return { reason: cmk ? 'need-key' : 'retry' }
    const { openContentKeyToEnvelope } = await channelCrypto()
    // The channel key has passed its check by now, so another wrap of it wouldn't help. A seal
    // that doesn't open ends as "key-unavailable", and the server isn't told.
    return openContentKeyToEnvelope(sealed.seal, cmk, sealed.channelId, sealed.epoch, boundId).then(
      (keyEnvelope) => ({ keyEnvelope }),
      () => ({ reason: 'key-unavailable' }),
    )
  }

  async function onUrl({ type, epoch, wrap, keyEnvelope = '', ...address }: ServerFrameOf<'media-url'>) {
    const deliver = (key: Opened) =>
      deliverUrl(address.mediaId, 'reason' in key ? { ok: false, ...key } : { ok: true, ...address, ...key })
    // The channel key goes first if the frame has both. With neither, the frame's own envelope is
    // delivered as it came, and no device key is needed.
    const locked = epoch ?? wrap
    if (!locked) return deliver({ keyEnvelope })
    const own = device.current()
    if (!own) return deliver({ reason: 'key-unavailable' })
    // The key is bound to the id that the item was served as, while the result still goes to the
    // id that was asked for.
    const boundId = address.servedAs ?? address.mediaId
    const key = await (typeof locked === 'string'
      ? openWrapped(own, boundId, locked)
      : openSealed(own, boundId, locked))
    // After a reconnect or reset the result is dropped without a word to the one who asked.
    if (!own.isStale()) deliver(key)
  }

  // Without a device key the work isn't begun: asks from the server go unanswered, and preparing a
  // channel key gives null.
  function withKey<Result>(work: (own: OwnKey) => Result): Result | null {
    const own = device.current()
    return own && work(own)
  }

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'media-url':
        return void onUrl(frame)
      case 'device-key-registered':
        return device.onRegistered(frame)
      case 'device-key-added':
        return options().onMediaKeyNotice?.({ kind: 'added', label: frame.label, platform: frame.platform })
      case 'media-key-needed':
        return void withKey((own) => answerKeyAsks(own, frame.items, send))
      case 'chan-epoch-needed':
        return void withKey((own) => answerEpochAsks(own, frame.items, send, epochs))
      case 'media-key':
        return arrived.notify(frame.mediaIds)
      case 'chan-epoch-committed':
        return preparation.onCommitted(frame)
      case 'chan-epoch-key':
        preparation.onWrap(frame)
        // The frame names a channel and an epoch but no items, so listeners get null in place of a
        // list.
        return arrived.notify(null)
    }
  }

  return {
    handle,
    arrived,
    canHold: () => device.current() !== null,
    watchConnection: device.watchConnection,
    prepareChannelEpoch: async (grant: EpochGrant) => withKey((own) => preparation.prepare(own, grant)),
    onAuthOk(frame: ServerFrameOf<'auth-ok'>) {
      device.onAuthOk(frame)
      epochs.onAuthOk()
    },
    // Keys handed out earlier go stale here, so work that is still waiting can't put anything back
    // into the emptied cache.
    reset() {
      for (const part of [device, epochs, preparation]) part.reset()
    },
  }
}
