import { expect, onTestFinished, test, vi } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { type AppPrefs, loadPrefs, savePrefs } from '../../../ground/prefs/index.ts'
import { device, playDevices, playSenders, settle } from '../devices/test-devices.ts'
import type { CreateSuppressor } from '../noise/suppression.ts'
import { createCallMedia } from './call-media.ts'
import { newStallState, stepStall } from './stall.ts'

function setUp(prefs: AppPrefs = {}) {
  savePrefs({ nsMode: 'off', micId: 'usb', camId: 'cam', ...prefs })
  const played = playDevices()
  const { sent, senders } = playSenders()
  const clock = manualClock()
  const warnings: string[] = []
  const cues: string[] = []
  const createSuppressor = vi.fn<CreateSuppressor>(async () => {
    const [track] = (
      await navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: 'engine' } } })
    ).getTracks()
    if (!track) throw new Error('no track')
    return { track, stop: () => track.stop() }
  })
  const media = createCallMedia({
    mesh: () => senders,
    warn: (text) => warnings.push(text),
    cue: (name) => cues.push(name),
    clock,
    createSuppressor,
  })
  onTestFinished(media.start())
  const pass = async (ms = 0) => {
    await settle()
    clock.advance(ms)
    await settle()
  }
  const join = () => {
    media.open()
    return pass()
  }
  const unplug = () => {
    played.opened.at(-1)?.unplug()
    return pass()
  }
  return { played, sent, clock, warnings, cues, createSuppressor, media, voice: media.voice.get(), pass, join, unplug }
}

test('without a microphone the call listens only, until one is picked', async () => {
  const { played, media, join, voice, pass, sent } = setUp({ micId: '' })
  played.failing.default = 'NotFoundError'
  await join()
  const notice = "No microphone found — others won't hear you (listen-only · NotFoundError)."
  expect(media.state.get()).toMatchObject({ settled: true, notice, micTrack: null })
  voice.onMic('usb')
  await pass()
  expect(media.state.get().notice).toBeNull()
  expect(sent.mic).toMatchObject({ deviceId: 'usb', enabled: true })
})

test('hanging up ends every capture, also those that are still opening', async () => {
  const { played, media, join, voice, warnings, clock } = setUp()
  await join()
  await media.enableCamera()
  const late = [played.hold('mic2'), played.hold('cam2'), played.hold('mic3')]
  voice.onMic('mic2')
  voice.onCamera('cam2')
  await settle()
  media.close()
  voice.onMic('mic3')
  media.open()
  media.close()
  for (const release of late) await release()
  expect(played.opened).toHaveLength(5)
  expect(played.live()).toEqual([])
  expect(played.opened.filter(({ onended }) => onended)).toEqual([])
  expect(media.state.get()).toMatchObject({ stream: null, settled: false, camOn: false })
  expect([warnings, clock.pendingTimers()]).toEqual([[], 0])
})

test('deafening mutes, and undeafening returns to what was before', async () => {
  const { media, join, cues, sent } = setUp()
  await join()
  const heard = (['toggleDeafen', 'toggleDeafen', 'toggleMic', 'toggleDeafen', 'toggleDeafen'] as const).map((act) => {
    media[act]()
    return sent.mic?.enabled
  })
  expect(heard).toEqual([false, true, false, false, false])
  media.toggleDeafen()
  media.toggleMic()
  expect(media.state.get()).toMatchObject({ micOn: true, deafened: false })
  expect(cues.slice(-2)).toEqual(['deafen', 'undeafen'])
  media.setTransmitting(false)
  expect(sent.mic?.enabled).toBe(false)
})

test('a microphone that was switched off for the person stays off when they undeafen', async () => {
  const { media, join } = setUp()
  await join()
  media.toggleDeafen()
  media.switchMicOff()
  media.toggleDeafen()
  expect(media.state.get()).toMatchObject({ micOn: false, deafened: false })
  media.toggleMic()
  expect(media.state.get().micOn).toBe(true)
})

