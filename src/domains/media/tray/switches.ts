// What becomes of staged items when the server stops taking their kind.
import { isPreparedFile } from '../prepared.ts'
import { changeItems, disposeItem, dropItems, itemsOf, revoke } from './shelves.ts'
import { nameOf } from './staging.ts'
import type { MediaComposerOptions, TrayItem } from './types.ts'

const isNote = ({ kind }: TrayItem) => kind === 'voice' || kind === 'videonote'

/**
 * Pictures have no switch and are allowed in every case.
 */
function isAllowed({ kind }: TrayItem, { files, videos, notes }: MediaComposerOptions): boolean {
  return Boolean({ image: true, file: files, video: videos, voice: notes.voice, videonote: notes.video }[kind])
}

/**
 * The poster is released and its address cleared, so a later `disposeItem` has nothing left to
 * revoke. An item still being prepared keeps its controller and has no `prepared` yet.
 */
function demoteVideo(item: TrayItem): TrayItem {
  if (item.kind !== 'video') return item
  revoke(item.previewUrl)
  const prepared = item.prepared && isPreparedFile(item.prepared) ? { ...item.prepared, video: undefined } : undefined
  return { ...item, kind: 'file', previewUrl: '', prepared }
}

const demoted = (items: readonly TrayItem[], { files, videos }: MediaComposerOptions) =>
  files && !videos ? items.map(demoteVideo) : items

export function applySwitches(options: MediaComposerOptions): void {
  const { cacheKey, toast } = options
  if (itemsOf(cacheKey).every((item) => isAllowed(item, options))) return
  // Before the drop, so that videos survive as files while files are still taken.
  changeItems(cacheKey, (items) => demoted(items, options))
  const dropped = dropItems(cacheKey, (item) => !isAllowed(item, options))
  // Pictures can't be among the dropped, and notes get their own message below. Two files give "2
  // files were", a single one is named.
  for (const kind of ['file', 'video']) {
    const [first, ...more] = dropped.filter((item) => item.kind === kind)
    if (!first) continue
    const subject = more.length > 0 ? `${more.length + 1} ${kind}s were` : `${nameOf(first)} was`
    toast(`${subject} removed — ${kind}s can't be attached right now.`, 'warn')
  }
  if (dropped.some(isNote)) toast('A recorded note was removed — notes can’t be sent right now.', 'warn')
}

/**
 * Expects at least one item, since `every` is true of an empty list. A mix of kinds is called
 * "Files".
 */
function refusedText(refused: readonly TrayItem[]): string {
  if (refused.every(isNote)) return "A recorded note was removed — notes can't be sent right now."
  const subject = refused.every(({ kind }) => kind === 'video') ? 'Videos' : 'Files'
  return `${subject} were removed — they can't be attached right now.`
}

/** The items of a send that failed go in front of those that were staged meanwhile. */
export function handBack(options: MediaComposerOptions, returned: readonly TrayItem[]): void {
  const items = demoted(returned, options)
  const refused = items.filter((item) => !isAllowed(item, options))
  // These were never put back into the tray, so `dropItems` can't dispose of them.
  refused.forEach(disposeItem)
  if (refused.length > 0) options.toast(refusedText(refused), 'warn')
  changeItems(options.cacheKey, (staged) => [...items.filter((item) => !refused.includes(item)), ...staged])
}
