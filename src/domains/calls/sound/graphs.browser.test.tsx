// What only a real audio graph shows.
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createBridge } from '../../../../bridge/api.ts'
import { createCallMedia } from '../capture/call-media.ts'
import { playSenders } from '../devices/test-devices.ts'
import { ENGINES } from '../noise/engines.ts'
import { NS_TIERS } from '../noise/modes.ts'
import { createNoiseSuppressor } from '../noise/suppressor.ts'
import { buildSharedAudio } from '../share/shared-audio.ts'
import { sourceOf } from './graph.ts'
import { createAudioMonitor } from './monitor.ts'
import { createAudioSink } from './sink.ts'

/**
 * The generators, the meters and the pushed captures all count frames at this rate, so frame
 * numbers and frequency bins agree between them.
 */
const RATE = 48_000
let context: AudioContext

beforeAll(async () => {
  await userEvent.click(document.body) // sound starts only after a gesture
  context = new AudioContext({ sampleRate: RATE })
})

const sine = (hz: number, at: number) => Math.sin((2 * Math.PI * hz * at) / RATE)
const tone = (at: number) => 0.2 * sine(440, at)
const noise = () => 0.2 * (Math.random() - 0.5)

/** Vowels: a gliding pitch whose harmonics follow two moving resonances, in syllables. */
function voice(at: number) {
  const time = at / RATE
  // The second term bends the phase, and its slope adds at most 12 · 1.5 = 18 Hz, so the pitch
  // glides between 122 and 158 Hz.
  const phase = 2 * Math.PI * 140 * time + 12 * Math.sin(2 * Math.PI * 1.5 * time)
  const mouth = Math.sin(2 * Math.PI * time)
  // A resonance weighs 1 at its centre and half as much 120 Hz away from it.
  const near = (hz: number, centre: number) => 1 / (1 + ((hz - centre) / 120) ** 2)
  let sum = 0
  for (let n = 1; n < 25; n++) {
    sum += Math.sin(n * phase) * (0.6 / n + near(140 * n, 550 + 200 * mouth) + near(140 * n, 1500 - 400 * mouth) / 2)
  }
  // The last factor falls to zero three times a second, which cuts the sound into syllables.
  return 0.1 * sum * Math.abs(Math.sin(3 * Math.PI * time))
}

function trackOf(sampleAt: (at: number) => number): MediaStreamTrack {
  // Two seconds hold whole periods of both the tone (880) and the voice (three glides, two mouth
  // movements, six syllables), so the loop has no jump at its seam.
  const buffer = new AudioBuffer({ length: 2 * RATE, sampleRate: RATE })
  buffer.copyToChannel(
    Float32Array.from({ length: buffer.length }, (_, at) => sampleAt(at)),
    0,
  )
  const source = new AudioBufferSourceNode(context, { buffer, loop: true })
  const destination = new MediaStreamAudioDestinationNode(context)
  source.connect(destination)
  source.start()
  onTestFinished(() => source.stop())
  return firstTrack(destination.stream)
}

function firstTrack(stream: unknown): MediaStreamTrack {
  const track = stream instanceof MediaStream && stream.getAudioTracks()[0]
  if (!track) throw new Error('no audio track')
  return track
}

/** Measures the last 0.7 seconds of a track. */
function meter(track: MediaStreamTrack | null) {
  if (!track) throw new Error('no track')
  // The window is 32768 / 48000 ≈ 0.68 seconds long. Without smoothing, a spectrum holds nothing
  // of earlier reads.
  const analyser = new AnalyserNode(context, { fftSize: 32_768, smoothingTimeConstant: 0 })
  const source = sourceOf(context, track)
  source.connect(analyser)
  onTestFinished(() => source.disconnect())
  const samples = new Float32Array(analyser.fftSize)
  // One second is longer than the window, so by then no sample in it dates from before the
  // connection.
  const filledAt = context.currentTime + 1
  return {
    /** Not a number until a whole window has been heard, so that no comparison holds too early. */
    level() {
      analyser.getFloatTimeDomainData(samples)
      const rms = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length)
      return context.currentTime < filledAt ? Number.NaN : rms
    },
    // 600 Hz falls into bin 600 · 32768 / 48000 ≈ 410. The spectrum fills only the first half of
    // `samples`, which is shared with `level`, so each method refills it before reading. A bin
    // outside the array counts as silence.
    hears(hz: number) {
      analyser.getFloatFrequencyData(samples)
      return (samples[Math.round((hz * analyser.fftSize) / RATE)] ?? -200) > -45
    },
  }
}

async function cleaned(track: MediaStreamTrack, engines = ENGINES) {
  const suppressor = await createNoiseSuppressor(track, engines)
  onTestFinished(suppressor.stop)
  return meter(suppressor.track)
}

