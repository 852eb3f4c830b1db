// Played microphones, cameras and screens for tests without a browser.
import { onTestFinished, vi } from 'vitest'
import type { MediaSenders } from '../capture/local-call.ts'
import type { Device } from './media-devices.ts'

class PlayedTrack extends EventTarget {
  readyState = 'live'
  enabled = true
  muted = false
  contentHint = ''
  stats = { totalFrames: 0 }
  onended: (() => void) | null = null
  readonly kind: string
  readonly deviceId: string
  readonly #noiseSuppression: boolean | undefined

  constructor(kind: string, deviceId: string, noiseSuppression?: boolean) {
    super()
    this.kind = kind
    this.deviceId = deviceId
    this.#noiseSuppression = noiseSuppression
  }

  getSettings = () => ({ deviceId: this.deviceId, noiseSuppression: this.#noiseSuppression })

  stop() {
    this.readyState = 'ended'
  }

  unplug() {
    this.stop()
    this.onended?.()
  }
}

class PlayedStream {
  readonly #tracks: Set<PlayedTrack>
  constructor(tracks: PlayedTrack[] = []) {
    this.#tracks = new Set(tracks)
  }
  getTracks = () => [...this.#tracks]
  getAudioTracks = () => this.getTracks().filter(({ kind }) => kind === 'audio')
  getVideoTracks = () => this.getTracks().filter(({ kind }) => kind === 'video')
  addTrack = (track: PlayedTrack) => this.#tracks.add(track)
  removeTrack = (track: PlayedTrack) => this.#tracks.delete(track)
}

interface Asked {
  deviceId?: { exact: string }
  noiseSuppression?: boolean
  mandatory?: { chromeMediaSourceId: string }
}

/** Lets every promise that is ready run. */
export const settle = () => new Promise((resolve) => setTimeout(resolve))

export const device = (kind: MediaDeviceKind, deviceId: string, label: string): Device => ({
  kind,
  deviceId,
  label,
  groupId: '',
})

/** Devices are named by their id; the default one is "default". */
export function playDevices() {
  const changes = new EventTarget()
  const gates = new Map<string, Promise<void>>()
  let present: Device[] = []

  const played = {
    asked: [] as string[],
    opened: [] as PlayedTrack[],
    /** The name of the error with which a device fails to open. */
    failing: {} as Record<string, string>,
    /** Makes every microphone report this, whatever was asked for. */
    forcedSuppression: undefined as boolean | undefined,
    live: () => played.opened.filter((track) => track.readyState === 'live').map((track) => track.deviceId),
    /** The device's openings wait until the returned function is called. */
    hold(id: string) {
      let release = () => {}
      const gate = new Promise<void>((resolve) => {
        release = resolve
      })
      gates.set(id, gate)
      return () => {
        release()
        return settle()
      }
    },
    plug(...devices: Device[]) {
      present = devices
      changes.dispatchEvent(new Event('devicechange'))
      return settle()
    },
  }

  async function getUserMedia({ audio, video }: { audio?: Asked; video?: Asked }) {
    const asked = audio || video
    const id = asked?.deviceId?.exact ?? asked?.mandatory?.chromeMediaSourceId ?? 'default'
    played.asked.push(id)
    await gates.get(id)
    if (played.failing[id]) throw new DOMException('no', played.failing[id])
    const track = new PlayedTrack(audio ? 'audio' : 'video', id, played.forcedSuppression ?? asked?.noiseSuppression)
    played.opened.push(track)
    return new PlayedStream([track])
  }

  const value = Object.assign(changes, { getUserMedia, enumerateDevices: async () => present })
  Object.defineProperty(navigator, 'mediaDevices', { value, configurable: true })
  vi.stubGlobal('MediaStream', PlayedStream)
  const quiet = (['info', 'warn', 'error'] as const).map((level) => vi.spyOn(console, level).mockReturnValue())
  onTestFinished(() => {
    vi.unstubAllGlobals()
    for (const spy of quiet) spy.mockRestore()
  })
  return played
}

/** A mesh that only remembers what it is to send. */
export function playSenders() {
  const sent: Record<'mic' | 'camera' | 'screen' | 'screenAudio', MediaStreamTrack | null> = {
    mic: null,
    camera: null,
    screen: null,
    screenAudio: null,
  }
  const slot = (name: keyof typeof sent) => async (track: MediaStreamTrack | null) => {
    sent[name] = track
  }
  const senders: MediaSenders = {
    setMicTrack: slot('mic'),
    setOutboundVideo: slot('camera'),
    setScreenVideo: slot('screen'),
    setScreenAudio: slot('screenAudio'),
    cameraSourceFrames: async () => null,
  }
  return { sent, senders }
}