test('a microphone that ends is reopened, but not for the fourth time in ten seconds', async () => {
  const { join, unplug, warnings, sent, played, pass } = setUp()
  await join()
  await unplug()
  await pass(10_000)
  await unplug()
  played.failing.usb = 'NotFoundError'
  await unplug()
  await unplug()
  expect(sent.mic).toMatchObject({ deviceId: 'default', readyState: 'live' })
  await unplug()
  expect(warnings.map((text) => text.split(' — ')[1])).toEqual([
    'reconnected.',
    'reconnected.',
    'switched to the default one.',
    'switched to the default one.',
    'pick one in Audio settings, or leave and rejoin.',
  ])
  expect([sent.mic, played.live()]).toEqual([null, []])
})

test('of two quick picks the second counts; if it fails, the picker shows the microphone that is live', async () => {
  const { join, voice, played, warnings, pass } = setUp()
  await join()
  const release = played.hold('slow')
  played.failing.taken = 'NotReadableError'
  voice.onMic('slow')
  voice.onMic('taken')
  await pass()
  await release()
  expect([played.live(), loadPrefs().micId]).toEqual([['usb'], 'usb'])
  expect(warnings).toEqual(["Couldn't open that microphone — another app may be using it. Keeping the previous one."])
})

test('a microphone picked while the join is opening another one takes over', async () => {
  const { join, voice, played, sent } = setUp()
  const release = played.hold('usb')
  await join()
  voice.onMic('headset')
  await release()
  expect(played.live()).toEqual(['headset'])
  expect(sent.mic).toMatchObject({ deviceId: 'headset' })
})

test('devices that were missing at the start are used again when they return under new ids', async () => {
  const { join, media, played, warnings } = setUp()
  await played.plug(device('audioinput', 'usb', 'Mic'), device('videoinput', 'cam', 'Webcam'))
  await played.plug()
  played.failing = { usb: 'OverconstrainedError', cam: 'OverconstrainedError' }
  await join()
  for (const act of [media.enableCamera, media.disableCamera, media.enableCamera]) await act()
  await played.plug(device('audioinput', 'usb2', '2- Mic'), device('videoinput', 'cam2', '2- Webcam'))
  expect(played.live().sort()).toEqual(['cam2', 'usb2'])
  expect(warnings.sort()).toEqual([
    'Your camera is back — using it again.',
    'Your chosen camera wasn’t found — using the default one for this call.',
    'Your chosen microphone wasn’t found — using the default one for this call.',
    'Your microphone is back — using it again.',
  ])
})

test.each([
  ['on, on', ['usb', 'cam']],
  ['on, off', ['usb']],
  ['on, off, on', ['usb', 'cam']],
])('the camera asked to be %s within one start ends as last asked', async (wishes, live) => {
  const { join, media, played, sent } = setUp()
  await join()
  const release = played.hold('cam')
  for (const wish of wishes.split(', ')) void (wish === 'on' ? media.enableCamera() : media.disableCamera())
  await release()
  expect(played.live()).toEqual(live)
  expect([media.state.get().camOn, sent.camera !== null]).toEqual([live.length === 2, live.length === 2])
})

test('a camera that was turned on while the microphone opened comes on after it, and not in the next call', async () => {
  const { played, media, pass } = setUp()
  for (const hangsUp of [true, false]) {
    const release = played.hold('usb')
    media.open()
    media.toggleCam()
    if (hangsUp) media.close()
    await release()
    await pass()
    expect(media.state.get().camOn).toBe(!hangsUp)
  }
})

test.each([
  ['takes over from it', {}, 'cam2'],
  ['and fails leaves it chosen', { cam2: 'NotReadableError' }, 'cam'],
])('a camera picked while another starts %s', async (_, failing, id) => {
  const { join, media, played, voice, pass, sent } = setUp()
  await join()
  Object.assign(played.failing, failing)
  const release = played.hold('cam')
  void media.enableCamera()
  voice.onCamera('cam2')
  await release()
  await pass()
  expect([played.live(), loadPrefs().camId]).toEqual([['usb', id], id])
  expect(sent.camera).toMatchObject({ deviceId: id })
})

