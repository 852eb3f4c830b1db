// Device keys, and the wraps that were made for them. The service can open none of these.
// A "secret" is what a wrap holds: an object's content key, named by the object's id, or the key of a channel's epoch.
import type { KeyWrap } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'

export type DeviceKey = Frozen<{
  sessionId: string
  userId: string
  keyId: string
  pub: string
  registeredAt: number
}>

/** One device and one secret. Without `wrap` the device waits for one. */
export type Slot = Frozen<{ secretId: string; keyId: string; wrap?: string; badWraps: number }>

/** By login. */
export const deviceKeys = storedTable<DeviceKey>('device-keys')
export const deviceKeysOf = groupIndex(deviceKeys, ({ userId }) => userId)
const byKeyId = groupIndex(deviceKeys, ({ keyId }) => keyId)
export const deviceWithKey = (ctx: Context, keyId: string): DeviceKey | undefined => byKeyId(ctx, keyId)[0]

const slots = storedTable<Slot>('key-slots')
export const slotsOfSecret = groupIndex(slots, ({ secretId }) => secretId)
const slotsByState = groupIndex(slots, ({ wrap }) => (wrap ? 'filled' : 'empty'))
export const emptySlots = (ctx: Context): Slot[] => slotsByState(ctx, 'empty')

export const slotOf = (ctx: Context, secretId: string, keyId: string): Slot | undefined =>
  slots(ctx).get(`${secretId}/${keyId}`)

export const setSlot = (ctx: Context, slot: Slot): void => slots(ctx).set(`${slot.secretId}/${slot.keyId}`, slot)

export function storeWraps(ctx: Context, secretId: string, wraps: readonly KeyWrap[]): void {
  for (const { keyId, wrap } of wraps) setSlot(ctx, { secretId, keyId, wrap, badWraps: 0 })
}

export function forgetSecret(ctx: Context, secretId: string): void {
  for (const { keyId } of slotsOfSecret(ctx, secretId)) slots(ctx).delete(`${secretId}/${keyId}`)
}

export function forgetDevice(ctx: Context, sessionId: string): void {
  const keyId = deviceKeys(ctx).get(sessionId)?.keyId
  if (!keyId) return
  deviceKeys(ctx).delete(sessionId)
  for (const [key, slot] of slots(ctx)) if (slot.keyId === keyId) slots(ctx).delete(key)
}
