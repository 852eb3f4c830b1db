import { patched } from '../../../ground/state/records.ts'
import type { Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { CaptureHost } from '../capture/local-call.ts'
import { stopTracks } from '../devices/open.ts'
import { isScreenId, type ShareOptions, type ShareSettings, sharedAudioWarning } from './settings.ts'
import type { buildSharedAudio, SharedSound } from './shared-audio.ts'

interface ShareState {
  sharing: boolean
  shareKind: 'screen' | 'window' | null
  /** The main process can inject input into what is shared. Never so for this program's own windows. */
  shareControllable: boolean
  screenStream: MediaStream | null
  shareSettings: ShareSettings | null
  sharedAudioTrack: MediaStreamTrack | null
  showPicker: boolean
}

const NOT_SHARING: Omit<ShareState, 'showPicker'> = {
  sharing: false,
  shareKind: null,
  shareControllable: false,
  screenStream: null,
  shareSettings: null,
  sharedAudioTrack: null,
}

const MOTION_FPS = 60

/** Says whether the person has stopped sharing, or left the call, since the step was asked for. */
type Overtaken = () => boolean

function captureDesktop({ sourceId, maxWidth, maxHeight, maxFrameRate }: ShareSettings) {
  const video: MediaTrackConstraints & { mandatory: object } = {
    mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: sourceId, maxWidth, maxHeight, maxFrameRate },
  }
  return navigator.mediaDevices.getUserMedia({ audio: false, video })
}

/** Returns whether the source can be controlled. Null also tells the main process that no capture is live. */
async function registerShare(sourceId: string | null): Promise<boolean> {
  try {
    return (await window.palvorin?.input.registerShare(sourceId)) === true
  } catch (error) {
    console.warn('[media] could not register the share', error)
    return false
  }
}

const loadSharedAudio: typeof buildSharedAudio = async (...args) =>
  (await import('./shared-audio.ts')).buildSharedAudio(...args)

const dimsOf = ({ maxHeight, maxFrameRate }: ShareOptions) => ({ h: maxHeight, fps: maxFrameRate })

export type ScreenShare = ReturnType<typeof createScreenShare>

