/*
 * Checks how the desktop's vault is fitted to the secret sync: what the page gets without a vault,
 * which calls are turned over to the main process, and which name and address the controller uses.
 * Each test puts its own `palvorin` on the global object, and the hook under test joins both
 * halves as an app would.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { JOIN_TOKEN } from '../../../shared/server.ts'
import { desktopSecretHost, useDesktopSecrets } from './desktop-host.ts'
import { playSync, SIGNED, settle } from './identity/test-sync.ts'
import { useSecretSync } from './sync.ts'

const useOnDesktop = (serverUrl: string) => useSecretSync({ send: () => true, ...useDesktopSecrets(serverUrl) })

// Without this, the vault stubbed by one test would still be there for the next.
afterEach(() => vi.unstubAllGlobals())

test('without a vault there is no controller', () => {
  expect(renderHook(useOnDesktop).result.current.api.get()).toEqual({ state: null, controller: null })
})

test('codes that give away keys are left to the main process', async () => {
  const secret = { approvePair: vi.fn(), restoreFromWindow: vi.fn() }
  vi.stubGlobal('palvorin', { secret })
  const host = desktopSecretHost()
  await host?.approveBegin('me', { kind: 'pair', ticket: 'ticket' })
  await host?.restoreBegin?.('me', { main: true }, 'Desk', 'desktop')
  // A typed code is refused before the vault is called, which is why `restoreFromWindow` below has
  // a single call.
  await expect(host?.restoreBegin?.('me', { code: 'CODE' }, 'Desk', 'desktop')).rejects.toThrow('main’s own window')
  expect(secret.approvePair.mock.calls).toEqual([['me', 'ticket']])
  expect(secret.restoreFromWindow.mock.calls).toEqual([['me', 'Desk', 'desktop']])
})

test('the one controller uses the computer’s cleaned name and the newest server address', async () => {
  const { host } = playSync()
  const httpPost = vi.fn(async () => ({ status: 200, body: { ok: true } }))
  host.vetoSig.mockResolvedValue(SIGNED.sig)
  // The spaces at the ends and the text-direction mark U+202E must go: the label expected below is
  // "Ada’s desk".
  vi.stubGlobal('palvorin', { secret: { ...host, httpPost }, getDeviceLabel: async () => ' Ada’s\u202e desk ' })
  const { result, rerender } = renderHook(useOnDesktop, { initialProps: 'wss://one.example' })
  // Taken before the rerender, so the later veto shows that this same controller posts to the
  // second address.
  const { controller } = result.current.api.get()
  rerender('wss://two.example')
  const self = { id: 'me', username: 'Me#0001', displayName: 'Me' }
  result.current.handle({ type: 'auth-ok', self, sessionId: 's', secretNonce: 'n', features: { secretChats: true } })
  // Signing in and reading the computer's name are both asynchronous, and `setUp` needs their
  // outcome.
  await settle()

  await controller?.setUp()
  expect(host.createIdentity).toHaveBeenCalledWith('me', 's', 'n', 'Ada’s desk', 'desktop', undefined)
  expect(await controller?.veto('reset', 1)).toBe(true)
  const body = { userId: 'me', resetId: 'reset', sig: 'sig', token: JOIN_TOKEN }
  expect(httpPost.mock.calls).toEqual([['wss://two.example', '/secret/reset-veto', body]])
  expect(result.current.api.get().state?.vault?.kind).toBe('certified')
  result.current.reset()
})
