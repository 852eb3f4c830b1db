// The frames of a device approval as text. The service relays them, and may have changed any byte.

import { b64UrlToBytes } from '../../base64url.ts'
import { b64u, canonicalBytes, isWhole } from '../bytes.ts'
import { ensure, orNull } from '../error.ts'
import { SECRET_PROVISION_DATA_MAX } from '../limits.ts'

/** The first byte of a version-1 offer, hello and key payload, and of every confirm frame. */
export const PROVISION_FRAME_VERSION = 1
export const PROVISION_FRAME_V2 = 2
/** The first byte of a key frame, in both versions. */
export const PROVISION_KEY_VERSION = 4

export function demand(rule: unknown, message: string): asserts rule {
  ensure(rule, 'bad-provision', message)
}

const isFrameText = (text: unknown): text is string =>
  typeof text === 'string' && isWhole(text.length, 1, SECRET_PROVISION_DATA_MAX)

export function frameB64(bytes: Uint8Array): string {
  const text = b64u(bytes)
  demand(text.length <= SECRET_PROVISION_DATA_MAX, 'frame too long')
  return text
}

/** Strict, and for version-1 frames, key frames and confirm frames only. */
export function frameBytes(text: unknown): Uint8Array {
  demand(isFrameText(text), 'frame shape')
  const bytes = canonicalBytes(text, 'bad-provision', 'frame not base64url', 'frame not base64url')
  demand(bytes[0] === PROVISION_FRAME_VERSION || bytes[0] === PROVISION_KEY_VERSION, 'frame version')
  return bytes
}

/** Lenient about spare bits: for version-2 frames, and to see a frame's version. */
export const provisionBytes = (text: unknown): Uint8Array | null =>
  isFrameText(text) ? orNull(() => b64UrlToBytes(text)) : null