/** The person's own screen share. Starting, switching and stopping are steps that run one after another. */
export function createScreenShare({ mesh, warn }: CaptureHost, buildSound = loadSharedAudio) {
  const store = createStore<ShareState>({ ...NOT_SHARING, showPicker: false })
  const change = (changes: Partial<ShareState>) => store.update((state) => patched(state, changes))
  const isLive = (stream: MediaStream) => store.get().screenStream === stream
  let sound: SharedSound | null = null
  /** A capture that the mesh has not taken yet. */
  let opening: MediaStream | null = null
  let chain = Promise.resolve()
  let epoch = 0

  /** Stopping the share and leaving the call drop every earlier step. */
  function queue(step: (overtaken: Overtaken) => Promise<void>): Promise<void> {
    const mine = epoch
    const overtaken = () => mine !== epoch
    chain = chain
      .then(() => (overtaken() ? undefined : step(overtaken)))
      .catch((error: unknown) => console.error('screen share failed', error))
    return chain
  }

  async function stopSound() {
    const stopping = sound?.stop()
    sound = null
    change({ sharedAudioTrack: null })
    await stopping
  }

  function endCaptures() {
    stopTracks(store.get().screenStream)
    change(NOT_SHARING)
    void registerShare(null)
    return stopSound()
  }

  async function stopStep() {
    await endCaptures()
    await mesh()?.setScreenAudio(null)
    await mesh()?.setScreenVideo(null)
  }

  /** Returns the new capture once the mesh has it. Otherwise nothing of it is left, and a live share goes on. */
  async function sendVideo(settings: ShareSettings, overtaken: Overtaken): Promise<MediaStream | null> {
    const stream = await captureDesktop(settings)
    opening = stream
    try {
      const [track] = stream.getVideoTracks()
      if (!track) throw new Error('the capture has no video')
      if (overtaken()) return null
      track.contentHint = settings.maxFrameRate >= MOTION_FPS ? 'motion' : 'detail'
      track.onended = () => void queue(async () => (isLive(stream) ? stopStep() : undefined))
      // Whoever controls the former source must not click into it by the picture of this one.
      if (store.get().shareSettings?.sourceId !== settings.sourceId) change({ shareControllable: false })
      await mesh()?.setScreenVideo(track, dimsOf(settings))
      if (overtaken()) return null
      opening = null
      return stream
    } finally {
      stopTracks(opening)
      opening = null
    }
  }

  function publish(screenStream: MediaStream, shareSettings: ShareSettings, overtaken: Overtaken) {
    const { sourceId } = shareSettings
    const before = store.get()
    change({ sharing: true, shareKind: isScreenId(sourceId) ? 'screen' : 'window', screenStream, shareSettings })
    void registerShare(sourceId).then((controllable) => {
      if (isLive(screenStream) && !overtaken()) change({ shareControllable: controllable })
    })
    stopTracks(before.screenStream)
  }

  async function sendSound({ audio }: ShareOptions, overtaken: Overtaken) {
    await stopSound()
    const built = audio.length > 0 ? await buildSound(audio, overtaken) : null
    if (overtaken()) return built?.stop()
    sound = built
    change({ sharedAudioTrack: built?.track ?? null })
    const warning = built && sharedAudioWarning(built.failed)
    if (warning) warn(warning)
    await mesh()?.setScreenAudio(built?.track ?? null)
  }

  async function goOnWithoutSound({ audio }: ShareOptions, overtaken: Overtaken) {
    const toldAlready = sound !== null && sound.track === null
    if (!overtaken() && audio.length > 0 && !toldAlready) warn("Couldn't share audio — sharing without it.")
    await stopSound()
    await mesh()?.setScreenAudio(null)
  }

  async function startStep(settings: ShareSettings, overtaken: Overtaken) {
    try {
      const stream = await sendVideo(settings, overtaken)
      if (!stream) return
      publish(stream, settings, overtaken)
    } finally {
      // The main process counts a capture as live from the moment it allows one, even if none comes of it.
      if (!store.get().sharing) await stopStep()
    }
    try {
      await sendSound(settings, overtaken)
    } catch (error) {
      console.error('screen share failed', error)
      await goOnWithoutSound(settings, overtaken)
    }
  }

  async function resendStep() {
    const { screenStream, shareSettings, sharedAudioTrack } = store.get()
    const track = screenStream?.getVideoTracks()[0]
    if (!track || !shareSettings) return
    await Promise.all([mesh()?.setScreenVideo(track, dimsOf(shareSettings)), mesh()?.setScreenAudio(sharedAudioTrack)])
  }

  /** Picture, sound and control end at once: the step before may be waiting for a slow peer or a sound capture. */
  function stopShare() {
    const { screenStream, sharedAudioTrack } = store.get()
    stopTracks(screenStream)
    stopTracks(opening)
    sharedAudioTrack?.stop()
    change({ shareControllable: false })
    epoch++
    return queue(stopStep)
  }

  const state: Source<ShareState> = store
  const openPicker = () => change({ showPicker: true })
  const closePicker = () => change({ showPicker: false })

  return {
    state,
    openPicker,
    closePicker,
    stopShare,
    confirmShare(sourceId: string, options: ShareOptions): Promise<void> {
      closePicker()
      return queue((overtaken) => startStep({ ...options, sourceId }, overtaken))
    },
    toggleShare: () => void (store.get().sharing ? stopShare() : openPicker()),
    /** Puts a live share on a new mesh. */
    meshChanged: () => void queue(resendStep),
    /** The call is over: ends everything at once, and leaves the closed mesh alone. */
    reset() {
      epoch++
      stopTracks(opening)
      void endCaptures()
      closePicker()
    },
  }
}
