// A device that lacks a wrap gets one from a device that has its own. Both must read the conversation.
import type { EpochKeyAsk, MediaKeyAsk } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callerAt } from '../core/peers.ts'
import { seatInThread } from './access.ts'
import { epochs } from './epoch-records.ts'
import { itemOfObject } from './items.ts'
import { deviceKeys, deviceWithKey, emptySlots, type Slot, setSlot, slotOf, slotsOfSecret } from './keyring.ts'

const MAX_BAD_WRAPS = 3 // or two devices would wrap in circles
const MAX_ASKED_DEVICES = 3
const ASKS_PER_FRAME = 50

const threadOf = (ctx: Context, secretId: string) =>
  epochs(ctx).get(secretId)?.channelId ?? itemOfObject(ctx, secretId)?.threadKey

/** The slot's device, unless its account has lost the conversation. */
function readerOf(ctx: Context, { secretId, keyId }: Slot) {
  const [device, threadKey] = [deviceWithKey(ctx, keyId), threadOf(ctx, secretId)]
  return device && threadKey && seatInThread(ctx, device.userId, threadKey) ? device : undefined
}

const waits = (slot: Slot) => !slot.wrap && slot.badWraps < MAX_BAD_WRAPS

function ownSlot(ctx: Context, { sessionId }: Caller, secretId: string): Slot | undefined {
  const slot = slotOf(ctx, secretId, deviceKeys(ctx).get(sessionId)?.keyId ?? '')
  return slot && readerOf(ctx, slot) && slot
}

const holdersOf = (ctx: Context, secretId: string) =>
  slotsOfSecret(ctx, secretId).flatMap((slot) => (slot.wrap && readerOf(ctx, slot)) || [])

export const connectedHolders = (ctx: Context, secretId: string): Caller[] =>
  holdersOf(ctx, secretId).flatMap(({ sessionId }) => callerAt(ctx, sessionId) ?? [])

/** Asks that device for those of the slots that it can fill. */
function ask(ctx: Context, holder: Caller, slots: readonly Slot[]) {
  const asks = slots.flatMap((slot) => {
    const [ownWrap, reader] = [ownSlot(ctx, holder, slot.secretId)?.wrap, readerOf(ctx, slot)]
    return ownWrap && reader
      ? { secretId: slot.secretId, wrapping: { ownWrap, forKeyId: reader.keyId, forPub: reader.pub } }
      : []
  })
  for (let at = 0; at < asks.length; at += ASKS_PER_FRAME) {
    const forItems: MediaKeyAsk[] = []
    const forEpochs: EpochKeyAsk[] = []
    for (const { secretId, wrapping } of asks.slice(at, at + ASKS_PER_FRAME)) {
      const row = epochs(ctx).get(secretId)
      if (row?.kcv) forEpochs.push({ channelId: row.channelId, epoch: row.epoch, kcv: row.kcv, ...wrapping })
      else forItems.push({ mediaId: secretId, ...wrapping })
    }
    if (forItems.length > 0) holder.send({ type: 'media-key-needed', items: forItems })
    if (forEpochs.length > 0) holder.send({ type: 'chan-epoch-needed', items: forEpochs })
  }
}

export const repeatKeyAsks = (ctx: Context, holder: Caller): void => ask(ctx, holder, emptySlots(ctx).filter(waits))

/** For a device without a wrap. False when it will never get one. */
export function seekWrap(ctx: Context, secretId: string, keyId: string): boolean {
  const slot = slotOf(ctx, secretId, keyId) ?? { secretId, keyId, badWraps: 0 }
  if (!waits(slot) || holdersOf(ctx, secretId).length === 0) return false
  setSlot(ctx, slot)
  for (const holder of connectedHolders(ctx, secretId).slice(0, MAX_ASKED_DEVICES)) ask(ctx, holder, [slot])
  return true
}

/** The first answer counts. Returns the device's connection, so that it can be told. */
export function takeWrap(
  ctx: Context,
  holder: Caller,
  secretId: string,
  keyId: string,
  wrap: string,
): Caller | undefined {
  const slot = slotOf(ctx, secretId, keyId)
  const reader = slot && waits(slot) && readerOf(ctx, slot)
  if (!reader || !ownSlot(ctx, holder, secretId)?.wrap) return undefined
  setSlot(ctx, { ...slot, wrap })
  return callerAt(ctx, reader.sessionId)
}

/** Returns false when the device is given up on. */
export function replaceBadWrap(ctx: Context, caller: Caller, secretId: string): boolean {
  const slot = ownSlot(ctx, caller, secretId)
  if (!slot?.wrap) return true
  setSlot(ctx, { ...slot, wrap: undefined, badWraps: slot.badWraps + 1 })
  return seekWrap(ctx, secretId, slot.keyId)
}
