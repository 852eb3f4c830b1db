/*
 * Plays pictures, files and videos through their states without a server or a browser player.
 * Picture tests go through `showPicture`, which makes the first load and then reports, for each
 * step, how many loads it caused and which state it left. Time moves by a manual clock there, so
 * the waits are exact, while `settle` gives promises the chance to run. File tests build a
 * `StreamedItem` on the same played client, and video tests hand `OpenedVideo` a reader of their
 * own.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { MediaClient } from '../client.ts'
import type { LoadOutcome } from '../prepared.ts'
import { OpenedVideo, type VideoSlot } from './opened-video.ts'
import { NOT_LOADED, PictureLoader, type PictureMode } from './picture-loader.ts'
import { storedBlobUrl } from './stored-blob-url.ts'
import { StreamedItem } from './streamed.ts'
import { described, playedMedia, pngStart } from './test-media.ts'

/**
 * A timeout runs after the promise callbacks that are already queued, and after those that they
 * queue in turn.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

async function showPicture(outcome: LoadOutcome, mode: PictureMode = 'tile', changes: Partial<MediaClient> = {}) {
  const media = playedMedia(changes)
  const [clock, view] = [manualClock(), createStore(NOT_LOADED)]
  media.outcomes.set('a', { outcome })
  const picture = () => ({ attachment: described('a'), senderId: 'ann', conversationRef: 'dm:ann', messageId: 'm' })
  const loader = new PictureLoader({ media: media.client, picture, view, clock }, mode)
  await settle()
  /** The number of loads that the step caused, and the state after it. */
  async function after(step: number | (() => void)) {
    // Taken before the step, so the first load made by `showPicture` is never counted.
    const before = media.fetched.length
    if (typeof step === 'number') clock.advance(step)
    else step()
    await settle()
    return [media.fetched.length - before, view.get().state]
  }
  return { ...media, clock, view, loader, after, store: (file = pngStart(1, 1)) => media.stored.set('a', file) }
}

// The first load has already failed here. The waits are 2, 5 and 15 seconds, and the third retry
// ends in 'failed'. The tap then loads at once and is back at 'retrying', not at 'failed'.
test('a tile tries three more times by itself, and a tap begins the ladder anew', async () => {
  const { after, loader, clock } = await showPicture('retry')
  expect(await after(1999)).toEqual([0, 'retrying'])
  expect(await after(1)).toEqual([1, 'retrying'])
  expect(await after(5000)).toEqual([1, 'retrying'])
  expect(await after(15_000)).toEqual([1, 'failed'])
  expect(await after(() => loader.act())).toEqual([1, 'retrying'])
  loader.stop()
  expect(clock.pendingTimers()).toBe(0)
})

test('a tile without its key checks four times, and then only when a key comes', async () => {
  const { after, keys, store, clock } = await showPicture('need-key')
  for (const wait of [20_000, 60_000, 180_000, 600_000]) expect(await after(wait)).toEqual([1, 'waiting-key'])
  // The ladder is used up: no timer is left, and from here on only a key notice causes a load.
  expect(clock.pendingTimers()).toBe(0)
  store()
  expect(await after(() => keys.notify(['other']))).toEqual([0, 'waiting-key'])
  expect(await after(() => keys.notify(['a']))).toEqual([1, 'ready'])
  // Null stands for keys of unnamed items, which would concern this one too, but a ready picture
  // has nothing to load.
  expect(await after(() => keys.notify(null))).toEqual([0, 'ready'])
})

