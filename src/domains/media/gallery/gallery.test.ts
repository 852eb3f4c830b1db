/*
 * Tests the gallery's paging and the lightbox pager without a server. Each gallery test supplies a
 * function that answers page requests; `open` wraps it in a spy, starts the paging and returns
 * `settled`, which waits until loading is over. The pager runs in a rendered hook whose props play
 * the part of a gallery that loads and grows.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { described } from '../viewing/test-media.ts'
import { type AskForPage, createGalleryPages } from './pages.ts'
import { type OlderPictures, useLightboxPager } from './use-lightbox-pager.ts'

const item = (ts: number, kind: 'image' | 'file', count = 1) => ({
  messageId: `m${ts}`,
  fromUserId: 'ann',
  ts,
  attachments: Array.from({ length: count }, (_, at) => described(`${ts}-${at}`, { kind })),
})

function open(answer: AskForPage) {
  const ask = vi.fn(answer)
  const { gallery, start } = createGalleryPages(ask)
  start()
  const settled = () => vi.waitUntil(() => !gallery.get().loading && gallery.get())
  return { ask, settled }
}

// Each page holds 10 attachments. Pictures reach 10, 20, then 30, which passes 24 on the third
// page. Files count as no pictures, so the first page is followed by the ten automatic ones.
test.each([
  ['24 pictures are there', 'image', 3],
  ['ten older pages held none', 'file', 11],
] as const)('the gallery fills itself until %s', async (_, kind, pages) => {
  const { settled } = open(async (oldest) => ({ items: [item((oldest?.ts ?? 100) - 1, kind, 10)], hasMore: true }))
  expect((await settled()).items.map(({ ts }) => ts)).toEqual(Array.from({ length: pages }, (_, page) => 99 - page))
})

test('after a failed older page only "look further" asks again, and an empty page ends the paging', async () => {
  // One picture is too few, so the gallery asks for the second page by itself and that one fails.
  // `loadOlder` then adds no call, which leaves the count at 2.
  const { ask, settled } = open(async (oldest) => (oldest ? null : { items: [item(1, 'image')], hasMore: true }))
  const failed = await settled()
  failed.loadOlder()
  expect([failed.olderFailed, failed.errored, ask.mock.calls.length]).toEqual([true, false, 2])
  // The answer still claims more pages, but an empty older page sets `hasMore` to false.
  ask.mockResolvedValue({ items: [], hasMore: true })
  failed.lookFurther()
  expect(await settled()).toMatchObject({ olderFailed: false, hasMore: false })
})

test('the pager prefetches once near the end, and a step past the end waits for the page', () => {
  const more: OlderPictures = { hasMore: true, loading: false, failed: false, prefetch: vi.fn(), fetchMore: vi.fn() }
  const { result, rerender } = renderHook(
    ({ length, ...state }) => useLightboxPager(length, 0, { ...more, ...state }),
    {
      initialProps: { length: 4, loading: false, hasMore: true },
    },
  )
  const go = (delta: -1 | 1) => act(() => result.current.go(delta))
  go(-1)
  expect([result.current.index, vi.mocked(more.prefetch).mock.calls.length]).toEqual([0, 0])
  // With 4 pictures, the prefetch range starts at index 1. Indexes 2 and 3 don't ask again because
  // the length is unchanged.
  for (let step = 0; step < 3; step++) go(1)
  expect(more.prefetch).toHaveBeenCalledOnce()

  rerender({ length: 4, loading: true, hasMore: true })
  go(1)
  expect(result.current).toMatchObject({ index: 3, waiting: true })
  // The fifth picture completes the waiting step from 3 to 4. The list is now closed, so the next
  // step wraps to 0.
  rerender({ length: 5, loading: false, hasMore: false })
  expect(result.current).toMatchObject({ index: 4, waiting: false })
  go(1)
  expect(result.current.index).toBe(0)
})
