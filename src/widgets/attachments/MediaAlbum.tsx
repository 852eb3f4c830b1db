/*
 * Splits one message's attachments into two parts: the images share one album and one lightbox,
 * and each attachment of another kind gets its own card. `MediaAlbum` first cuts the list to the
 * limit, then looks at what is left. If every item is direct, it hands the list to
 * `DirectMediaAlbum` together with `draw`, which that album calls for the items it finds on this
 * device. Otherwise it calls `draw` itself, so both ways end in `Attachments`.
 */
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { MAX_MEDIA_ATTACHMENTS_PER_MSG } from '../../../shared/limits.ts'
import { imageAttachments } from '../../../shared/media/attachments.ts'
import { isDirectAttachment } from '../../../shared/media/retention.ts'
import type { Picture } from '../../domains/media/index.ts'
import { styleVariables } from '../../ground/ui/controls/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { DirectMediaAlbum } from './direct/index.ts'
import styles from './MediaAlbum.module.css'
import { albumLayout, type Box, singlePictureBox, videoBox } from './measures.ts'
import type { CardProps } from './types.ts'
import { useMediaLightbox } from './use-media-lightbox.tsx'
import { CARD_VIEWS, MediaImage } from './views.ts'

interface MediaAlbumProps {
  attachments: readonly AttachmentDescriptor[]
  senderId: string
  conversationRef: string
  /** Absent for a row that the server doesn't hold. */
  messageId?: string
  senderName: string
  selfId: string
}

const boxStyle = ({ width, aspect }: Box) => styleVariables({ '--width': `${width}px`, '--aspect': aspect })

/** The attachments of one message. */
export function MediaAlbum(props: MediaAlbumProps) {
  // The cut comes before the checks below, so an item beyond the limit is neither drawn nor
  // counted when the album is chosen.
  const attachments = props.attachments.slice(0, MAX_MEDIA_ATTACHMENTS_PER_MSG)
  // `every` is true for an empty list, so without this return an empty message would go to the
  // direct album.
  if (attachments.length === 0) return null
  const draw = (items: readonly AttachmentDescriptor[]) => <Attachments {...props} attachments={items} />
  return (
    <LazyIsland onFail={() => {}}>
      {attachments.every(isDirectAttachment) ? (
        <DirectMediaAlbum {...props} attachments={attachments} renderLocal={draw} />
      ) : (
        draw(attachments)
      )}
    </LazyIsland>
  )
}

function Attachments({ attachments, senderId, senderName, conversationRef, messageId }: MediaAlbumProps) {
  // Each picture carries its sender, conversation and message, because the lightbox gets only this
  // list and none of the props.
  const pictures = imageAttachments(attachments).map((attachment) => ({
    attachment,
    senderId,
    conversationRef,
    messageId,
  }))
  return (
    <div className={styles.attachments}>
      {pictures.length > 0 && <Pictures pictures={pictures} />}
      {attachments.map((attachment) => (
        <Card key={attachment.mediaId} {...{ attachment, senderId, senderName, conversationRef }} />
      ))}
    </div>
  )
}

function Pictures({ pictures }: { pictures: readonly Picture[] }) {
  const lightbox = useMediaLightbox(pictures)
  // A lone picture gets a box from its own measures and is shown whole. Two or more get no inline
  // size, and their arrangement follows from `data-layout`.
  const single = pictures.length === 1 ? pictures[0] : undefined
  return (
    <div
      className={styles.album}
      data-layout={albumLayout(pictures.length)}
      style={single && boxStyle(singlePictureBox(single.attachment))}
    >
      {pictures.map((picture, index) => (
        <div key={picture.attachment.mediaId} className={styles.cell}>
          <MediaImage {...picture} whole={single !== undefined} onOpen={() => lightbox.openAt(index)} />
        </div>
      ))}
      {lightbox.node}
    </div>
  )
}

/** Has its size before the view's code arrives, so that the thread doesn't jump. */
function Card(props: CardProps) {
  const { kind } = props.attachment
  // `Attachments` makes a card for every item, images too. Those are already in the album, so a
  // card here would draw them twice.
  if (kind === 'image') return null
  const View = CARD_VIEWS[kind]
  return (
    <div
      className={styles.card}
      data-kind={kind}
      style={kind === 'video' ? boxStyle(videoBox(props.attachment)) : undefined}
    >
      <View {...props} />
    </div>
  )
}
