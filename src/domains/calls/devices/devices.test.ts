/*
 * Checks how a saved device is followed when its id changes, how the device list is published and
 * shown, and what opening a microphone falls back to. The played devices take the browser's place,
 * and each plug gives the complete new list, so a device left out of it is gone. The helper follow
 * starts a selection from a saved microphone and stops it when the test ends.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadPrefs, savePrefs } from '../../../ground/prefs/index.ts'
import { classifyDeviceOpenError } from './failures.ts'
import { deviceOptions, mediaDevices } from './media-devices.ts'
import { openCallMic } from './open.ts'
import { createDeviceSelection } from './selection.ts'
import { device, playDevices } from './test-devices.ts'
import { normalizeDeviceLabel } from './traits.ts'

const mic = (id: string, label: string) => device('audioinput', id, label)

function follow(micId: string) {
  const played = playDevices()
  // Saved before the selection is made, so that it starts out with this microphone.
  savePrefs({ micId })
  const moved = vi.fn()
  const selection = createDeviceSelection(moved)
  // start returns its own stop, which runs even when the test fails, so no selection listens on
  // into the next test.
  onTestFinished(selection.start())
  return { ...played, selection, moved }
}

// Case, extra spaces and a number such as '2- ' don't count in a comparison, but the '2-' of
// '2-channel' belongs to the name and stays.
test.each([
  ['Microphone (2- USB Audio Device)', 'microphone (usb audio device)'],
  ['microphone  (USB Audio Device) ', 'microphone (usb audio device)'],
  ['3- Webcam', 'webcam'],
  ['Mic (2-channel)', 'mic (2-channel)'],
])('the label "%s" is compared as "%s"', (label, name) => expect(normalizeDeviceLabel(label)).toBe(name))

test('a saved device that returns under a new id is chosen again, and announced once', async () => {
  const { plug, moved } = follow('old')
  await plug(mic('old', 'Mic (USB)'), mic('inner', 'Array'))
  // The device being away is no reason to drop the choice, so the saved id stays 'old'.
  await plug(mic('inner', 'Array'))
  expect(loadPrefs().micId).toBe('old')
  // Both new entries have the saved name once '2- ' is ignored. The alias 'default' is passed over
  // and 'new' is taken.
  await plug(mic('default', 'Mic (2- USB)'), mic('new', 'Mic (2- USB)'), mic('inner', 'Array'))
  expect(moved.mock.calls).toEqual([[{ kind: 'mic', from: 'old', to: 'new' }]])
  expect(loadPrefs()).toMatchObject({ micId: 'new', deviceTraits: { mic: [{ id: 'new' }, { id: 'old' }] } })
})

// In each case the name can't tell which device was meant, so the saved id stays as it is.
test.each([
  ['its name once stood for two devices', 'a', [mic('a', 'Twin'), mic('b', 'Twin')], [mic('b', 'Twin')]],
  ['two devices have its name now', 'a', [mic('a', 'Twin')], [mic('b', 'Twin'), mic('c', 'Twin')]],
  ['it had no label', 'a', [mic('a', '')], [mic('b', '')]],
  ['it is an alias', 'default', [mic('default', 'Mic')], [mic('b', 'Mic')]],
])('no device takes the saved one’s place when %s', async (_why, saved, before, after) => {
  const { plug, selection } = follow(saved)
  await plug(...before)
  await plug(...after)
  expect(selection.get().micId).toBe(saved)
})

test('the history keeps the last four picks, each once', async () => {
  const { plug, selection } = follow('a')
  await plug(...[...'abcde'].map((id) => mic(id, `Mic ${id}`)))
  // Starting from a, the picks b, c, d, e and c again give c, e, d, b. The second c moves to the
  // front, and a drops off as the fifth.
  for (const micId of 'bcdec') selection.choose({ micId })
  expect(loadPrefs().deviceTraits?.mic.map(({ id }) => id)).toEqual(['c', 'e', 'd', 'b'])
})

test('only a real change of the devices is published, and nothing is kept for nobody', async () => {
  const { plug } = playDevices()
  const listener = vi.fn()
  const stop = mediaDevices.subscribe(listener)
  // The second list equals the first and is not published; the new label is, which makes two
  // calls.
  for (const label of ['Mic', 'Mic', 'Renamed']) await plug(mic('a', label))
  expect(listener).toHaveBeenCalledTimes(2)
  stop()
  await plug(mic('b', 'Mic'))
  // With the last listener gone the list is empty, and a device plugged in later doesn't fill it.
  expect(mediaDevices.get().mics).toEqual([])
})

test('a picker lists the saved device as not connected, once devices are known', () => {
  const labels = (devices: Parameters<typeof deviceOptions>[0]) =>
    deviceOptions(devices, 'Microphone', 'gone').map(({ label }) => label)
  // An empty list may only mean that devices aren't known yet, so nothing is called disconnected.
  expect(labels([])).toEqual(['Default'])
  // The device without a label goes by the given word, and the saved id 'gone' matches none, so it
  // gets an entry of its own.
  expect(labels([mic('a', '')])).toEqual(['Default', 'Microphone', 'Saved microphone (not connected)'])
})

// A missing device leads to a try with the default one, and the reason is kept. A blocked one ends
// the attempt at once. When both fail, the default's failure is the one reported.
test.each([
  [{ usb: 'OverconstrainedError' }, ['usb', 'default'], { fellBackBecause: 'missing' }],
  [{ usb: 'NotAllowedError' }, ['usb'], { stream: null, failure: 'blocked' }],
  [
    { usb: 'NotReadableError', default: 'NotFoundError' },
    ['usb', 'default'],
    { stream: null, failure: 'missing', errorName: 'NotFoundError' },
  ],
])('opening with the failures %o tries %o', async (failing, asked, result) => {
  // Assigns onto the played object itself, so the fake devices see which ids fail and with what
  // error name.
  const played = Object.assign(playDevices(), { failing })
  expect(await openCallMic('usb', 'off', () => false)).toMatchObject(result)
  expect(played.asked).toEqual(asked)
})

test('a failure that is no error has no class of its own', () => {
  // The text is a known error name, but a bare string is not read as one.
  expect(classifyDeviceOpenError('NotFoundError')).toBe('other')
})
