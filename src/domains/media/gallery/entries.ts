import { monthYear } from '../../../../shared/days.ts'
import type { AttachmentDescriptor, MediaHistoryItem } from '../../../../shared/frames/index.ts'
import { imageAttachments } from '../../../../shared/media/attachments.ts'

export interface GalleryEntry extends Omit<MediaHistoryItem, 'attachments'> {
  att: AttachmentDescriptor
}

interface GallerySection {
  label: string
  /** `index` is the entry's place in the flat list. */
  entries: { entry: GalleryEntry; index: number }[]
}

export const flattenMediaHistory = (
  items: readonly MediaHistoryItem[],
  blockedIds: ReadonlySet<string>,
): GalleryEntry[] =>
  items
    .filter(({ fromUserId }) => !blockedIds.has(fromUserId))
    .flatMap(({ attachments, ...item }) => imageAttachments(attachments).map((att) => ({ ...item, att })))

/** Runs of entries from one month. A month can come again when the entries are out of order. */
export function gallerySections(entries: readonly GalleryEntry[]): GallerySection[] {
  const sections: GallerySection[] = []
  entries.forEach((entry, index) => {
    const label = monthYear(entry.ts)
    const last = sections.at(-1)
    if (last?.label === label) last.entries.push({ entry, index })
    else sections.push({ label, entries: [{ entry, index }] })
  })
  return sections
}

export const countPictures = ({ attachments }: MediaHistoryItem): number => imageAttachments(attachments).length
