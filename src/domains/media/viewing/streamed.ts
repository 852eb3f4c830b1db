/*
 * Keeps the state and progress of one file for a view. `start` subscribes to progress and then
 * decides whether to download, while `download` can also be called by hand; both report through
 * `#show`, which writes only while the item is shown. The state and the percentage are separate,
 * because a download that another view started moves the percentage without touching the state
 * here. A download that ends for want of a key leaves a subscription behind that starts it again.
 */
import { errorText } from '../../../../shared/errors.ts'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { createStore } from '../../../ground/state/store.ts'
import { type FileCardState, fileCardStateFor } from '../attachment-states.ts'
import type { MediaClient } from '../client.ts'
import { toFraction } from '../voice/waveform.ts'

interface StreamedView {
  state: FileCardState
  /** Null while no download of the item runs, whoever started it. */
  pct: number | null
}

/** A file, video or note, which is downloaded on demand. */
export class StreamedItem {
  readonly view = createStore<StreamedView>({ state: 'idle', pct: null })
  readonly #media: MediaClient | null
  readonly #attachment: () => AttachmentDescriptor
  readonly #senderId: string
  /** Another one for each start; null while the item isn't shown. */
  #showing: symbol | null = null
  #stopKeys?: () => void

  constructor(media: MediaClient | null, attachment: () => AttachmentDescriptor, senderId: string) {
    this.#media = media
    this.#attachment = attachment
    this.#senderId = senderId
  }

  /** Returns the function that ends the following. A download goes on. */
  start(): () => void {
    // A fresh symbol tells this start from an earlier one, so a slow `#decide` of a start that has
    // ended can't act on the new one.
    this.#showing = Symbol()
    const stopProgress = this.#media?.onFileProgress(() => this.#readProgress())
    this.#readProgress()
    void this.#decide(this.#showing)
    return () => {
      this.#showing = null
      stopProgress?.()
      this.#endKeyWait()
    }
  }

  isStored = async (): Promise<boolean> =>
    this.#media?.hasLocalFile(this.#attachment().mediaId, this.#senderId).catch(() => false) ?? false

  /** Starts the download, or joins the one that runs. */
  download = async (): Promise<FileCardState> => {
    // Nothing is written to the view here, so without a client it stays 'idle'.
    if (!this.#media) return 'failed'
    this.#show('downloading')
    const state = await this.#fetch(this.#media)
    this.#show(state)
    // Only a shown item waits for its key. Without this check a download that ends after the stop
    // would leave a subscription that nobody ends.
    if (state === 'waiting-key' && this.#showing) this.#waitForKey(this.#media)
    return state
  }

  /** Asks the person where to. A copy that was cleared from this device is downloaded again first. */
  saveCopy = async (name: string): Promise<boolean> => {
    // Uses the state that `download` returns rather than the view's, which isn't updated while the
    // item isn't shown.
    const isHere = (await this.isStored()) || (await this.download()) === 'ready'
    if (!isHere || !this.#media) return false
    return this.#media.exportLocalFile(this.#attachment().mediaId, name)
  }

  async #fetch(media: MediaClient): Promise<FileCardState> {
    try {
      return fileCardStateFor((await media.ensureLocalFile(this.#attachment(), this.#senderId)).outcome)
    } catch (error) {
      console.warn('[media] load failed for', this.#attachment().mediaId, errorText(error))
      return 'failed'
    }
  }

  async #decide(showing: symbol) {
    const isStored = await this.isStored()
    if (showing !== this.#showing) return
    if (isStored) return this.#show('ready')
    // Joining a running download gives this view its outcome too, be it a failure or a missing
    // key.
    const isRunning = this.view.get().pct !== null
    if (isRunning || this.#media?.shouldAutoDownloadFile(this.#attachment(), this.#senderId)) await this.download()
  }

  #readProgress() {
    const fraction = this.#media?.fileProgress(this.#attachment().mediaId) ?? null
    const pct = fraction === null ? null : Math.round(toFraction(fraction) * 100)
    if (pct === this.view.get().pct) return
    this.view.update((view) => ({ ...view, pct }))
    // Progress ends on failure as well as on success, so the store is asked before 'ready' is
    // shown.
    if (pct === null) void this.isStored().then((isStored) => isStored && this.#show('ready'))
  }

  #waitForKey(media: MediaClient) {
    this.#stopKeys ??= media.onKeysArrived((ids) => {
      if (ids && !ids.includes(this.#attachment().mediaId)) return
      // Ended before the download, so that a file whose key is still missing can subscribe again:
      // `??=` would keep the old subscription.
      this.#endKeyWait()
      void this.download()
    })
  }

  #endKeyWait() {
    this.#stopKeys?.()
    this.#stopKeys = undefined
  }

  #show(state: FileCardState) {
    if (this.#showing) this.view.update((view) => (view.state === state ? view : { ...view, state }))
  }
}