test('a failed camera switch keeps the camera; unplugging turns it off', async () => {
  const { join, media, played, voice, pass, unplug, warnings, sent } = setUp()
  await join()
  await media.enableCamera()
  played.failing.gone = 'NotFoundError'
  voice.onCamera('gone')
  await pass()
  expect([played.live(), loadPrefs().camId]).toEqual([['usb', 'cam'], 'cam'])
  await unplug()
  expect([media.state.get().camOn, sent.camera]).toEqual([false, null])
  expect(warnings).toEqual([
    'That camera is no longer available — keeping the previous one.',
    'Your camera disconnected — turned it off.',
  ])
})

test('a camera that keeps freezing is restarted with growing pauses, and turned off at the fourth stall', async () => {
  const { join, media, played, pass, warnings } = setUp()
  await join()
  await media.enableCamera()
  const changesAt: number[] = []
  for (let second = 1; second < 70; second++) {
    const before = media.state.get().cameraTrack
    const stats = played.opened.at(-1)?.stats
    if (stats && stats.totalFrames < 2) stats.totalFrames++
    await pass(1000)
    if (media.state.get().cameraTrack !== before) changesAt.push(second)
  }
  expect(changesAt).toEqual([6, 16, 46, 52])
  expect(played.live()).toEqual(['usb'])
  expect(warnings).toEqual(['Your camera keeps freezing — turned it off. Try another USB port or camera.'])
})

test('a stall during a camera switch restarts nothing', async () => {
  const { join, media, played, pass, voice } = setUp()
  await join()
  await media.enableCamera()
  const release = played.hold('cam2')
  voice.onCamera('cam2')
  for (let second = 0; second < 15; second++) await pass(1000)
  await release()
  expect(played.asked).toEqual(['usb', 'cam', 'cam2'])
})

test.each([
  ['a slow first frame', [0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4], false, 1000, -1],
  ['no first frame', Array<number>(11).fill(0), false, 1000, 9],
  ['samples that come late', [1, 2, 2, 2, 2], false, 60_000, 4],
  ['muted without a counter', Array<null>(6).fill(null), true, 1000, 4],
  ['muted with frames', [1, 2, 3, 4, 5, 6, 7], true, 1000, -1],
  ['unmuted without a counter', Array<null>(12).fill(null), false, 1000, -1],
])('the sample at which %s is a stall', (_case, counters, muted, stepMs, stalledAt) => {
  let state = newStallState(0)
  const found = counters.findIndex((frames, at) => {
    const next = stepStall(state, { now: (at + 1) * stepMs, frames, muted })
    state = next.state
    return next.verdict.stalled
  })
  expect(found).toBe(stalledAt)
})

test('in "strong" a new microphone is heard at once, and through the engine when that is ready', async () => {
  const { join, pass, voice, sent, played } = setUp({ nsMode: 'rnnoise' })
  expect(loadPrefs().nsMode).toBe('strong')
  await join()
  await pass(200)
  expect(sent.mic).toMatchObject({ deviceId: 'engine' })
  voice.onMic('headset')
  await pass()
  expect(sent.mic).toMatchObject({ deviceId: 'headset', readyState: 'live' })

  const release = played.hold('engine')
  await pass(200)
  voice.onNsMode('off')
  await release()
  expect(sent.mic).toMatchObject({ deviceId: 'headset' })
  expect(played.live()).toEqual(['headset'])
})

test('an engine that cannot start leaves the raw microphone, with one warning', async () => {
  const { join, pass, sent, warnings, createSuppressor } = setUp({ nsMode: 'strong' })
  createSuppressor.mockRejectedValue(new Error('no model'))
  await join()
  await pass(200)
  expect(sent.mic).toMatchObject({ deviceId: 'usb', readyState: 'live' })
  expect(warnings).toEqual(['Noise suppression could not start — using your standard mic.'])
})

test('a tier with other capture flags reopens the microphone once, even if the device ignores them', async () => {
  const { join, pass, voice, played, sent } = setUp({ nsMode: 'standard' })
  played.forcedSuppression = true
  await join()
  voice.onNsMode('off')
  for (let round = 0; round < 3; round++) await pass()
  expect(played.asked).toEqual(['usb', 'usb'])
  expect(sent.mic?.readyState).toBe('live')
})
