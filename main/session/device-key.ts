import { join } from 'node:path'
import { b64UrlOfSize, bytesToB64Url } from '../../shared/base64url.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { DEVICE_KEY_BYTES, parseDevicePub } from '../../shared/media/device-pub.ts'
import { isEpochNumber, isKeyBindingId, WrapError } from '../../shared/media/wrap-formats.ts'
import { createChain } from './chain.ts'
import { sealedFile } from './sealed-file.ts'
import type { SecretStore } from './secret-store.ts'

const MAX_WRAP_CHARS = 256

type Wrapping = typeof import('../../shared/media/device-wrap.ts')
/** On first use: the window shouldn't wait for the cryptography. */
const loadWrapping = (): Promise<Wrapping> => import('../../shared/media/device-wrap.ts')

interface HeldKey {
  sessionId: string
  secretKey: Uint8Array
}

const isWrapText = (wrap: unknown): wrap is string =>
  typeof wrap === 'string' && wrap.length >= 1 && wrap.length <= MAX_WRAP_CHARS

function parseKey(text: string): HeldKey | null {
  const record = parseJson(text)
  if (!isRecord(record) || !isKeyBindingId(record.sessionId) || typeof record.sk !== 'string') return null
  const secretKey = b64UrlOfSize(record.sk, DEVICE_KEY_BYTES)
  return secretKey && { sessionId: record.sessionId, secretKey }
}

export type DeviceKey = ReturnType<typeof createDeviceKey>

/** This login's X25519 key, whose secret half never leaves the main process. Takes the page's arguments unchecked. */
export function createDeviceKey(folder: string, store: SecretStore, isRemembered: () => boolean) {
  const chain = createChain()
  const file = sealedFile(join(folder, 'device-key.json'), store, { marker: { v: 1 }, parse: parseKey })
  let held: HeldKey | null = null

  async function load(): Promise<HeldKey | 'absent' | 'unreadable'> {
    if (held) return held
    const read = await file.read()
    if (read.at !== 'value') return read.at
    held = read.value
    return held
  }

  function drop(): Promise<void> {
    held?.secretKey.fill(0)
    held = null
    return file.remove()
  }

  async function ensureKey(sessionId: string): Promise<Uint8Array | null> {
    const known = await load()
    if (typeof known === 'object' && known.sessionId === sessionId) return known.secretKey
    // The file may hold this very session's key, and with it every wrap sealed so far.
    if (known === 'unreadable' && isRemembered()) return null

    await drop()
    const { secretKey } = (await loadWrapping()).generateDeviceKeyPair()
    const text = JSON.stringify({ sessionId, sk: bytesToB64Url(secretKey) })
    if (isRemembered() && !(await file.write(text, { failed: '[device-key] could not persist:' }))) {
      secretKey.fill(0)
      return null
    }
    held = { sessionId, secretKey }
    return secretKey
  }

  /** Null without a key. The key is used inside the chain, where nobody can zero it meanwhile. */
  const withKey = (use: (secretKey: Uint8Array, wrapping: Wrapping) => string) =>
    chain.run(async () => {
      const known = await load()
      return typeof known === 'object' ? use(known.secretKey, await loadWrapping()) : null
    })

  /** Fails only for a wrap that will never open, so the page can tell it from one that may open later. */
  const open = (use: Parameters<typeof withKey>[0]) =>
    withKey(use).catch((error) => {
      if (error instanceof WrapError) throw error
      console.warn(`[device-key] could not open a wrap: ${errorText(error)}`)
      return null
    })

  return {
    /** Null when a remembered login's key can't be kept: wraps sealed to it would be lost at the next start. */
    async publicKey(sessionId: unknown): Promise<string | null> {
      if (!isKeyBindingId(sessionId)) throw new Error('bad session id')
      return chain.run(async () => {
        const secretKey = await ensureKey(sessionId)
        return secretKey && bytesToB64Url((await loadWrapping()).devicePublicKey(secretKey))
      })
    },

    async unwrap(mediaId: unknown, keyId: unknown, wrap: unknown): Promise<string | null> {
      if (!isKeyBindingId(mediaId) || !isKeyBindingId(keyId) || !isWrapText(wrap)) throw new Error('bad input')
      return open((secretKey, { openWrapToEnvelope }) => openWrapToEnvelope(wrap, mediaId, keyId, secretKey))
    },

    async unwrapEpoch(channelId: unknown, epoch: unknown, keyId: unknown, wrap: unknown): Promise<string | null> {
      if (!isKeyBindingId(channelId) || !isEpochNumber(epoch) || !isKeyBindingId(keyId) || !isWrapText(wrap)) {
        throw new Error('bad input')
      }
      return open((secretKey, { openCmkWrap }) => bytesToB64Url(openCmkWrap(wrap, channelId, epoch, keyId, secretKey)))
    },

    async rewrap(mediaId: unknown, ownKeyId: unknown, ownWrap: unknown, forKeyId: unknown, forPub: unknown) {
      if (!isKeyBindingId(mediaId) || !isKeyBindingId(ownKeyId) || !isWrapText(ownWrap) || !isKeyBindingId(forKeyId)) {
        throw new Error('bad input')
      }
      const devicePub = typeof forPub === 'string' && parseDevicePub(forPub)
      if (!devicePub) throw new Error('bad device key')
      const wrap = await withKey((secretKey, { rewrap }) =>
        rewrap(ownWrap, mediaId, ownKeyId, secretKey, forKeyId, devicePub),
      )
      if (wrap === null) throw new Error('no device key')
      return wrap
    },

    clear: () => chain.run(drop),
    isBusy: chain.isBusy,
    settled: chain.settled,
  }
}
