import { expect, test, vi } from 'vitest'
import { createBridge } from '../../../../bridge/api.ts'
import { playDevices, playSenders, settle } from '../devices/test-devices.ts'
import { PcmQueue } from './pcm-queue.ts'
import { createScreenShare } from './screen-share.ts'
import { type SharedAudioSource, sharedAudioWarning } from './settings.ts'
import type { buildSharedAudio } from './shared-audio.ts'

const OPTIONS = { audio: [{ kind: 'screen' } as const], maxWidth: 1280, maxHeight: 720, maxFrameRate: 60 }

function setUp() {
  const played = playDevices()
  const { sent, senders } = playSenders()
  const registered: unknown[] = []
  window.palvorin = createBridge({
    async invoke(_channel, sourceId) {
      registered.push(sourceId)
      return { ok: true, value: sourceId !== null }
    },
    send() {},
    on() {},
    removeListener() {},
  })
  const buildSound = vi.fn<typeof buildSharedAudio>(async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: 'sound' } } })
    const [track = null] = stream.getTracks()
    return { track, failed: [], stop: async () => track?.stop() }
  })
  const warn = vi.fn()
  const share = createScreenShare({ mesh: () => senders, warn }, buildSound)
  const start = (sourceId: string) => share.confirmShare(sourceId, OPTIONS)
  return { played, sent, senders, registered, buildSound, warn, share, start }
}

test('a share sends picture and sound, and closing its window ends both', async () => {
  const { start, share, sent, played, registered } = setUp()
  await start('window:1:0')
  await settle()
  expect(share.state.get()).toMatchObject({ sharing: true, shareKind: 'window', shareControllable: true })
  expect(sent).toMatchObject({ screen: { contentHint: 'motion' }, screenAudio: { deviceId: 'sound' } })
  played.opened[0]?.unplug()
  await settle()
  expect([played.live(), sent.screen, sent.screenAudio]).toEqual([[], null, null])
  expect(played.opened.filter(({ onended }) => onended)).toEqual([])
  expect(registered).toEqual(['window:1:0', null])
})

test.each(['screen:1', 'sound'])('hanging up while "%s" opens ends it, and drops the queued share', async (slow) => {
  const { start, share, played, registered } = setUp()
  const release = played.hold(slow)
  void start('screen:1')
  void start('screen:2')
  await settle()
  share.reset()
  const before = registered.length
  await release()
  expect(played.asked).not.toContain('screen:2')
  expect([played.live(), share.state.get().sharing]).toEqual([[], false])
  // A capture that was allowed after the hang-up is reported as ended too.
  expect(registered.slice(slow === 'sound' ? -1 : before)).toEqual([null])
})

test('stopping ends the picture and control while the sound is still opening, which is then never sent', async () => {
  const { start, share, played, senders } = setUp()
  const sendSound = vi.spyOn(senders, 'setScreenAudio')
  const release = played.hold('sound')
  void start('screen:1')
  await settle()
  expect([played.live(), share.state.get().shareControllable]).toEqual([['screen:1'], true])
  void start('screen:2')
  share.toggleShare()
  expect([played.live(), share.state.get().shareControllable]).toEqual([[], false])
  await release()
  expect([played.live(), share.state.get().sharing]).toEqual([[], false])
  expect([played.asked, sendSound.mock.calls]).toEqual([['screen:1', 'sound'], [[null]]])
})

test('closing the old window during a switch leaves the new share alone', async () => {
  const { start, played, sent } = setUp()
  await start('window:1:0')
  const release = played.hold('window:2:0')
  void start('window:2:0')
  await settle()
  played.opened[0]?.unplug()
  await release()
  expect(played.live()).toEqual(['window:2:0', 'sound'])
  expect(sent.screen).toMatchObject({ deviceId: 'window:2:0' })
})

test.each([
  ['window:2:0', true],
  ['window:1:0', false],
])('changing the share of window 1 to %s ends control before the new picture is sent: %s', async (next, ends) => {
  const { start, share, senders } = setUp()
  await start('window:1:0')
  await settle()
  const seen: boolean[] = []
  share.state.subscribe(() => seen.push(share.state.get().shareControllable))
  const whenSent: boolean[] = []
  vi.spyOn(senders, 'setScreenVideo').mockImplementation(async () => {
    whenSent.push(share.state.get().shareControllable)
  })
  await start(next)
  await settle()
  expect([whenSent, seen.includes(false), seen.at(-1)]).toEqual([[!ends], ends, true])
})

test('a refused capture leaves no trace, and leaves a live share as it was', async () => {
  const { start, played, registered, share } = setUp()
  played.failing['screen:9'] = 'NotAllowedError'
  await start('screen:9')
  expect(registered).toEqual([null])
  await start('screen:1')
  await start('screen:9')
  expect(registered).toEqual([null, 'screen:1'])
  expect([share.state.get().shareSettings?.sourceId, played.live()]).toEqual(['screen:1', ['screen:1', 'sound']])
})

test('when the sound fails, the picture goes on', async () => {
  const { start, buildSound, warn, played } = setUp()
  buildSound.mockRejectedValue(new Error('no mix'))
  await start('screen:1')
  expect(played.live()).toEqual(['screen:1'])
  expect(warn.mock.calls).toEqual([["Couldn't share audio — sharing without it."]])
})

test('the warning names every source that failed', () => {
  const app = (name: string): SharedAudioSource => ({ kind: 'app', pid: 1, name })
  expect(sharedAudioWarning([app('Player')])).toBe("Couldn't capture Player's audio — sharing without it.")
  expect(sharedAudioWarning([{ kind: 'screen' }, app('A'), app('B')])).toBe(
    "Couldn't capture system audio, A's audio and B's audio — sharing without them.",
  )
})

test.each([
  [
    'two channels, then silence',
    [1, 2, 3, 4],
    2,
    [
      [1, 3, 0],
      [2, 4, 0],
    ],
  ],
  [
    'one channel on the first only',
    [1, 2],
    1,
    [
      [1, 2, 0],
      [0, 0, 0],
    ],
  ],
  [
    'the newest whole frames of a backlog',
    [...Array(41).keys()],
    2,
    [
      [30, 32, 34],
      [31, 33, 35],
    ],
  ],
])('the player plays %s', (_what, samples, channels, played) => {
  const queue = new PcmQueue(100)
  const output = [new Float32Array(3).fill(9), new Float32Array(3).fill(9)]
  queue.push({ pcm: Float32Array.from(samples), channels })
  queue.pull(output)
  expect(output.map((channel) => [...channel])).toEqual(played)
})