test('the engine that comes with the page lowers noise by more than 20 dB and keeps a voice', async () => {
  const [hiss, speech] = [trackOf(noise), trackOf(voice)]
  const [rawHiss, rawSpeech] = [meter(hiss), meter(speech)]
  const [cleanHiss, cleanSpeech] = [await cleaned(hiss), await cleaned(speech)]
  await expect.poll(() => cleanSpeech.level() / rawSpeech.level()).toBeGreaterThan(0.5)
  // A tenth of the amplitude is 20 dB less.
  await expect.poll(() => cleanHiss.level() / rawHiss.level()).toBeLessThan(0.1)
  // An output that is simply dead would pass the comparison above, so some residue has to remain.
  expect(cleanHiss.level()).toBeGreaterThan(0)
})

test('the next microphone is cleaned by the engine of the last one, which could never be freed', async () => {
  // The spy counts how often an engine is built. Both suppressors get the same `engines` object,
  // so a single call at the end means that the second one reused the first one's engine.
  const engines = { counted: vi.fn(ENGINES.gtcrn) }
  const last = await createNoiseSuppressor(trackOf(noise), engines)
  last.stop()
  const speech = trackOf(voice)
  const [raw, clean] = [meter(speech), await cleaned(speech, engines)]
  await expect.poll(() => clean.level() / raw.level()).toBeGreaterThan(0.5)
  expect(engines.counted).toHaveBeenCalledOnce()
})

test('an engine that stays silent is never used', async () => {
  // A processor that leaves its outputs untouched emits zeros. Returning true keeps it running, so
  // it fails by silence and not by an error.
  const processor = `registerProcessor('mute', class extends AudioWorkletProcessor { process() { return true } })`
  async function mute(graph: AudioContext) {
    await graph.audioWorklet.addModule(URL.createObjectURL(new Blob([processor], { type: 'text/javascript' })))
    return new AudioWorkletNode(graph, 'mute')
  }
  await expect(cleaned(trackOf(voice), { mute })).rejects.toThrow('mute: no sound passes')
})

test.each(NS_TIERS)('in $label, muting silences what is sent, also after a change of microphone', async ({ value }) => {
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  // Each opening gets a new voice track, so a change of microphone really changes the track.
  open.mockImplementation(async () => new MediaStream([trackOf(voice)]))
  const { sent, senders } = playSenders()
  const media = createCallMedia({ mesh: () => senders, warn: (text) => expect.fail(text), cue() {} })
  onTestFinished(() => {
    media.close()
    open.mockRestore()
  })
  async function sentFor(opened: number) {
    // While the number of openings is wrong, the expression is false and the poll goes on.
    await expect.poll(() => open.mock.calls.length === opened && sent.mic?.readyState).toBe('live')
    // In the strong tier the sent track is a different one from the microphone's. In the others it
    // is the microphone's own.
    await expect.poll(() => sent.mic !== media.state.get().micTrack).toBe(value === 'strong')
    return meter(sent.mic).level
  }

  media.voice.get().onNsMode(value)
  media.open()
  const first = await sentFor(1)
  await expect.poll(first).toBeGreaterThan(0.02)
  media.toggleMic()
  // This reads the same meter as before, so the track that was already being sent has to fall
  // silent, to below -100 dB of full scale.
  await expect.poll(first).toBeLessThan(1e-5)

  const before = media.state.get().micTrack
  media.voice.get().onMic('headset')
  // The second opening can be counted while the old track is still live. Without this wait,
  // `sentFor` could put its meter on the old track.
  await expect.poll(() => media.state.get().micTrack === before).toBe(false)
  const second = await sentFor(2)
  await expect.poll(second).toBeLessThan(1e-5)
  media.toggleMic()
  // Sound after unmuting shows that the new track was silent because of the mute and not because
  // it was dead.
  await expect.poll(second).toBeGreaterThan(0.02)
})

/** The track as another member receives it. */
async function received(track: MediaStreamTrack): Promise<MediaStreamTrack> {
  const [from, to] = [new RTCPeerConnection(), new RTCPeerConnection()]
  onTestFinished(() => void [from.close(), to.close()])
  from.onicecandidate = ({ candidate }) => void to.addIceCandidate(candidate)
  to.onicecandidate = ({ candidate }) => void from.addIceCandidate(candidate)
  // The track is added before the offer is made, since an offer without it would have no audio to
  // negotiate.
  from.addTrack(track)
  const offer = await from.createOffer()
  await Promise.all([from.setLocalDescription(offer), to.setRemoteDescription(offer)])
  const answer = await to.createAnswer()
  await Promise.all([to.setLocalDescription(answer), from.setRemoteDescription(answer)])
  return firstTrack(new MediaStream(to.getReceivers().map((receiver) => receiver.track)))
}

