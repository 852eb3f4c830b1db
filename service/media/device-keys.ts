// Each login registers one device key, for good. Content keys are passed on from one such key to another.
import type { ClientFrameOf } from '../../shared/frames/index.ts'
import { parseDevicePub } from '../../shared/media/device-pub.ts'
import { logins } from '../accounts/logins.ts'
import { id, listOf, shaped, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { wrap } from './checks.ts'
import { itemOfObject } from './items.ts'
import { repeatKeyAsks, replaceBadWrap, takeWrap } from './key-asks.ts'
import { deviceKeys, forgetDevice } from './keyring.ts'
import { repeatWanted } from './requests.ts'

/** `mediaId` is the id of the object. */
type PassedKey = ClientFrameOf<'media-key-wrap'>['items'][number]

function addKey(ctx: Context, caller: Caller, pub: string) {
  const { sessionId, userId, platform } = caller
  const device = { sessionId, userId, keyId: newId(ctx, 'k'), pub, registeredAt: ctx.clock.now() }
  deviceKeys(ctx).set(sessionId, device)
  const label = logins(ctx).get(sessionId)?.label
  for (const other of callersOf(ctx, userId)) {
    if (other.sessionId !== sessionId) other.send({ type: 'device-key-added', label, platform })
  }
  return device
}

function register(ctx: Context, caller: Caller, { pub }: { pub: string }) {
  if (!parseDevicePub(pub)) return caller.send({ type: 'device-key-registered', refused: 'bad-key' })
  const device = deviceKeys(ctx).get(caller.sessionId) ?? addKey(ctx, caller, pub)
  if (device.pub !== pub) return caller.send({ type: 'device-key-registered', refused: 'conflict' })
  caller.send({ type: 'device-key-registered', keyId: device.keyId })
  // Not at the greeting: a device registers after each one, and can't answer before it knows its key's id.
  repeatKeyAsks(ctx, caller)
  repeatWanted(ctx, caller)
}

function passKey(ctx: Context, caller: Caller, { mediaId: objectId, forKeyId, wrap }: PassedKey) {
  const item = itemOfObject(ctx, objectId)
  if (item) takeWrap(ctx, caller, objectId, forKeyId, wrap)?.send({ type: 'media-key', mediaIds: [item.mediaId] })
}

export const deviceKeyFrames: Domain = {
  features: { deviceKeys: true },
  frames: [
    on('device-key-register', { pub: text }, register),
    on(
      'media-key-wrap',
      { items: listOf(shaped<PassedKey>({ mediaId: id, forKeyId: id, wrap })) },
      (ctx, caller, { items }) => {
        for (const passed of items) passKey(ctx, caller, passed)
      },
    ),
    on('media-key-bad', { mediaId: id }, (ctx, caller, { mediaId: objectId }) => {
      const item = itemOfObject(ctx, objectId)
      // A device that is given up on fetches again, and so learns that it waits in vain.
      if (item && !replaceBadWrap(ctx, caller, objectId)) caller.send({ type: 'media-key', mediaIds: [item.mediaId] })
    }),
  ],
  loginEnded: forgetDevice,
}
