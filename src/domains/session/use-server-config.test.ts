/*
 * Plays the main process to check which server address the page settles on, from a saved address,
 * the environment and the built-in one. `start` holds back the environment's answer, so each test
 * decides what happens before it arrives. The recorded calls show that nothing goes out for an
 * address that was never in use.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { SIGNALING_URL } from '../../../shared/server.ts'
import { loadPrefs, savePrefs, serverPictureUrl } from '../../ground/prefs/index.ts'
import { playMain } from '../../test-bridge.ts'
import { useAuth } from './use-auth.ts'
import { useServerConfig } from './use-server-config.ts'

const LOCAL = 'ws://10.0.0.5:7000'
const OTHER = 'wss://other.example:8443/gateway'

/**
 * `useAuth` runs on the same `serverUrl`, so `checked` shows whether the login waits for the
 * address too.
 */
function start() {
  const main = playMain()
  const override = main.hold(CH.system.getSignalingUrl)
  const { result } = renderHook(() => {
    const config = useServerConfig()
    return { ...config, checked: useAuth(config.serverUrl).checked }
  })
  return { main, result, answer: (address: string | null) => act(async () => override(address)) }
}

test('nothing is decided or sent for the built-in server while the environment may name another', async () => {
  const { main, result, answer } = start()
  await act(async () => {})
  expect(result.current).toMatchObject({ serverUrl: null, checked: false })
  await answer(LOCAL)
  expect(result.current).toMatchObject({ serverUrl: LOCAL, inviteBase: 'http://10.0.0.5:7000', checked: true })
  // Exactly one call: had the built-in address been used in the meantime, it would be listed
  // first.
  expect(main.calls(CH.update.setServer)).toEqual([[LOCAL]])
  expect(main.calls(CH.auth.getToken)).toEqual([[LOCAL]])
  // Going from no address to the first one is not a switch, so there are no files to clear.
  expect(main.calls(CH.media.partialClear)).toEqual([])
})

// No address at all, an unencrypted one on a public host, and one with the wrong scheme.
test.each([null, 'ws://public.example', 'https://public.example'])(
  'the environment’s %s is not used',
  async (address) => {
    const { result, answer } = start()
    await answer(address)
    expect(result.current.serverUrl).toBe(SIGNALING_URL)
  },
)

test('an address saved while the environment is still being asked wins', async () => {
  const { result, answer } = start()
  // The blanks are trimmed before saving. When the environment answers later, a saved address is
  // found and `LOCAL` is dropped.
  act(() => void result.current.serverApi.onSave(` ${OTHER} `))
  await answer(LOCAL)
  expect([result.current.serverUrl, loadPrefs().server]).toEqual([OTHER, OTHER])
  // The invite base keeps the port and loses the path `/gateway`.
  expect(result.current.inviteBase).toBe('https://other.example:8443')
})

test('a saved address holds at once; only a real switch clears partly received files', async () => {
  savePrefs({ server: OTHER })
  const { main, result, answer } = start()
  expect(result.current.serverUrl).toBe(OTHER)
  expect(result.current.serverApi.onSave(OTHER)).toBeNull()
  expect(result.current.serverApi.onSave('ftp://other.example')).toMatch('must start with')
  expect(main.calls(CH.media.partialClear)).toEqual([])

  // The saved address is emptied at once, but `OTHER` stays in use until the environment answers.
  // That step to `LOCAL` is the one real switch.
  result.current.serverApi.onReset()
  await answer(LOCAL)
  expect([result.current.serverUrl, loadPrefs().server]).toEqual([LOCAL, ''])
  expect(main.calls(CH.media.partialClear)).toHaveLength(1)
  expect(serverPictureUrl('https://other.example/avatars/a.png')).toBe('http://10.0.0.5:7000/avatars/a.png')
})