test('a requested picture is checked again, a reconnect repeats the step, and a push loads it', async () => {
  const { after, loader, outcomes, reconnects, pushes, store } = await showPicture('expired', 'tile', {
    requestMedia: async () => 'waiting',
  })
  expect(await after(() => loader.act())).toEqual([0, 'requested'])
  // The rechecks must now find the request still open; with the old outcome the first one would
  // lead back to 'expired'.
  outcomes.set('a', { outcome: 'requested' })
  expect(await after(20_000)).toEqual([1, 'requested'])
  expect(await after(reconnects.notify)).toEqual([1, 'requested'])
  // The reconnect came during the 60-second wait and starts that same wait over, instead of moving
  // on to a longer one.
  expect(await after(59_999)).toEqual([0, 'requested'])
  expect(await after(1)).toEqual([1, 'requested'])
  store()
  expect(await after(() => pushes.notify('a', 'available'))).toEqual([1, 'ready'])
  // Once ready, the picture is no longer armed, so a late push can't take it away.
  expect(await after(() => pushes.notify('a', 'unservable'))).toEqual([0, 'ready'])
})

test('a gallery tile fetches nothing unasked, but shows what another view has stored', async () => {
  const { after, fetched, local, store } = await showPicture('failed', 'stored')
  expect(fetched).toEqual([])
  store()
  // The one load counted here reads what is already stored; the mode keeps the tile from making
  // any before.
  expect(await after(() => local.notify('a'))).toEqual([1, 'ready'])
})

test('a picture whose stored copy was cleared while it is shown can still be saved', async () => {
  const exportLocal = vi.fn(async () => true)
  const { loader, after, stored, store, local } = await showPicture('expired', 'tile', {
    exportLocal,
    // Puts the bytes back into the store, as a real client would, so that the size can be checked
    // below.
    writeLocal: async (mediaId, mime, _sender, bytes) =>
      void stored.set(mediaId, new Blob([bytes.slice()], { type: mime })),
  })
  store()
  expect(await after(() => local.notify('a'))).toEqual([1, 'ready'])
  stored.clear()
  expect(await loader.saveCopy('a.png')).toBe(true)
  // 41 bytes is the whole of `pngStart`, so the saved copy came from the bytes the view still
  // held.
  expect([stored.get('a')?.size, exportLocal.mock.calls]).toEqual([41, [['a', 'image/png', 'a.png']]])
})

// The same 4000 by 1000 passes as a still picture and fails as a moving one, so the two have
// different limits. The still picture that fails has 4096 * 4097 = 16,781,312 pixels.
test.each([
  ['still', 4000, 1000, 'ready'],
  ['still', 4096, 4097, 'failed'],
  ['moving', 1600, 1600, 'ready'],
  ['moving', 4000, 1000, 'failed'],
])('a %s picture of %i by %i pixels is %s, however small its file', async (kind, width, height, state) => {
  const { after, view, local, store } = await showPicture('failed', 'stored')
  store(pngStart(width, height, kind === 'moving'))
  expect(await after(() => local.notify('a'))).toEqual([1, state])
  expect(view.get().url !== null).toBe(state === 'ready')
})

test('a picture that is unsent while it is shown or waits for its key goes at once, and for good', async () => {
  const { after, view, unsent, keys, store } = await showPicture('need-key')
  store()
  await after(() => keys.notify(null))
  expect(view.get()).toMatchObject({ state: 'ready', url: expect.any(String) })
  expect(await after(() => unsent.notify(['other']))).toEqual([0, 'ready'])
  expect(await after(() => unsent.notify(['a']))).toEqual([0, 'deleted'])
  expect(view.get().url).toBeNull()
  // A notice that would otherwise load a waiting picture finds it deleted, and the state is final.
  expect(await after(() => keys.notify(null))).toEqual([0, 'deleted'])
})

// 'ready' without bytes is the case of a load that reports success while the store has nothing to
// read. In this mode neither outcome leaves a timer for another try.
test.each(['retry', 'ready'] as const)('the lightbox offers Retry at once for "%s" without bytes', async (outcome) => {
  const { view, clock } = await showPicture(outcome, 'opened')
  expect([view.get().state, clock.pendingTimers()]).toEqual(['failed', 0])
})

