import { b64Bytes, b64u, isWhole, lp, roundTrips, utf8 } from './bytes.ts'
import { ensure } from './error.ts'
import { SECRET_RESET_ID_MAX, SECRET_SDID_BYTES, SECRET_USER_ID_MAX, SECRET_UUID_BYTES, U32_MAX } from './limits.ts'

/** Session ids pass the same test. An id that no decoder would read back is refused before it is signed. */
export const isSecretUserId = (value: unknown): value is string =>
  typeof value === 'string' &&
  isWhole(value.length, 1, SECRET_USER_ID_MAX) &&
  roundTrips(value) &&
  utf8(value).length <= SECRET_USER_ID_MAX

/** A checked user or session id behind its length; `refusal` is the message of the "bad-input" error. */
export function lpId(id: string, refusal = 'userId'): Uint8Array {
  ensure(isSecretUserId(id), 'bad-input', refusal)
  return lp(id)
}

/** History-key ids and message uuids have the same shape. */
export const isSdIdShape = (value: unknown): value is string =>
  b64Bytes(value, SECRET_SDID_BYTES)?.length === SECRET_SDID_BYTES

export const isResetId = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= SECRET_RESET_ID_MAX && /^[\w-]+$/.test(value)

export const epochOk = (value: unknown): value is number => isWhole(value, 1, U32_MAX)

export const newMessageUuid = (): string => b64u(crypto.getRandomValues(new Uint8Array(SECRET_UUID_BYTES)))
