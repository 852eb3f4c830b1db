/*
 * Keeps a composer's staged attachments and hands them over to a send. Items and the retention
 * pick are stored under `cacheKey`, the running send under `sendKey`, so they outlive the view
 * that made them. A send takes the ready items out at once and must end with `finish`, which frees
 * them or puts them back. Open views are tracked so that late results reach the one now on the
 * screen.
 */
import type { MediaRetentionPick } from '../../../ground/prefs/index.ts'
import { without } from '../../../ground/state/records.ts'
import type { PreparedFile } from '../prepared.ts'
import {
  changeItems,
  disposeItem,
  dropItems,
  inflightSends,
  itemsOf,
  retentionCache,
  trayGeneration,
} from './shelves.ts'
import { addFiles, isFull } from './staging.ts'
import { handBack } from './switches.ts'
import type { MediaComposerOptions, SendJob, TrayItem } from './types.ts'

type Options = () => MediaComposerOptions

/** The trays on the screen, oldest first. */
const liveTrays = new Set<Options>()

/**
 * The newest open tray wins; undefined when no view with this key is open.
 */
const liveTrayOf = (sendKey: string) => [...liveTrays].findLast((options) => options().sendKey === sendKey)?.()

const preparedOf = (items: readonly TrayItem[]) => items.flatMap(({ prepared }) => prepared ?? [])

const setRetention = (cacheKey: string, pick: MediaRetentionPick | undefined) =>
  retentionCache.update((picks) => (pick ? { ...picks, [cacheKey]: pick } : without(picks, cacheKey)))

/**
 * The keys are read once here, so `finish` still works after the view has closed.
 */
function beginSend({ cacheKey, sendKey }: MediaComposerOptions): SendJob {
  const taken = itemsOf(cacheKey).filter(({ status }) => status === 'ready')
  const ctrl = new AbortController()
  const wasReset = trayGeneration.watch()
  const inflight = () => inflightSends.get()[sendKey]
  const show = (progress: number) =>
    inflightSends.update((sends) => ({ ...sends, [sendKey]: { progress, ctrl, count: taken.length } }))
  // Taken out before the job is returned, so a second send can't pick up the same items.
  changeItems(cacheKey, (items) => items.filter((item) => !taken.includes(item)))
  show(0)

  return {
    items: preparedOf(taken),
    signal: ctrl.signal,
    // Clamps to 0–1 and rounds down to whole hundredths: 0.578 becomes 0.57, and 1.2 becomes 1.
    // Reports within the same hundredth don't touch the store, nor do those of a job whose entry a
    // newer send has replaced.
    report(fraction) {
      const progress = Math.floor(Math.min(1, Math.max(0, fraction)) * 100) / 100
      if (inflight()?.ctrl === ctrl && inflight()?.progress !== progress) show(progress)
    },
    finish(sent) {
      if (inflight()?.ctrl === ctrl) inflightSends.update((sends) => without(sends, sendKey))
      if (sent && !wasReset()) setRetention(cacheKey, undefined)
      // After a reset even unsent items are freed, so they can't turn up under the next sign-in.
      if (sent || wasReset()) return taken.forEach(disposeItem)
      const live = liveTrayOf(sendKey)
      if (live) handBack(live, taken)
      else changeItems(cacheKey, (items) => [...taken, ...items])
    },
  }
}

/** One view's tray. The keys in its options must not change. */
export function createTray(options: Options) {
  /** Set once the view is gone: tells whether the sign-in has ended since. */
  let wasReset: (() => boolean) | undefined

  /** A recording can end after its view has closed. */
  function stageNote(prepared: PreparedFile) {
    const { note, name, bytes } = prepared
    // While the view is open `wasReset` is undefined, so its own tray is used. Afterwards an open
    // tray with the same `sendKey` comes first, then the closed view's own key.
    const target = (wasReset && liveTrayOf(options().sendKey)) ?? options()
    if (!note || wasReset?.()) return 'dropped'
    if (isFull(target)) return 'full'
    const id = crypto.randomUUID()
    const item: TrayItem = { id, kind: note.kind, name, bytes, previewUrl: '', status: 'ready', prepared }
    changeItems(target.cacheKey, (items) => [...items, item])
    return 'staged'
  }

  return {
    /** Returns the function for the view's end, which drops what is still being prepared. */
    show() {
      wasReset = undefined
      liveTrays.add(options)
      return () => {
        wasReset = trayGeneration.watch()
        liveTrays.delete(options)
        dropItems(options().cacheKey, ({ status }) => status === 'preparing')
      }
    },
    actions: {
      addFiles: (files: readonly File[]) => addFiles(options, files),
      remove: (itemId: string) => void dropItems(options().cacheKey, ({ id }) => id === itemId),
      clear() {
        dropItems(options().cacheKey, () => true)
        setRetention(options().cacheKey, undefined)
      },
      readyPrepared: () => preparedOf(itemsOf(options().cacheKey)),
      setRetentionOverride: (pick: MediaRetentionPick | undefined) => setRetention(options().cacheKey, pick),
      beginSend: () => beginSend(options()),
      // Only signals the abort; the entry stays until the job's `finish` removes it.
      cancelSend: () => inflightSends.get()[options().sendKey]?.ctrl.abort(),
      stageNote,
    },
  }
}