test('a file follows a download of another view, and one that waits for its key goes on by itself', async () => {
  const { client, progress, files, stored, outcomes, keys } = playedMedia()
  outcomes.set('locked', { outcome: 'need-key' })
  const show = (id: string) => {
    const item = new StreamedItem(client, () => described(id), 'ann')
    item.start()
    return item.view.get
  }
  // 'shared' has no outcome and so doesn't download by itself; 'locked' has one, downloads at once
  // and ends up waiting for its key.
  const [shared, locked] = [show('shared'), show('locked')]
  await settle()
  // A fraction above 1 is held to 100 percent. The state stays 'idle', because this view didn't
  // start the download.
  progress.set('shared', 1.4)
  files.notify()
  expect([shared(), locked().state]).toEqual([{ state: 'idle', pct: 100 }, 'waiting-key'])

  stored.set('shared', new Blob()).set('locked', new Blob())
  // Progress that is gone means that the download ended. The item then finds its file in the store
  // and turns 'ready' without a load of its own.
  progress.clear()
  files.notify()
  keys.notify(null)
  await settle()
  expect([shared().state, locked().state]).toEqual(['ready', 'ready'])
})

test('a file that was cleared from this device is downloaded again before it is saved', async () => {
  const exportLocalFile = vi.fn(async () => true)
  // Without this override the outcomes set below would also allow a download unasked, and
  // `fetched` should hold only those that saving caused.
  const { client, stored, outcomes, fetched } = playedMedia({ exportLocalFile, shouldAutoDownloadFile: () => false })
  const item = new StreamedItem(client, () => described('a'), 'ann')
  stored.set('a', new Blob())
  item.start()
  await settle()
  stored.clear()
  // Nothing tells the view that the store was cleared, which is why saving must ask the store and
  // not rely on 'ready'.
  expect(item.view.get().state).toBe('ready')

  outcomes.set('a', { outcome: 'expired' })
  expect([await item.saveCopy('a.png'), item.view.get().state]).toEqual([false, 'expired'])
  outcomes.set('a', { outcome: 'ready' })
  expect([await item.saveCopy('a.png'), fetched]).toEqual([true, ['a', 'a']])
  expect(exportLocalFile.mock.calls).toEqual([['a', 'a.png']])
})

test('a stored file is read in slices that the store allows, and a short one is refused', async () => {
  const MIB = 2 ** 20
  // The file ends at 17 MiB though 20 are described: the third read asks for 16 to 20 and gets 1
  // MiB instead of 4.
  const read = vi.fn(async (start: number, end: number) => new Uint8Array(Math.min(end, 17 * MIB) - start))
  const reading = storedBlobUrl({ fileSource: () => ({ size: 0, read }) }, described('a', { bytes: 20 * MIB }), 'ann')
  await expect(reading).rejects.toThrow()
  expect(read.mock.calls.map(([start, end]) => (end - start) / MIB)).toEqual([8, 8, 4])
})

test('a video that starts by itself never closes another; one that was asked for does', async () => {
  // The shared slot is what lets one video know of the other.
  const slot: VideoSlot = { holder: null }
  const [first, second] = [new OpenedVideo(slot, async () => 'blob:1'), new OpenedVideo(slot, async () => 'blob:2')]
  const sources = () => [first.view.get().src, second.view.get().src]
  first.openIfFree()
  second.openIfFree()
  await settle()
  expect(sources()).toEqual(['blob:1', null])
  await second.open()
  expect(sources()).toEqual([null, 'blob:2'])
})

test('a video that nobody can judge waits for a tap, and is read only once until then', async () => {
  // Null means that the reader can't approve the video unasked. The first look gets that answer,
  // and the second must not read the file again.
  const read = vi.fn(async (_signal: AbortSignal, wasAskedFor: () => boolean) => (wasAskedFor() ? 'blob:1' : null))
  const video = new OpenedVideo({ holder: null }, read)
  for (let looks = 0; looks < 2; looks++) {
    video.openIfFree()
    await settle()
  }
  expect([video.view.get(), read.mock.calls.length]).toEqual([{ src: null, opening: false, failed: false }, 1])
  expect([await video.open(), video.view.get().src]).toEqual([true, 'blob:1'])
})
