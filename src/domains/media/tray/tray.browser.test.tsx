/*
 * Drives the composer's tray in a real browser, with pictures and a video that are really decoded.
 * Each test opens one or more views through `open` and acts on them as a composer would. What is
 * staged or being sent lives in shared stores outside the views, so two views can affect each
 * other, work can finish after its view is gone, and the stores must be emptied between tests.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { isolate } from '../../../../shared/bidi.ts'
import { useForgetAtSignOut } from '../../../ground/state/private-memory.ts'
import { testPicture, testVideo } from '../prepare/test-files.ts'
import { prepareNote } from '../transport/prepare.ts'
import { disposeAllTrays, trayCache } from './shelves.ts'
import type { FileHashing, MediaComposerOptions } from './types.ts'
import { useComposerIdentityReset, useMediaComposer } from './use-media-composer.ts'

const HASHING: FileHashing = { hash: async () => 'hash' }
const NO_NOTES = { voice: false, video: false }

/**
 * The size is only claimed: the content stays one byte, so a file of 300 MiB costs no memory.
 */
const file = (name: string, type = '', size = 1) =>
  Object.defineProperty(new File(['x'], name, { type }), 'size', { value: size })
const note = () => prepareNote({ kind: 'voice', mime: 'audio/webm', bytes: Uint8Array.of(1), durationMs: 900 })

function open(given: Partial<MediaComposerOptions> = {}) {
  const [toast, onOverflow] = [vi.fn(), vi.fn()]
  const base = { toast, onOverflow, cacheKey: 'dm:a', sendKey: 'dm:a', files: HASHING, videos: HASHING, direct: true }
  const options = { ...base, notes: { voice: true, video: true }, ...given }
  const { result, rerender, unmount } = renderHook(useMediaComposer, { initialProps: options })
  return {
    onOverflow,
    unmount,
    // Read anew at each call, since every redraw may replace the result.
    tray: () => result.current,
    items: () => result.current.pending.map(({ kind, name }) => `${kind} ${name}`),
    toasts: () => toast.mock.calls.map(([text]) => text),
    // Changes apply to the options given at the start, not to the previous change, so an earlier
    // change has to be repeated to stay in force.
    change: (changes: Partial<MediaComposerOptions>) => rerender({ ...options, ...changes }),
    // Waits for the preparation to end. A file that never finishes must be added through
    // `tray().addFiles` instead.
    async add(...files: File[]) {
      act(() => result.current.addFiles(files))
      await waitFor(() => expect(result.current.preparing).toBe(false))
    },
    beginSend: () => act(async () => result.current.beginSend()),
  }
}

afterEach(() => act(disposeAllTrays))

test('each file goes as what it can be', async () => {
  const t = open()
  // A small picture followed by 8 MiB of zeros: too large for a picture, but not for a file.
  const hugeGif = new File([await testPicture(4, 4), new Uint8Array(2 ** 23)], 'huge.gif', { type: 'image/gif' })
  const big = file('big.iso', '', 300 * 2 ** 20)
  const empty = file('empty', '', 0)
  await t.add(
    await testPicture(8, 8),
    await testVideo(),
    file('bad.mp4', 'video/mp4'),
    file('bad.png', 'image/png'),
    big,
    empty,
    hugeGif,
  )
  expect(t.items()).toEqual([
    'image photo.webp',
    'video clip.webm',
    'file bad.mp4',
    'image bad.png',
    'file big.iso',
    'file huge.gif',
  ])
  expect(t.tray().pending).toMatchObject([
    {},
    { prepared: { video: { w: 64, h: 48 } } },
    {},
    { status: 'error' },
    { directOnly: true },
    {},
  ])
  // Six items are staged, and the unreadable picture isn't ready.
  expect(t.tray().readyPrepared()).toHaveLength(5)
  expect(t.onOverflow.mock.calls).toEqual([[empty]])
  // Sorted, because the files are prepared at the same time and may finish in any order.
  expect(t.toasts().sort()).toEqual([
    `Couldn't read ${isolate('bad.png')}.`,
    `${isolate('huge.gif')} is too large for a picture, so it goes as a file.`,
  ])

  // The same file has no direct way in a group, so it overflows.
  const group = open({ cacheKey: 'group:g', sendKey: 'group:g' })
  await group.add(big)
  expect(group.onOverflow).toHaveBeenCalledWith(big)
})

