// The downloads that are under way: one for each item, however many views wait for it.
import type { MediaOrigin } from '../../../../bridge/records.ts'
import type { Clock } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { isPlausibleFileSize, isPlausibleMediaSize } from '../../../../shared/media/attachments.ts'
import { extForMime, FILE_STORE_EXT } from '../../../../shared/media/store-names.ts'
import type { FileLoad, Load } from '../prepared.ts'
import { throwIfAborted, unlessAborted } from './abort.ts'
import { createConcurrencyLimit } from './concurrency-limit.ts'
import { createListeners } from './listeners.ts'
import type { MediaFace, MediaUrlResult } from './ports.ts'
import type { MediaStore } from './store.ts'

const PICTURE_DOWNLOAD_CONCURRENCY = 6
const FILE_DOWNLOAD_CONCURRENCY = 4
const PROGRESS_EVERY_MS = 150

export interface LoadContext {
  media(): Pick<MediaFace, 'requestUrl' | 'reportBadReserve'>
  store: MediaStore | undefined
  originOf(senderId: string): MediaOrigin
  clock: Clock
}

const downloads = () => import('./download.ts')

const refused = ({ reason, retryAfterMs }: MediaUrlResult & { ok: false }): Load =>
  retryAfterMs === undefined ? { outcome: reason } : { outcome: reason, retryAfterMs }

export function createPictureLoads({ media, store, originOf }: LoadContext) {
  const jobs = new Map<string, Promise<Load>>()
  // What was asked for last is what the person looks at: the end of a thread, or the picture in the lightbox.
  const limit = createConcurrencyLimit(PICTURE_DOWNLOAD_CONCURRENCY, { newestFirst: true })
  const ready = createListeners<[mediaId: string]>('[media] local-ready listener threw')

  async function doEnsureLocal(
    { mediaId, mime, bytes, sha256 }: AttachmentDescriptor,
    senderId: string,
  ): Promise<Load> {
    if (!store) return { outcome: 'failed' }
    const copy = { store, mediaId, ext: extForMime(mime), origin: originOf(senderId), bytes, sha256 }
    if (await store.has(mediaId, copy.ext, copy.origin)) return { outcome: 'ready' }
    if (!isPlausibleMediaSize(bytes)) return { outcome: 'failed' }

    return limit.run(async () => {
      const [address, { downloadPictureToStore }] = await Promise.all([media().requestUrl(mediaId), downloads()])
      if (!address.ok) return refused(address)
      const onBroken = () => address.servedAs && media().reportBadReserve(mediaId)
      return { outcome: await downloadPictureToStore({ ...address, ...copy, onBroken }) }
    })
  }

  function ensureLocal(picture: AttachmentDescriptor, senderId: string): Promise<Load> {
    const { mediaId } = picture
    const running = jobs.get(mediaId)
    if (running) return running
    const job = doEnsureLocal(picture, senderId)
      .catch((error): Load => {
        console.warn('[media] download failed for', mediaId, errorText(error))
        return { outcome: 'retry' }
      })
      .then((load) => {
        if (jobs.get(mediaId) === job) jobs.delete(mediaId)
        if (load.outcome === 'ready') ready.notify(mediaId)
        return load
      })
    jobs.set(mediaId, job)
    return job
  }

  return { ensureLocal, ready, reset: () => jobs.clear() }
}

interface FileJob {
  progress: number
  stop: AbortController
}

export function createFileLoads({ media, store, originOf, clock }: LoadContext) {
  const jobs = new Map<string, { job: FileJob; done: Promise<FileLoad> }>()
  const limit = createConcurrencyLimit(FILE_DOWNLOAD_CONCURRENCY)
  const changed = createListeners('[media] file listener threw')

  function reporterOf(job: FileJob) {
    let toldAt = Number.NEGATIVE_INFINITY
    return (fraction: number) => {
      job.progress = fraction
      if (clock.monotonic() - toldAt <= PROGRESS_EVERY_MS) return
      toldAt = clock.monotonic()
      changed.notify()
    }
  }

  async function load(
    { mediaId, bytes, sha256 }: AttachmentDescriptor,
    senderId: string,
    job: FileJob,
  ): Promise<FileLoad> {
    if (!store || !isPlausibleFileSize(bytes)) return { outcome: 'failed' }
    const { signal } = job.stop
    const copy = { store, mediaId, origin: originOf(senderId), bytes, sha256 }
    if (await store.has(mediaId, FILE_STORE_EXT, copy.origin)) return { outcome: 'ready' }

    throwIfAborted(signal)
    // The wait for an address can be long; a cancelled job doesn't sit it out.
    const askForUrl = () => unlessAborted(media().requestUrl(mediaId), signal)
    const [address, { downloadFileToStore }] = await Promise.all([askForUrl(), downloads()])
    if (!address.ok) return refused(address)
    const refreshUrl = () => askForUrl().then((fresh) => (fresh.ok ? fresh.url : null))
    return {
      outcome: await downloadFileToStore({ ...address, ...copy, signal, refreshUrl, onProgress: reporterOf(job) }),
    }
  }

  function ensureLocalFile(file: AttachmentDescriptor, senderId: string): Promise<FileLoad> {
    const { mediaId } = file
    const running = jobs.get(mediaId)
    if (running) return running.done
    const job = { progress: 0, stop: new AbortController() }
    const done = limit
      .run(() => load(file, senderId, job), job.stop.signal)
      .catch((error): FileLoad => {
        if (job.stop.signal.aborted) return { outcome: 'cancelled' }
        console.warn('[media] file download failed for', mediaId, errorText(error))
        return { outcome: 'retry' }
      })
      .finally(() => {
        if (jobs.get(mediaId)?.job === job) jobs.delete(mediaId)
        changed.notify()
      })
    jobs.set(mediaId, { job, done })
    changed.notify()
    return done
  }

  return {
    ensureLocalFile,
    changed,
    fileProgress: (mediaId: string) => jobs.get(mediaId)?.job.progress ?? null,
    cancelFile: (mediaId: string) => jobs.get(mediaId)?.job.stop.abort(),
    reset() {
      for (const { job } of jobs.values()) job.stop.abort()
      jobs.clear()
    },
  }
}
