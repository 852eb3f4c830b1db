import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_NOTIFICATION_PREFS, loadNotificationPrefs } from '../../ground/prefs/index.ts'
import { audio, plugInAudio } from './test-audio.ts'
import { useNotificationPrefs } from './use-notification-prefs.ts'
import { type NotificationsOptions, useNotifications } from './use-notifications.ts'

const CALL = { roomId: 'room', from: { userId: 'ada', displayName: 'Ada' } }
const QUIET: NotificationsOptions = {
  prefs: DEFAULT_NOTIFICATION_PREFS,
  dnd: false,
  inCall: false,
  activeConversation: null,
  incomingCall: null,
  outboundRinging: false,
  activate() {},
}

beforeEach(() => {
  plugInAudio()
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

async function inBackground(options: Partial<NotificationsOptions>) {
  const system = { callToast: 'left from before a reload', setFocus: (_focused: boolean) => {} }
  const notifications = {
    isFocused: async () => false,
    onFocusChanged: (listener: typeof system.setFocus) => void Object.assign(system, { setFocus: listener }),
    showCall: ({ body }: { body: string }) => Object.assign(system, { callToast: body }),
    clearCall: () => Object.assign(system, { callToast: '' }),
  }
  vi.stubGlobal('palvorin', { notifications })
  const hook = renderHook((changes) => useNotifications({ ...QUIET, ...changes }), { initialProps: options })
  await act(async () => {})
  return { ...hook, system }
}

function soundsOn() {
  audio.played = []
  vi.advanceTimersByTime(3400)
  return audio.played.length > 0
}

test('a call rings on, without starting again, when its notification goes with the window coming forward', async () => {
  const { system, rerender, unmount } = await inBackground({ incomingCall: CALL })
  expect(system.callToast).toBe('Ada is calling…')
  audio.played = []
  act(() => system.setFocus(true))
  rerender({ incomingCall: { ...CALL }, prefs: { ...QUIET.prefs, volume: 0.1 } })
  expect([system.callToast, audio.played, soundsOn()]).toEqual(['', [], true])

  act(() => system.setFocus(false))
  unmount()
  expect([system.callToast, soundsOn()]).toEqual(['', false])
})

test.each([
  ['an incoming call while Busy', { incomingCall: CALL, dnd: true }, false],
  ['an incoming call during a call', { incomingCall: CALL, inCall: true }, false],
  ['calling out while Busy', { outboundRinging: true, inCall: true, dnd: true }, true],
  [
    'calling out with the master switch off',
    { outboundRinging: true, prefs: { ...QUIET.prefs, master: false } },
    false,
  ],
])('%s', async (_name, options, sounds) => {
  const { system } = await inBackground(options)
  expect([system.callToast, soundsOn()]).toEqual(['', sounds])
})

test('changes of preference in one breath all take effect and are stored', () => {
  const { result } = renderHook(useNotificationPrefs)
  const { set, setCategory, setInteraction, toggleMaster } = result.current
  act(() => {
    set({ volume: 0.2 })
    setCategory('dms', { sound: false })
    setInteraction('deafen', false)
    toggleMaster()
  })
  const changed = { master: false, volume: 0.2, dms: { sound: false, notify: true } }
  expect(result.current.prefs).toMatchObject({ ...changed, interaction: { deafen: false, mute: true } })
  expect(loadNotificationPrefs()).toEqual(result.current.prefs)
})
