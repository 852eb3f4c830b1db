// This sign-in's device key. Its secret half never enters the page: whatever needs it goes through the host.
import { errorText } from '../../../../shared/errors.ts'
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { MediaKeyNotice } from '../key-notice.ts'
import { createGeneration } from '../sync/generation.ts'
import type { MediaLink } from '../sync/link.ts'

/** The opening calls return null while there is no key to try, and fail when the wrap doesn't open. */
export interface DeviceKeyHost {
  /** The public key of this sign-in; null when the device can't keep a key. */
  ensure(sessionId: string): Promise<string | null>
  unwrap(mediaId: string, keyId: string, wrap: string): Promise<string | null>
  unwrapEpoch(channelId: string, epoch: number, keyId: string, wrap: string): Promise<Uint8Array | null>
  rewrap(mediaId: string, ownKeyId: string, ownWrap: string, forKeyId: string, forPub: string): Promise<string>
}

export interface DeviceKeyOptions {
  deviceKeys?: DeviceKeyHost
  onMediaKeyNotice?(notice: MediaKeyNotice): void
}

/** The key as one connection knows it. Work that finds it stale after a wait drops its result. */
export interface OwnKey {
  host: DeviceKeyHost
  keyId: string
  isStale(): boolean
  /** Until then the server may hold an older key of this sign-in, so a wrap that doesn't open proves nothing. */
  isConfirmed(): boolean
}

export function createDeviceKey({ send }: MediaLink, options: () => DeviceKeyOptions) {
  const connection = createGeneration()
  let keyId: string | undefined
  let confirmed = false

  function begin(knownKeyId?: string) {
    connection.next()
    keyId = knownKeyId
    confirmed = false
  }

  async function registerKey(host: DeviceKeyHost, sessionId: string) {
    const isStale = connection.watch()
    const pub = await host.ensure(sessionId).catch((error) => {
      console.warn('[media] device key unavailable:', errorText(error))
      return null
    })
    if (isStale()) return
    if (pub) send({ type: 'device-key-register', pub, epochs: true, rerequest: true })
    else keyId = undefined
  }

  return {
    watchConnection: connection.watch,
    /** Null while this connection has no key. */
    current(): OwnKey | null {
      const host = options().deviceKeys
      return host && keyId ? { host, keyId, isStale: connection.watch(), isConfirmed: () => confirmed } : null
    },
    onAuthOk({ deviceKeyId, sessionId, features }: ServerFrameOf<'auth-ok'>) {
      begin(deviceKeyId)
      const host = options().deviceKeys
      if (features?.deviceKeys && host && sessionId) void registerKey(host, sessionId)
    },
    onRegistered(frame: ServerFrameOf<'device-key-registered'>) {
      keyId = frame.keyId
      confirmed = keyId !== undefined
      if (frame.refused) console.warn('[media] device key not registered:', frame.refused)
      if (frame.refused === 'conflict') options().onMediaKeyNotice?.({ kind: 'conflict' })
    },
    reset: () => begin(),
  }
}
