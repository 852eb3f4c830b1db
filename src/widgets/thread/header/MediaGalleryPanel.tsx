import CornerDownRight from 'lucide-react/icons/corner-down-right'
import { useMemo } from 'react'
import { useBlockedIds } from '../../../domains/friends/index.ts'
import {
  flattenMediaHistory,
  type GalleryEntry,
  gallerySections,
  type MediaGallery,
  type Picture,
  useMediaGallery,
} from '../../../domains/media/index.ts'
import { Button, IconButton } from '../../../ground/ui/controls/index.ts'
import { MediaImage, useMediaLightbox } from '../../attachments/index.ts'
import { fromBottom } from '../scroll/anchors.ts'
import { PanelBody, PanelNote } from './HeaderPanel.tsx'
import styles from './panels.module.css'

const LOAD_OLDER_PX = 240
const OLDER_FAILED = "Couldn't load older photos."

const pictureOf = ({ att, fromUserId, messageId }: GalleryEntry, conversationRef: string): Picture => ({
  attachment: att,
  senderId: fromUserId,
  conversationRef,
  messageId,
})

/** The pictures shared in a conversation, by month. */
export function MediaGalleryPanel({ conversationRef, onJump }: { conversationRef: string; onJump(id: string): void }) {
  const gallery = useMediaGallery(conversationRef)
  const blockedIds = useBlockedIds()
  const entries = useMemo(() => flattenMediaHistory(gallery.items, blockedIds), [gallery.items, blockedIds])
  const sections = useMemo(() => gallerySections(entries), [entries])
  const pictures = useMemo(() => entries.map((entry) => pictureOf(entry, conversationRef)), [entries, conversationRef])
  const lightbox = useMediaLightbox(pictures, {
    hasMore: gallery.hasMore,
    loading: gallery.loading || gallery.autoPaging,
    failed: gallery.olderFailed,
    prefetch: gallery.loadOlder,
    fetchMore: gallery.lookFurther,
  })

  return (
    <PanelBody onScroll={({ currentTarget }) => fromBottom(currentTarget) < LOAD_OLDER_PX && gallery.loadOlder()}>
      {sections.map((section) => (
        <div key={section.entries[0]?.index}>
          <h4 className={styles.month}>{section.label}</h4>
          <div className={styles.tiles}>
            {section.entries.map(({ entry, index }) => (
              <div key={`${entry.messageId}:${entry.att.mediaId}`} className={styles.tile}>
                <MediaImage
                  {...pictureOf(entry, conversationRef)}
                  noAutoDownload
                  onOpen={() => lightbox.openAt(index)}
                />
                <IconButton
                  small
                  icon={CornerDownRight}
                  label="Jump to this message in the conversation"
                  title="Jump to message"
                  className={styles.tileJump}
                  onClick={() => onJump(entry.messageId)}
                />
              </div>
            ))}
          </div>
        </div>
      ))}
      <GalleryState gallery={gallery} isEmpty={entries.length === 0} />
      <span className="sr" role="status">
        {gallery.olderFailed && !lightbox.node && OLDER_FAILED}
      </span>
      {lightbox.node}
    </PanelBody>
  )
}

/** Stands under the pictures, or in their place. */
function GalleryState({ gallery, isEmpty }: { gallery: MediaGallery; isEmpty: boolean }) {
  const { loaded, loading, errored, autoPaging, hasMore, olderFailed } = gallery
  if (errored && (loaded || !loading)) return <PanelNote>Media gallery unavailable.</PanelNote>
  if (!isEmpty && !hasMore) return null
  if (!loaded || loading || autoPaging) return <PanelNote>{isEmpty ? 'Loading…' : 'Loading more…'}</PanelNote>
  if (!hasMore) return <PanelNote>No photos shared yet.</PanelNote>
  return (
    <PanelNote>
      {olderFailed ? OLDER_FAILED : isEmpty && 'No photos in the recent messages.'}
      <Button type="button" variant="ghost" className="small" onClick={gallery.lookFurther}>
        {olderFailed ? 'Try again' : 'Look further back'}
      </Button>
    </PanelNote>
  )
}
