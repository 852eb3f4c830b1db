import { cameraSwitchFailureMessage, deviceFailureMessage, fellBackMessage } from '../devices/failures.ts'
import { cameraConstraints, openCallCamera, stopTrack, stopTracks } from '../devices/open.ts'
import type { LocalCall } from './local-call.ts'
import { createCameraWatchdog } from './watchdog.ts'

const TEXTS = {
  ended: 'Your camera disconnected — turned it off.',
  broken: 'Your camera stopped working — turned it off.',
  freezing: 'Your camera keeps freezing — turned it off. Try another USB port or camera.',
  back: 'Your camera is back — using it again.',
}

/** The camera of one call. Turning it off, a restart and a switch each abandon all older work. */
export class Camera {
  readonly #call: LocalCall
  readonly #onChanged: (track: MediaStreamTrack | null) => void
  readonly #watchdog: ReturnType<typeof createCameraWatchdog>
  #track: MediaStreamTrack | null = null
  #epoch = 0
  /** The epoch of the running start. An abandoned start doesn't hold up the next one. */
  #startEpoch: number | null = null
  #restart: Promise<void> | null = null
  #switches = 0
  /** The saved camera that failed in this call. Later starts open the default one straight away. */
  #fellBackFrom: string | null = null
  #returnTried: string | null = null

  constructor(call: LocalCall, onChanged: (track: MediaStreamTrack | null) => void) {
    this.#call = call
    this.#onChanged = onChanged
    this.#watchdog = createCameraWatchdog(call, {
      changing: () => this.#switches > 0 || this.#restart !== null,
      restart: (track) => {
        this.#restart = this.#restartCamera(track).finally(() => {
          this.#restart = null
        })
      },
      giveUp: () => this.#turnOffWith(TEXTS.freezing),
    })
    call.signal.addEventListener('abort', this.#watchdog.stop)
  }

  /** False only when the camera failed to open, which the person has then been told. */
  async enable(): Promise<boolean> {
    if (this.#track || this.#startEpoch === this.#epoch) return true
    const { camId } = this.#call.devices.get()
    const abandoned = this.#begin()
    this.#startEpoch = this.#epoch
    const opened = await openCallCamera(camId === this.#fellBackFrom ? '' : camId, abandoned)
    const track = opened.stream?.getVideoTracks()[0]
    if (abandoned()) {
      stopTracks(opened.stream)
      return true
    }
    this.#startEpoch = null
    if (!opened.stream || !track) {
      stopTracks(opened.stream)
      this.#call.warn(deviceFailureMessage(opened.stream ? 'other' : opened.failure, 'camera'))
      return false
    }
    if (opened.fellBackBecause) {
      this.#fellBackFrom = camId
      this.#call.warn(fellBackMessage(opened.fellBackBecause, 'call', 'camera'))
    }
    this.#watchdog.resetCameraStallBudget()
    await this.#use(track)
    // Another one was picked meanwhile.
    const { camId: picked } = this.#call.devices.get()
    if (picked !== camId && this.#track === track) await this.switchTo(picked, camId)
    return true
  }

  async disable(): Promise<void> {
    this.#epoch++
    this.#watchdog.stop()
    await this.#use(null)
  }

  /** Saves the choice, or `before` if it can't be opened. Returns whether a live camera was replaced. */
  async switchTo(id: string, before = this.#call.devices.get().camId): Promise<boolean> {
    const { devices } = this.#call
    devices.choose({ camId: id })
    this.#switches++
    await this.#restart
    const abandoned = this.#track && this.#begin()
    try {
      return abandoned !== null && (await this.#replace(id, abandoned))
    } catch (error) {
      console.error('camera switch failed', error)
      if (devices.get().camId === id) devices.choose({ camId: before })
      if (!abandoned?.()) this.#call.warn(cameraSwitchFailureMessage(error))
      return false
    } finally {
      this.#switches--
    }
  }

  /** The saved camera is back under a new id. */
  async reattach(from: string, to: string): Promise<void> {
    if (this.#fellBackFrom !== from || this.#returnTried === to) return
    this.#returnTried = to
    if (!(await this.switchTo(to))) return
    this.#fellBackFrom = null
    this.#call.warn(TEXTS.back)
  }

  /** Abandons older work, and returns the test of whether this work has been abandoned in turn. */
  #begin(): () => boolean {
    const mine = ++this.#epoch
    return () => mine !== this.#epoch || this.#call.signal.aborted
  }

  /** The old camera keeps running until the new one is open. */
  async #replace(id: string, abandoned: () => boolean): Promise<boolean> {
    const opened = await navigator.mediaDevices.getUserMedia(cameraConstraints(id))
    const [track] = opened.getVideoTracks()
    if (!track || abandoned()) {
      stopTracks(opened)
      return false
    }
    this.#watchdog.resetCameraStallBudget()
    await this.#use(track)
    return true
  }

  async #restartCamera(stalled: MediaStreamTrack) {
    const { clock } = this.#call
    const startedAt = clock.monotonic()
    const id = stalled.getSettings().deviceId ?? ''
    const abandoned = this.#begin()
    stalled.stop() // a frozen device opens again only after it has been let go
    const opened = await openCallCamera(id, abandoned)
    const track = opened.stream?.getVideoTracks()[0]
    if (abandoned()) return stopTracks(opened.stream)
    if (!opened.stream || !track) {
      stopTracks(opened.stream)
      console.warn(
        `[camera] restart failed (${opened.stream ? 'no track' : opened.errorName}) — turning the camera off`,
      )
      return this.#turnOffWith(TEXTS.broken)
    }
    await this.#use(track, startedAt)
    const where = opened.fellBackBecause ? ' (on the OS default — the camera would not reopen)' : ''
    console.info(`[camera] restarted in ${Math.round(clock.monotonic() - startedAt)}ms${where}`)
  }

  #turnOffWith(text: string) {
    void this.disable()
    this.#call.warn(text)
  }

  async #use(track: MediaStreamTrack | null, restartedAt?: number) {
    const { stream, mesh } = this.#call
    const old = this.#track
    this.#track = track
    if (old) {
      stream.removeTrack(old)
      // At once, not after the mesh has answered: the camera's light must not wait for a slow peer.
      stopTrack(old)
    }
    if (track) {
      stream.addTrack(track)
      track.onended = () => this.#onEnded(track)
      this.#watchdog.watchCameraStall(track, restartedAt)
    }
    const sent = mesh()?.setOutboundVideo(track)
    this.#onChanged(track)
    await sent
  }

  #onEnded(track: MediaStreamTrack) {
    if (track !== this.#track || this.#call.signal.aborted) return
    console.warn('[media] the camera track ended mid-call — turning the camera off')
    this.#turnOffWith(TEXTS.ended)
  }
}
