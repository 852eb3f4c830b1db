/*
 * Takes the hook through one life: a start with stored names, a redraw under a new name and
 * sign-in, and the end of the view. The store is the one in memory, the direct face is made of
 * mocks, and the names pass through the real local storage, which is filled before the hook is
 * mounted.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { offlineMediaFace } from '../test-client.ts'
import { rememberDirectName } from './direct-names.ts'
import type { DirectFace } from './ports.ts'
import { memoryStore } from './test-store.ts'
import { type MediaTransfersOptions, useMediaTransfers } from './use-media-transfers.ts'

afterEach(() => vi.unstubAllGlobals())

test('names outlast a start but not a sign-in, and a new display name ends no transfer', () => {
  vi.stubGlobal('palvorin', { media: memoryStore().store })
  // One name with a path in it, one entry that isn't a pair and one blank name. The first is kept
  // with its slash replaced, the other two are dropped.
  localStorage.setItem('pv.directNames.v1', JSON.stringify([['a', '../plan.pdf'], 'junk', ['b', ' ']]))
  const removeHost = vi.fn()
  const installHost = vi.fn<DirectFace['installHost']>(() => removeHost)
  const views = { watchDirect: vi.fn(), wantDirect: vi.fn(), directView: vi.fn(), onDirect: vi.fn() }
  const options: MediaTransfersOptions = {
    media: offlineMediaFace(),
    direct: { ...views, installHost, setDirectAutoAccept: vi.fn() },
    features: { mediaDirect: true },
    serverUrl: 'wss://a',
    selfId: 'me',
    selfName: 'Ada',
    isFriend: () => true,
    autoDownload: true,
    authEpoch: 0,
  }
  const { result, rerender, unmount } = renderHook(useMediaTransfers, { initialProps: options })
  const client = result.current
  expect([client.directOn, client.directName('a'), client.directName('b')]).toEqual([true, '.._plan.pdf', null])
  rememberDirectName('c', 'cat.png')
  expect(localStorage.getItem('pv.directNames.v1')).toBe('[["a",".._plan.pdf"],["c","cat.png"]]')

  rerender({ ...options, selfName: 'Bea', authEpoch: 1 })
  expect(result.current).toBe(client)
  expect([client.directName('a'), localStorage.getItem('pv.directNames.v1')]).toEqual([null, null])
  // Installed once, although the name changed: the host asks for it at each call and so gets the
  // new one.
  expect(installHost.mock.calls.map(([host]) => host.selfName())).toEqual(['Bea'])
  unmount()
  expect(removeHost).toHaveBeenCalledOnce()
})
