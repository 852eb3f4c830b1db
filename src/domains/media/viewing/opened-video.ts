import { errorText } from '../../../../shared/errors.ts'
import { createStore } from '../../../ground/state/store.ts'

/** An opened video is held in memory whole, so all views of one kind share one place for it. */
export interface VideoSlot {
  holder: OpenedVideo | null
}

interface VideoView {
  src: string | null
  opening: boolean
  /** The last opening or playback failed. */
  failed: boolean
}

/** Returns an object URL of the video; null when it may only be opened because somebody asked for it. */
type ReadVideo = (signal: AbortSignal, wasAskedFor: () => boolean) => Promise<string | null>

export class OpenedVideo {
  readonly view = createStore<VideoView>({ src: null, opening: false, failed: false })
  readonly #slot: VideoSlot
  readonly #read: ReadVideo | null
  #life = new AbortController()
  #opening: Promise<boolean> | null = null
  #wasAskedFor = false
  #waitsForTap = false

  /** Without `read` the video never opens. */
  constructor(slot: VideoSlot, read: ReadVideo | null) {
    this.#slot = slot
    this.#read = read
  }

  /** Returns the function that ends the view: it stops a read and frees the video. */
  start(): () => void {
    this.#life = new AbortController()
    return () => {
      this.#life.abort()
      this.release()
    }
  }

  /** Closes the video that holds the slot. Resolves whether this one is open. */
  open(): Promise<boolean> {
    this.#wasAskedFor = true
    return this.#open()
  }

  /** For a video that starts by itself: it never closes another. */
  openIfFree() {
    if (!this.#slot.holder && !this.#waitsForTap) void this.#open()
  }

  release() {
    const { src } = this.view.get()
    this.#wasAskedFor = false
    if (!src) return
    URL.revokeObjectURL(src)
    this.#slot.holder = null
    this.#patch({ src: null })
  }

  /** Closes a video that started by itself, until somebody asks for it. */
  giveBackUnasked() {
    if (this.#wasAskedFor) return
    this.#waitsForTap = true
    this.release()
  }

  fail = () => {
    this.release()
    this.#patch({ failed: true })
  }

  async #open(): Promise<boolean> {
    if (this.view.get().src) return true
    if (!this.#read || this.#life.signal.aborted) return false
    this.#opening ??= this.#take(this.#read).finally(() => {
      this.#opening = null
      this.#patch({ opening: false })
    })
    return this.#opening
  }

  async #take(read: ReadVideo): Promise<boolean> {
    const { signal } = this.#life
    this.#patch({ opening: true, failed: false })
    try {
      const src = await read(signal, () => this.#wasAskedFor)
      this.#waitsForTap = src === null
      if (src === null) return false
      if (signal.aborted || (this.#slot.holder && !this.#wasAskedFor)) {
        URL.revokeObjectURL(src)
        return false
      }
      this.#slot.holder?.release()
      this.#slot.holder = this
      this.#patch({ src })
      return true
    } catch (error) {
      if (signal.aborted) return false
      console.warn('[media] a video could not be read:', errorText(error))
      this.fail()
      return false
    }
  }

  #patch(changes: Partial<VideoView>) {
    this.view.update((view) => ({ ...view, ...changes }))
  }
}
