/*
 * Runs two desktop hosts against each other over a played room, with real file channels and stores
 * in memory. The first attempt is cut off halfway with its bytes kept, and the second must go on
 * from there and survive a close during its last store step. Both attempts share one open write in
 * the receiver's store, which is how the offset carries over.
 */
import { expect, test, vi } from 'vitest'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { playRoom } from '../channel/test-room.ts'
import type { MediaStore } from '../transport/store.ts'
import { memoryStore } from '../transport/test-store.ts'
import { createDesktopDirectHost } from './desktop-host.ts'
import type { MediaSession } from './host.ts'

test('an item that was interrupted continues from store to store, and no end of its session stops the last step', async () => {
  // 251 shares no factor with a power of two, so a block taken from a wrong offset of that kind
  // changes the hash.
  const bytes = new Uint8Array(3 * 2 ** 20).map((_, at) => at % 251)
  const item = { mediaId: 'm', kind: 'video', mime: 'video/mp4', bytes: bytes.length, sha256: await sha256Hex(bytes) }
  const session: MediaSession = { ...item, type: 'media-session', roomId: 'r', role: 'send', senderId: 'ann' }
  const { environment } = playRoom()
  function hostOf(user: string, store: MediaStore) {
    const device = { selfName: () => user, selfId: () => user, getIceServers: () => [], getSessionId: () => user }
    return createDesktopDirectHost({ ...device, store, serverUrl: 'wss://rooms', onReceived() {} }, environment)
  }

  const readRange = vi.fn<MediaStore['readRange']>(async (...[, , , at, length]) => bytes.slice(at, at + length))
  const ann = hostOf('ann', { ...memoryStore().store, readRange })
  const { store, writes } = memoryStore()
  const writeId = await store.writeBegin('m', 'file', 'received', item.bytes, item.sha256)
  const held = () => writes.get(writeId)?.chunks.reduce((sum, chunk) => sum + chunk.byteLength, 0) ?? 0
  let endSession = () => {}
  let isThereForTheNext: Promise<boolean> | undefined
  const ben = hostOf('ben', {
    ...store,
    writeFinish(id) {
      // Closes the session in the middle of filing. `close` with `keep` must do nothing then, or
      // the item would be lost at its last step.
      endSession()
      // Asked before the write is finished, this must wait for it and then answer true.
      isThereForTheNext = ben.hasLocal(session)
      return store.writeFinish(id)
    },
    writeResume: async () => ({ id: writeId, offset: held() }),
    writeKeep: async () => {},
  })

  const onName = vi.fn()
  // Resolves with whichever end reports first. A `stopAt` of 2 is never reached, as fractions end
  // at 1.
  const attempt = (stopAt: number) =>
    new Promise((resolve) => {
      const ends = { onDone: () => resolve('done'), onError: resolve }
      ann.openSend(session, 'tide.mp4', { ...ends, onProgress() {} })
      const receive = ben.openReceive(session, {
        ...ends,
        onName,
        onProgress: (fraction) => fraction >= stopAt && endSession(),
      })
      endSession = () => receive.close({ keep: true })
    })

  expect([await attempt(0.5), ben.keptFraction('m')]).toEqual(['connection', 0.5])
  expect([await attempt(2), await isThereForTheNext, ben.keptFraction('m')]).toEqual(['done', true, null])
  // The fourth argument is the offset: the last read began at byte 1,572,864, so the first half
  // wasn't read again at the end.
  expect([readRange.mock.lastCall?.[3], onName.mock.lastCall]).toEqual([bytes.length / 2, ['tide.mp4']])
})
