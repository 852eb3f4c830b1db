// How a picked, pasted or dropped file becomes an item of the tray.
import { isolate } from '../../../../shared/bidi.ts'
import { errorText } from '../../../../shared/errors.ts'
import {
  MAX_DIRECT_FILE_BYTES,
  MAX_MEDIA_ATTACHMENTS_PER_MSG,
  MAX_MEDIA_FILE_BYTES,
} from '../../../../shared/limits.ts'
import {
  isPlausibleFileSize,
  isVideoMime,
  normalizeFileMime,
  PREPARABLE_MIMES,
} from '../../../../shared/media/attachments.ts'
import { stripNameInvisible } from '../../../../shared/media/file-names.ts'
import { prepareFile } from '../transport/prepare.ts'
import { changeItems, dropItems, inflightSends, itemsOf, revoke } from './shelves.ts'
import type { FileHashing, MediaComposerOptions, TrayItem } from './types.ts'

/**
 * A getter, because the options can change while a file is being prepared. What is decided after
 * an `await` must use a fresh call, not the options from before.
 */
type Options = () => MediaComposerOptions
type FileRoute = { kind: 'file' | 'video'; hashing: FileHashing; directOnly?: true }

/** In a sentence, a name can't turn the words around it. */
export const nameOf = ({ name }: { name: string }) => isolate(stripNameInvisible(name))

/** What is being sent counts too, since it may come back. */
export const isFull = ({ cacheKey, sendKey }: MediaComposerOptions): boolean =>
  itemsOf(cacheKey).length + (inflightSends.get()[sendKey]?.count ?? 0) >= MAX_MEDIA_ATTACHMENTS_PER_MSG

/**
 * The order of the tests decides: a file too large for the server goes direct even if it is a
 * video, and a video that doesn't fit isn't tried as a picture unless its type says so. Null means
 * that the tray can't take the file.
 */
function routeOf({ size, type }: File, { files, videos, direct, sendKey }: MediaComposerOptions) {
  // Direct is just for what the server can't hold, and just in a "dm:" conversation. A file of 300
  // MiB is staged there but overflows in a group.
  const goesDirect = direct && sendKey.startsWith('dm:') && size > MAX_MEDIA_FILE_BYTES && size <= MAX_DIRECT_FILE_BYTES
  const fits = isPlausibleFileSize(size)
  if (files && goesDirect) return { kind: 'file', hashing: files, directOnly: true } as const
  if (videos && fits && isVideoMime(normalizeFileMime(type))) return { kind: 'video', hashing: videos } as const
  // No size check here: a picture that is too large shows itself when `prepareImage` returns null.
  if (PREPARABLE_MIMES.includes(type)) return 'image'
  return files && fits ? ({ kind: 'file', hashing: files } as const) : null
}

/** Puts an item into the tray that is still being prepared. Its signal aborts when it leaves the tray. */
function begin(cacheKey: string, file: File, fields: Pick<TrayItem, 'kind' | 'bytes' | 'directOnly'>) {
  // Kept on the item as well, so that `disposeItem` can abort it.
  const preparation = new AbortController()
  const base = { id: crypto.randomUUID(), name: stripNameInvisible(file.name), previewUrl: '', ...fields }
  changeItems(cacheKey, (items) => [...items, { ...base, status: 'preparing', preparation }])
  return {
    signal: preparation.signal,
    drop: () => dropItems(cacheKey, ({ id }) => id === base.id),
    // Built from `base`, so the finished item no longer carries its `preparation`. If the item has
    // left the tray, no id matches and it doesn't come back.
    finish: (result: Pick<TrayItem, 'status'> & Partial<TrayItem>) =>
      changeItems(cacheKey, (items) => items.map((item) => (item.id === base.id ? { ...base, ...result } : item))),
  }
}

function sayUnreadable({ toast }: MediaComposerOptions, file: File, error: unknown) {
  console.warn('[media] could not read an attachment:', errorText(error))
  toast(`Couldn't read ${nameOf(file)}.`, 'error')
}

/**
 * Never rejects, so it can run beside the hashing and be awaited late or twice.
 */
const probe = (file: File) => import('../prepare/video.ts').then(({ probeVideo }) => probeVideo(file)).catch(() => null)

async function stageFile(options: Options, file: File, { hashing, ...fields }: FileRoute) {
  const { signal, drop, finish } = begin(options().cacheKey, file, { ...fields, bytes: file.size })
  const probing = fields.kind === 'video' ? probe(file) : null
  try {
    const prepared = await prepareFile(file, () => hashing.hash(file, signal), fields.directOnly)
    const video = await probing
    // An item removed meanwhile ends in the `catch`, which then stays silent.
    signal.throwIfAborted()
    const { files, videos, onOverflow } = options()
    // The early return matters: the poster now belongs to the item and must not be revoked below.
    if (prepared && video && videos) {
      const previewUrl = video.posterUrl ?? ''
      return finish({ status: 'ready', name: prepared.name, prepared: { ...prepared, video: video.look }, previewUrl })
    }
    // A video that couldn't be probed, or whose kind was switched off meanwhile, goes as a file.
    // `kind` is set because `base` may still say "video".
    if (prepared && files) finish({ status: 'ready', name: prepared.name, prepared, kind: 'file' })
    else {
      drop()
      onOverflow(file)
    }
  } catch (error) {
    // Checked before `drop()`, which aborts this same signal and would silence the message.
    if (!signal.aborted) sayUnreadable(options(), file, error)
    drop()
  }
  // Reached whenever no item took the poster, also after an error.
  revoke((await probing)?.posterUrl)
}

function stageLargePicture(options: Options, file: File) {
  const { files, toast, onOverflow } = options()
  if (files && isPlausibleFileSize(file.size)) {
    toast(`${nameOf(file)} is too large for a picture, so it goes as a file.`, 'info')
    return stageFile(options, file, { kind: 'file', hashing: files })
  }
  toast(`${nameOf(file)} is too large for an inline picture.`, 'info')
  onOverflow(file)
}

async function stagePicture(options: Options, file: File) {
  const { signal, drop, finish } = begin(options().cacheKey, file, { kind: 'image' })
  try {
    const { prepareImage } = await import('../prepare/image.ts')
    const prepared = await prepareImage(file)
    // Nobody holds the preview of an item that is gone, so it is released here.
    if (signal.aborted) return revoke(prepared?.previewUrl)
    if (prepared) return finish({ status: 'ready', name: prepared.name, prepared, previewUrl: prepared.previewUrl })
    drop()
    // The dropped picture has freed its place, and the file takes it before anything else can run.
    void stageLargePicture(options, file)
  } catch (error) {
    if (signal.aborted) return
    // Unlike a file, an unreadable picture stays in the tray, marked as an error.
    finish({ status: 'error' })
    sayUnreadable(options(), file, error)
  }
}

function sayFull({ files, videos, toast }: MediaComposerOptions) {
  const what = files || videos ? 'files at once' : 'images'
  toast(`You can attach up to ${MAX_MEDIA_ATTACHMENTS_PER_MSG} ${what}.`, 'warn')
}

/**
 * Each item enters the tray before its first `await`, so `isFull` already counts the earlier files
 * of the same pick. The first file without a place ends the loop, which gives one message instead
 * of one per file.
 */
export function addFiles(options: Options, files: readonly File[]) {
  for (const file of files) {
    const route = routeOf(file, options())
    if (!route) options().onOverflow(file)
    else if (isFull(options())) return sayFull(options())
    else void (route === 'image' ? stagePicture(options, file) : stageFile(options, file, route))
  }
}