test('a member at 150 % is louder and lights their ring, though no tile shows them', async () => {
  const own = trackOf(tone)
  const remote = await received(own)
  const element = new Audio()
  const onState = vi.fn()
  const sink = createAudioSink(element, remote, { onState, onSinkError() {} })
  const monitor = createAudioMonitor()
  onTestFinished(() => void [sink.stop(), monitor.stop()])
  // Above 1 the sink takes its boosted path, so the element plays the gain's output. That output
  // is what `played` measures below.
  sink.setVolume(1.5)
  monitor.setItems([{ id: 'ada', stream: new MediaStream([remote]), self: false }])

  const [sent, played] = [meter(own), meter(firstTrack(element.srcObject))]
  // The bound is below 1.5 because the connection may change the level a little.
  await expect.poll(() => played.level() / sent.level()).toBeGreaterThan(1.2)
  await expect.poll(monitor.state.get).toEqual({ speaking: new Set(['ada']), active: 'ada' })
  await expect.poll(() => onState.mock.lastCall?.[1].playing).toBe(true)

  sink.setVolume(0.4)
  // At 0.4 the sink returns to the plain path at once: the element gets the remote track itself
  // and does the volume on its own.
  expect([firstTrack(element.srcObject), element.volume]).toEqual([remote, 0.4])
  await sink.selectOutput('no such speaker')
  expect(onState.mock.lastCall?.[1].sinkFailed).toBe(true)
})

/** A main process whose captures have their process's id as the handle; process 0 is refused. */
function playCaptures() {
  const listeners = new Set<(event: unknown, ...values: unknown[]) => void>()
  const stopped: unknown[] = []
  window.palvorin = createBridge({
    async invoke(channel, argument) {
      if (channel === 'audio:stop') stopped.push(argument)
      // A start passes a target, whose `pid` becomes the handle. For process 0 that is handle 0,
      // which `createCaptureTrack` treats as a failure. A stop passes a number, which has no
      // `pid`.
      return { ok: true, value: Object(argument).pid }
    },
    send() {},
    on: (_channel, listener) => listeners.add(listener),
    removeListener: (_channel, listener) => listeners.delete(listener),
  })
  function push(handle: number, hz: number, fromFrame: number, frames: number) {
    // The samples are interleaved stereo: indexes 6 and 7 both belong to frame 3, so left and
    // right are equal. `fromFrame` lets a tone continue in phase from one block to the next.
    const pcm = Float32Array.from({ length: frames * 2 }, (_, at) => 0.3 * sine(hz, fromFrame + (at >> 1)))
    for (const listener of listeners) listener({}, handle, pcm, RATE, 2)
  }
  /** Keeps a tone coming as fast as it is played. */
  function stream(handle: number, hz: number) {
    const startedAt = context.currentTime
    let sent = 0
    const timer = setInterval(() => {
      // The amount due is counted from the start and not from the last tick, so late timers add no
      // drift. A first tick after 25 ms sends 1200 frames.
      const due = Math.round((context.currentTime - startedAt) * RATE)
      push(handle, hz, sent, due - sent)
      sent = due
    }, 10)
    onTestFinished(() => clearInterval(timer))
  }
  return { push, stream, stopped, listeners }
}

const apps = (...pids: number[]) => pids.map((pid) => ({ kind: 'app', pid, name: 'Player' }) as const)

test('the sound of two applications is mixed, a refused one is reported, and stopping ends all', async () => {
  const { stream, stopped, listeners } = playCaptures()
  const sound = await buildSharedAudio(apps(1, 0, 2), () => false)
  stream(1, 600)
  stream(2, 1500)
  // No capture has handle 3, so its tone must not get into the mix.
  stream(3, 3000)
  const { hears } = meter(sound.track)
  await expect.poll(() => [600, 1500, 3000].map(hears)).toEqual([true, true, false])
  expect(sound.failed).toEqual(apps(0))
  await sound.stop()
  // Only the captures that started are stopped, in their order. The refused one has no handle to
  // stop.
  expect([stopped, listeners.size, sound.track?.readyState]).toEqual([[1, 2], 0, 'ended'])
})

test('after a stall the shared sound skips its backlog', async () => {
  const { push, stream } = playCaptures()
  const sound = await buildSharedAudio(apps(1), () => false)
  onTestFinished(sound.stop)
  const { hears, level } = meter(sound.track)
  // A second and a half arrives in one go, as after a stall, followed by newer sound at another
  // pitch.
  push(1, 600, 0, 1.5 * RATE)
  push(1, 1500, 0, 0.2 * RATE)
  stream(1, 1500)
  let heardBacklog = false
  await expect
    .poll(() => {
      // A full window of the 0.3 tone has a level of about 0.21. `level` is not a number during
      // the first second, so only a backlog still sounding after that counts, which 1.5 seconds
      // played in full would do.
      heardBacklog ||= hears(600) && level() > 0.15
      return hears(1500)
    })
    .toBe(true)
  expect(heardBacklog).toBe(false)
})
