/*
 * Runs the device pane on played devices and a played main process, and checks which captures are
 * live after each step. The first test goes through the ways a test can end: another device or
 * noise mode, suspension, a hidden window and unmounting. The second covers devices that fail to
 * open.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CH } from '../../../../../bridge/channels.ts'
import { createCallMedia } from '../../../../domains/calls/capture/index.ts'
import { device, playDevices, settle } from '../../../../domains/calls/devices/test-devices.ts'
import { playMain } from '../../../../test-bridge.ts'
import { VoiceDeviceSettings } from './VoiceDeviceSettings.tsx'

// Replaces the level meter with one that never reports and whose cleanup does nothing, so no real
// audio processing is needed.
vi.mock('../../../../domains/calls/sound/level.ts', () => ({ watchMicLevel: () => () => {} }))

async function open() {
  const [played, main] = [playDevices(), playMain()]
  // The setter is stubbed so that the camera preview can be given a played stream.
  vi.spyOn(HTMLMediaElement.prototype, 'srcObject', 'set').mockReturnValue()
  const { voice } = createCallMedia({ mesh: () => null, warn() {}, cue() {} })
  const pane = (suspended: boolean) => <VoiceDeviceSettings voice={voice} suspended={suspended} afterDevices={null} />
  const { rerender, unmount } = render(pane(false))
  // Plugs in the headset so that `usb` is an option the microphone picker can change to.
  await act(() => played.plug(device('audioinput', 'usb', 'Headset')))
  const hideWindow = (hidden: boolean) => act(() => main.push(CH.win.hidden, hidden))
  return { played, unmount, hideWindow, suspend: (suspended: boolean) => rerender(pane(suspended)) }
}

async function click(name: string, role = 'button') {
  fireEvent.click(screen.getByRole(role, { name }))
  // Opening a device is asynchronous, so its result has to arrive inside `act` before anything is
  // checked.
  await act(settle)
}

test('a device is open only during its test, which follows the picker', async () => {
  const { played, suspend, hideWindow, unmount } = await open()
  expect(played.asked).toEqual([])
  await click('Test microphone')
  fireEvent.change(screen.getByRole('combobox', { name: 'Microphone' }), { target: { value: 'usb' } })
  await act(settle)
  // Only `usb` may be live here: the default microphone, opened first, must have been released
  // when the picker changed.
  expect(played.live()).toEqual(['usb'])
  await click('Off', 'radio')
  expect(played.live()).toEqual([])

  await click('Test microphone')
  await click('Test camera')
  expect(played.live()).toEqual(['usb', 'default'])
  // Suspending and resuming at once must still end both tests, and neither may start again
  // afterwards.
  suspend(true)
  suspend(false)
  await act(settle)
  expect(played.live()).toEqual([])

  await click('Test camera')
  expect(played.live()).toEqual(['default'])
  hideWindow(true)
  hideWindow(false)
  await act(settle)
  expect(played.live()).toEqual([])

  // Holds the opening back until the pane is unmounted. The capture that arrives afterwards has no
  // component left to use it and must still be stopped.
  const release = played.hold('default')
  await click('Test camera')
  unmount()
  await release()
  expect(played.live()).toEqual([])
})

test('a test that cannot open says so, and the camera’s turns itself off', async () => {
  const { played } = await open()
  played.failing.default = 'NotReadableError'
  await click('Test microphone')
  await click('Test camera')
  screen.getByText('Couldn’t open that microphone.')
  screen.getByText('Couldn’t open that camera.')
  played.failing = {}
  // Finding the button under the name "Test camera" again shows that the failed test turned itself
  // off. The new attempt must also clear the old message.
  await click('Test camera')
  expect(screen.queryByText('Couldn’t open that camera.')).toBeNull()
})
