// From the secrets in a record to their public keys.

import { b64u, fromB64 } from '../../../shared/secret/bytes.ts'
import {
  aikPubOf,
  generateSecretDeviceKeys,
  type SecretDeviceKeys,
  secretDeviceKeysFrom,
} from '../../../shared/secret/keys.ts'
import { KEY_BYTES } from '../../../shared/secret/limits.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import { signClaim } from '../../../shared/secret/roster/account-signatures.ts'
import type { RosterDevice } from '../../../shared/secret/roster/types.ts'
import type { DeviceSecrets, SecretAccountRecord } from './record.ts'

/** More than the keys of one record with a full retired list. */
const DERIVED_MAX = 32

/** Deriving costs milliseconds, and every opened message asks for the same few keys. */
const derivedDevices = new Map<string, Omit<SecretDeviceKeys, 'xSk' | 'edSk'>>()
const derivedAiks = new Map<string, string>()

function remembered<Value>(known: Map<string, Value>, secret: string, derive: () => Value): Value {
  const value = known.get(secret) ?? derive()
  if (known.size >= DERIVED_MAX) known.clear()
  known.set(secret, value)
  return value
}

/** At a wipe, so that no deleted secret stays behind as a key of these maps. */
export function forgetDerivedKeys(): void {
  derivedDevices.clear()
  derivedAiks.clear()
}

export function keysOf(secrets: DeviceSecrets): SecretDeviceKeys {
  const xSk = fromB64(secrets.xSk, KEY_BYTES, 'xSk')
  const edSk = fromB64(secrets.edSk, KEY_BYTES, 'edSk')
  const publicKeys = remembered(derivedDevices, secrets.xSk + secrets.edSk, () => {
    const { xPub, edPub, sdId } = secretDeviceKeysFrom(xSk, edSk)
    return { xPub, edPub, sdId }
  })
  return { ...publicKeys, xSk, edSk }
}

export const sdIdOf = (secrets: DeviceSecrets): string => keysOf(secrets).sdId

export const deviceSecrets = ({ xSk, edSk }: DeviceSecrets): DeviceSecrets => ({ xSk, edSk })

export function mintDeviceSecrets(): DeviceSecrets {
  const { xSk, edSk } = generateSecretDeviceKeys()
  return { xSk: b64u(xSk), edSk: b64u(edSk) }
}

export const aikBytes = (aikSk: string): Uint8Array => fromB64(aikSk, KEY_BYTES, 'aik')

export function aikPub(aikSk: string): string
export function aikPub(aikSk: string | undefined): string | null
export function aikPub(aikSk: string | undefined): string | null {
  return aikSk ? remembered(derivedAiks, aikSk, () => b64u(aikPubOf(aikBytes(aikSk)))) : null
}

/** The pin's entry with exactly these keys. */
export function entryIn(pin: RosterPin | null | undefined, secrets: DeviceSecrets): RosterDevice | undefined {
  const { sdId, xPub, edPub } = keysOf(secrets)
  return pin?.devices.find(
    (device) => device.sdId === sdId && device.xPub === b64u(xPub) && device.edPub === b64u(edPub),
  )
}

export const listsIn = (pin: RosterPin | null | undefined, secrets: DeviceSecrets): boolean =>
  entryIn(pin, secrets) !== undefined

/** Binds the connection with this nonce to the record's device. */
export function claimSigOf(record: SecretAccountRecord, sessionId: string, nonce: string): string {
  const { edSk, sdId } = keysOf(record)
  return signClaim(edSk, record.userId, sessionId, sdId, nonce)
}
