import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { notBuilt } from '../../ground/state/later.ts'

export interface MediaHistoryItem {
  messageId: string
  fromUserId: string
  ts: number
  attachments: readonly AttachmentDescriptor[]
}

export interface GalleryEntry extends Omit<MediaHistoryItem, 'attachments'> {
  att: AttachmentDescriptor
}

export interface GallerySection {
  label: string
  /** `index` is the entry's place in the flat list. */
  entries: { entry: GalleryEntry; index: number }[]
}

export interface MediaGallery {
  /** Newest first. */
  items: readonly MediaHistoryItem[]
  hasMore: boolean
  loading: boolean
  /** The first page has come; `errored` when it failed. */
  loaded: boolean
  errored: boolean
  olderFailed: boolean
  /** Too few pictures have come, so older pages are being fetched unasked. */
  autoPaging: boolean
  /** Does nothing after a failed page; `lookFurther` tries again. */
  loadOlder(): void
  lookFurther(): void
}

/** The attachments of a conversation, page by page. Not built yet. */
export const useMediaGallery: (conversationRef: string) => MediaGallery = notBuilt

export const flattenMediaHistory = (items: MediaGallery['items'], blockedIds: ReadonlySet<string>): GalleryEntry[] =>
  items
    .filter(({ fromUserId }) => !blockedIds.has(fromUserId))
    .flatMap(({ attachments, ...item }) =>
      attachments.filter(({ kind }) => kind === 'image').map((att) => ({ ...item, att })),
    )

const monthYear = (ts: number) => new Date(ts).toLocaleDateString(undefined, { month: 'long', year: 'numeric' })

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
