import { errorText } from '../../../../shared/errors.ts'
import { isBearable, readPicture } from '../../../../shared/media/picture-size.ts'
import { exactBytes } from '../../../../shared/media/web-crypto.ts'
import { mediaKeyRecheckDelayMs, mediaRetryDelayMs, mediaTileStateFor } from '../attachment-states.ts'
import type { Load } from '../prepared.ts'
import { createConcurrencyLimit } from '../transport/concurrency-limit.ts'
import type { Motion, PictureState, PictureView } from './picture.ts'
import { followMediaRequest, type PictureContext } from './request.ts'

const PICTURE_READ_CONCURRENCY = 6 // sixty stored pictures must not land on the page's thread at once

export const NOT_LOADED: PictureView = { state: 'placeholder', url: null, motion: null, asking: false }

/**
 * "tile" fetches where the settings allow it, and "stored" only after a tap; both try again by themselves.
 * "opened" fetches at once, and once.
 */
export type PictureMode = 'tile' | 'stored' | 'opened'

const reads = createConcurrencyLimit(PICTURE_READ_CONCURRENCY)

/** Brings one picture onto the screen, from its start until `stop`. */
export class PictureLoader {
  readonly #context: PictureContext
  readonly #mode: PictureMode
  readonly #requests: ReturnType<typeof followMediaRequest>
  /** Grows with every load and at the end; an older load drops its result. */
  #run = 0
  #shown: Blob | null = null
  #retries = 0
  #keyWaits = 0
  #isFetching = false
  #cancelTimer?: () => void
  #stopKeys?: () => void
  #stopPickup?: () => void
  readonly #stopUnsends: () => void

  constructor(context: PictureContext, mode: PictureMode) {
    this.#context = context
    this.#mode = mode
    this.#requests = followMediaRequest(context, () => this.#loadAfresh())
    const { mediaId } = context.picture().attachment
    this.#stopUnsends = context.media.onUnsent((ids) => ids.includes(mediaId) && this.#onUnsent())
    if (mode === 'opened') this.#loadAfresh()
    else void this.#startTile()
  }

  /** The one action that the shown state offers. */
  act() {
    if (this.#state === 'expired') void this.#requests.request()
    else this.#loadAfresh()
  }

  /** Asks the person where to. If the stored copy was cleared meanwhile, the picture on the screen is stored again. */
  async saveCopy(name: string): Promise<boolean> {
    const { media, picture } = this.#context
    const { attachment, senderId } = picture()
    const { mediaId, mime } = attachment
    if (this.#shown && !(await media.hasLocal(mediaId, mime, senderId)))
      await media.writeLocal(mediaId, mime, senderId, new Uint8Array(await this.#shown.arrayBuffer()))
    return media.exportLocal(mediaId, mime, name)
  }

  stop() {
    this.#requests.stop()
    this.#stopPickup?.()
    this.#stopUnsends()
    this.#drop()
    this.#context.view.set(NOT_LOADED)
  }

  get #state() {
    return this.#context.view.get().state
  }

  async #startTile() {
    const { media, picture } = this.#context
    const { attachment, senderId } = picture()
    this.#stopPickup = media.onLocalReady((id) => id === attachment.mediaId && this.#pickUp())
    const isStored = await media.hasLocal(attachment.mediaId, attachment.mime, senderId).catch(() => false)
    if (this.#run === 0 && (isStored || (this.#mode === 'tile' && media.shouldAutoDownload(senderId))))
      void this.#load()
  }

  /** Another view, or a direct transfer, has stored the picture. */
  #pickUp() {
    if (this.#isFetching || this.#state === 'ready' || this.#state === 'loading') return
    this.#show('loading')
    void this.#load()
  }

  /** The gallery and the lightbox may still show a picture whose message has gone. */
  #onUnsent() {
    this.#drop()
    this.#show('deleted')
  }

  /** Ends what is under way, and gives the picture's memory back. */
  #drop() {
    this.#run++
    this.#cancelTimer?.()
    this.#endKeyWait()
    this.#showBytes(null)
  }

  #loadAfresh() {
    this.#retries = 0
    this.#show('loading')
    void this.#load()
  }

  async #load() {
    const { attachment, senderId } = this.#context.picture()
    const run = ++this.#run
    this.#cancelTimer?.()
    if (this.#state !== 'retrying' && this.#state !== 'waiting-key') this.#show('loading')
    try {
      this.#isFetching = true
      const load = await this.#context.media.ensureLocal(attachment, senderId).finally(() => {
        if (run === this.#run) this.#isFetching = false
      })
      if (run !== this.#run) return
      if (load.outcome !== 'need-key') this.#endKeyWait()
      if (load.outcome === 'ready') await this.#read(run)
      else this.#onMiss(load)
    } catch (error) {
      console.warn('[media] load failed for', attachment.mediaId, errorText(error))
      if (run === this.#run) this.#show('failed')
    }
  }

  async #read(run: number) {
    const { media, picture } = this.#context
    const { attachment, senderId } = picture()
    const read = async () => (run === this.#run ? media.readLocal(attachment.mediaId, attachment.mime, senderId) : null)
    const stored = await (this.#mode === 'opened' ? read() : reads.run(read))
    if (run !== this.#run) return
    const header = stored && readPicture(stored.bytes)
    if (!header || !isBearable(header)) return this.#show('failed')
    const file = new Blob([exactBytes(stored.bytes)], { type: stored.mime })
    this.#showBytes(file, header.moves ? { file, size: header.size } : null)
    this.#show('ready')
  }

  #onMiss(load: Load) {
    const delay = this.#mode === 'opened' ? null : this.#nextDelay(load)
    this.#show(mediaTileStateFor(load.outcome, delay === null))
    if (delay !== null) this.#cancelTimer = this.#context.clock.after(delay, () => void this.#load())
    if (load.outcome === 'need-key' && this.#mode !== 'opened') this.#waitForKey()
  }

  #nextDelay({ outcome, retryAfterMs }: Load): number | null {
    if (outcome === 'need-key') return mediaKeyRecheckDelayMs(this.#keyWaits++)
    return outcome === 'retry' ? mediaRetryDelayMs(this.#retries++, retryAfterMs) : null
  }

  #waitForKey() {
    const { media, picture } = this.#context
    this.#stopKeys ??= media.onKeysArrived((ids) => {
      if (!ids || ids.includes(picture().attachment.mediaId)) void this.#load()
    })
  }

  #endKeyWait() {
    this.#stopKeys?.()
    this.#stopKeys = undefined
    this.#keyWaits = 0
  }

  #show(state: PictureState) {
    this.#context.view.update((view) => (view.state === state ? view : { ...view, state }))
  }

  #showBytes(shown: Blob | null, motion: Motion | null = null) {
    const view = this.#context.view.get()
    if (view.url) URL.revokeObjectURL(view.url)
    this.#shown = shown
    this.#context.view.set({ ...view, motion, url: shown && URL.createObjectURL(shown) })
  }
}
