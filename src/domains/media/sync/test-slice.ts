/*
 * Runs the real slice with its edges replaced: a manual clock, a `send` that collects frames, and
 * a key host backed by a real key pair. `playMedia` goes through the sign-in and the registration
 * of the key, then empties `sent`, so a test starts without those frames. A test puts server
 * frames in with `hear`, takes client frames out with `next`, and moves time with `pass`. Options
 * in `given` win over the defaults.
 */
import { expect } from 'vitest'
import { bytesToB64Url } from '../../../../shared/base64url.ts'
import type { ClientFrame, ClientFrameOf, ServerFrame } from '../../../../shared/frames/index.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { parseDevicePub } from '../../../../shared/media/device-pub.ts'
import { generateDeviceKeyPair, openCmkWrap, openWrapToEnvelope, rewrap } from '../../../../shared/media/device-wrap.ts'
import type { DeviceKeyHost } from '../keys/device-key.ts'
import { createMediaSync, type MediaSyncOptions } from './media-sync.ts'

/**
 * A timer fires only after the pending microtasks, so chains of already resolved promises have run
 * to their end by then.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve))

/** A real device key, with the host that the main process would be. */
function testDevice(keyId: string) {
  const { secretKey, publicKey } = generateDeviceKeyPair()
  const pub = bytesToB64Url(publicKey)
  const host: DeviceKeyHost = {
    ensure: async () => pub,
    unwrap: async (mediaId, id, wrap) => openWrapToEnvelope(wrap, mediaId, id, secretKey),
    unwrapEpoch: async (channelId, epoch, id, wrap) => openCmkWrap(wrap, channelId, epoch, id, secretKey),
    rewrap: async (mediaId, id, wrap, forKeyId, forPub) =>
      rewrap(wrap, mediaId, id, secretKey, forKeyId, parseDevicePub(forPub) ?? new Uint8Array()),
  }
  return { listed: { keyId, pub }, host }
}

/** The media slice of one signed-in device whose key is confirmed. The test plays the server. */
export async function playMedia(given: Partial<MediaSyncOptions> = {}, keyId = 'k1') {
  const clock = manualClock()
  const { listed, host } = testDevice(keyId)
  const sent: ClientFrame[] = []
  const options: MediaSyncOptions = {
    // `push` returns the new length, so this reports success each time.
    send: (frame) => sent.push(frame) > 0,
    awaitLive: async () => true,
    selfIdRef: { current: 'me' },
    deviceKeys: host,
    ...given,
  }
  const slice = createMediaSync(() => options, clock)
  const self = { id: 'me', username: 'Me#0001', displayName: 'Me' }

  async function hear(...frames: ServerFrame[]) {
    frames.forEach(slice.handle)
    await nextTurn()
  }

  /** Waits for the next frame, which must be of this type. */
  async function next<Type extends ClientFrame['type']>(type: Type) {
    // Polls in real time, since a frame may take more than one turn to appear. The manual clock
    // stands still meanwhile, so no timeout of the slice can pass.
    await expect.poll(() => sent.length, { interval: 2 }).toBeGreaterThan(0)
    expect(sent[0]?.type).toBe(type)
    return sent.shift() as ClientFrameOf<Type>
  }

  async function pass(ms: number) {
    // The turn before lets requests just made set their timers at the present time. The turn after
    // lets whatever the timers settled reach its callers.
    await nextTurn()
    clock.advance(ms)
    await nextTurn()
  }

  const connect = () =>
    hear({ type: 'auth-ok', self, sessionId: 's', deviceKeyId: keyId, features: { deviceKeys: true } })
  await connect()
  await hear({ type: 'device-key-registered', keyId })
  // Emptied in place, because `send` goes on pushing to this same array and the test holds it too.
  sent.length = 0
  return { ...slice.actions, reset: slice.reset, options, listed, host, clock, sent, hear, next, pass, connect }
}