test('ten items at most, counting the send of the other tray of the conversation', async () => {
  // The cache keys differ but the send key is the same, so each view has its own items and both
  // count the one send.
  const [home, call] = [open(), open({ cacheKey: 'dm:a:call' })]
  await home.add(file('1'), file('2'), file('3'))
  const job = await home.beginSend()
  act(() => job.report(0.456))
  await call.add(...Array.from({ length: 9 }, (_, at) => file(`${at}`)))
  // Three items are being sent, so seven of the nine find a place. Progress is cut to whole
  // hundredths: 0.456 becomes 0.45.
  expect([call.items().length, call.tray().inflight?.progress]).toEqual([7, 0.45])
  expect(call.toasts()).toEqual(['You can attach up to 10 files at once.'])
  expect(call.tray().stageNote(await note())).toBe('full')
})

test('a stopped send puts its items back in front; a successful one forgets the retention pick', async () => {
  const t = open()
  await t.add(file('first'))
  act(() => t.tray().setRetentionOverride('1d'))
  const job = await t.beginSend()
  await t.add(file('second'))
  t.tray().cancelSend()
  // `cancelSend` has aborted the signal, so this passes false, and the item returns in front of
  // the one staged meanwhile.
  act(() => job.finish(!job.signal.aborted))
  expect([t.items(), t.tray().retentionOverride]).toEqual([['file first', 'file second'], '1d'])
  const again = await t.beginSend()
  act(() => again.finish(true))
  // The emptied tray leaves no key behind, not even with an empty list.
  expect([trayCache.get(), t.tray().retentionOverride, t.tray().inflight]).toEqual([{}, undefined, null])
})

test('clearing empties the tray and forgets the pick, but stops no send', async () => {
  const t = open()
  await t.add(file('sent'))
  const job = await t.beginSend()
  await t.add(file('staged'))
  act(() => t.tray().setRetentionOverride('1d'))
  act(() => t.tray().clear())
  expect([t.items(), t.tray().retentionOverride, job.signal.aborted]).toEqual([[], undefined, false])
})

test('leaving keeps what is ready and drops what is not; a failed send and a late note find their way back', async () => {
  // The hash of "slow" never arrives, so that item is still being prepared when the view goes
  // away.
  const hash = vi.fn<FileHashing['hash']>(async ({ name }) => (name === 'slow' ? new Promise(() => {}) : 'hash'))
  const t = open({ files: { hash } })
  await t.add(file('sent'))
  const job = await t.beginSend()
  await t.add(file('ready'))
  act(() => t.tray().addFiles([file('slow')]))
  t.unmount()
  // Both calls come after the unmount. They reach the shared store, where the next view with the
  // same cache key finds the items.
  job.finish(false)
  t.tray().stageNote(await note())
  expect(hash.mock.lastCall?.[1].aborted).toBe(true)
  expect(open().items()).toEqual(['file sent', 'file ready', 'voice Voice message.webm'])
})

test('kinds that are switched off leave the tray, also when they come back from a send', async () => {
  const t = open()
  await t.add(file('sent'))
  const job = await t.beginSend()
  await t.add(await testVideo(), file('other'))
  await act(async () => t.tray().stageNote(await note()))
  // Files are still allowed, so the video becomes one and loses its poster and its look.
  t.change({ videos: undefined })
  expect(t.tray().pending[0]).toMatchObject({ kind: 'file', previewUrl: '', prepared: { video: undefined } })
  // The "2 files" of the message below are the former video and "other". The sent item is refused
  // separately, when it comes back.
  t.change({ videos: undefined, files: undefined, notes: NO_NOTES })
  act(() => job.finish(false))
  expect(t.items()).toEqual([])
  expect(t.toasts()).toEqual([
    "2 files were removed — files can't be attached right now.",
    'A recorded note was removed — notes can’t be sent right now.',
    "Files were removed — they can't be attached right now.",
  ])
})

test('nothing staged under one sign-in reaches the next', async () => {
  const root = renderHook(
    (selfId) => {
      useForgetAtSignOut(selfId)
      useComposerIdentityReset(selfId)
    },
    { initialProps: 'ann' },
  )
  const t = open()
  await t.add(file('sent'))
  const job = await t.beginSend()
  await t.add(await testPicture(8, 8))
  // Kept to show at the end that the preview was revoked: fetching a revoked address fails.
  const preview = t.tray().pending[0]?.previewUrl ?? ''
  t.unmount()
  root.rerender('bob')
  // A failed send normally returns its items. Here the sign-in has changed since it began, so the
  // tray stays empty, and the late note is dropped too.
  job.finish(false)
  expect([job.signal.aborted, t.tray().stageNote(await note()), trayCache.get()]).toEqual([true, 'dropped', {}])
  await expect(fetch(preview)).rejects.toThrow()
})
