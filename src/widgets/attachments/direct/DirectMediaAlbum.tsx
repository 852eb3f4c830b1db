/*
 * Draws a message whose attachments go from device to device, and sorts them by whether this
 * device has them. `useStoredIds` answers that: stored items go to `renderLocal` as one ordinary
 * album, the others each get a card. `useDirectWatch` redraws when a delivery moves on, which
 * matters because the views are read from the media client during the draw. The sender also sees a
 * line about the delivery. Both hooks speak through one `announce`, into a single status element.
 */
import Send from 'lucide-react/icons/send'
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import {
  type DirectView,
  directDeliveryLine,
  directLineSpoken,
  type MediaClient,
  messageView,
  useMediaClient,
} from '../../../domains/media/index.ts'
import { MediaUnknownCard } from '../cards/MediaUnknownCard.tsx'
import { DirectCard } from './DirectCard.tsx'
import styles from './DirectMediaAlbum.module.css'
import { type DirectItems, useDirectWatch, useStoredIds } from './use-direct-items.ts'

/**
 * `media` is left out because the album takes the client from context; `AlbumProps` adds it back
 * for the parts inside.
 */
interface DirectMediaAlbumProps extends Omit<DirectItems, 'media'> {
  senderName: string
  selfId: string
  /** Draws the items that are on this device as an ordinary album. */
  renderLocal(attachments: readonly AttachmentDescriptor[]): ReactNode
}

type AlbumProps = DirectMediaAlbumProps & DirectItems

/** The attachments of a message that go from device to device. */
export function DirectMediaAlbum(props: DirectMediaAlbumProps) {
  const media = useMediaClient()
  // Without a client nothing is drawn, so the hooks in `Album` can count on having one.
  return media && <Album {...props} media={media} />
}

/**
 * The message's own name wins over the one the client knows. With neither, the name is empty, and
 * the cards fall back to their own words.
 */
const named = (media: MediaClient, item: AttachmentDescriptor) =>
  item.name ? item : { ...item, name: media.directName(item.mediaId) ?? '' }

function Album(props: AlbumProps) {
  const { media, attachments, renderLocal } = props
  const [announcement, announce] = useState('')
  const storedIds = useStoredIds(props)
  useDirectWatch(props, announce)
  const line = useDeliveryLine(props, announce)
  // Kept between draws, so the many redraws of a running delivery don't hand `renderLocal` a new
  // list each time.
  const stored = useMemo(
    () => attachments.filter(({ mediaId }) => storedIds?.includes(mediaId)).map((item) => named(media, item)),
    [media, attachments, storedIds],
  )
  // Until the store has answered, both lists are empty. Otherwise items that are already here
  // would flash up as cards with "Get".
  const missing = storedIds ? attachments.filter(({ mediaId }) => !storedIds.includes(mediaId)) : []

  return (
    <div className={styles.album} data-checking={!storedIds || undefined}>
      {stored.length > 0 && renderLocal(stored)}
      {missing.map((item) => (
        <div key={item.mediaId} className={styles.card}>
          <Card {...props} attachment={named(media, item)} />
        </div>
      ))}
      {line && (
        <p className={styles.line}>
          <Send className="icon s" aria-hidden />
          {line}
        </p>
      )}
      <span className="sr" role="status">
        {announcement}
      </span>
    </div>
  )
}

/** Nothing comes to a device that wouldn't take it by itself, so its card offers "Get" instead of a wait. */
function viewAsSeenHere({ media, senderId, selfId }: AlbumProps, item: AttachmentDescriptor): DirectView {
  const view = media.directView(item.mediaId)
  // Only a waiting item on the receiving side can change. The sender's own view stays as it is,
  // and so does a file's.
  if (view.state !== 'waiting' || senderId === selfId || item.kind === 'file') return view
  const isTaken =
    item.kind === 'image' ? media.shouldAutoDownload(senderId) : media.shouldAutoDownloadFile(item, senderId)
  // A copy, so that the client's own view keeps its state `waiting`.
  return isTaken ? view : { ...view, state: 'tap' }
}

function Card(props: AlbumProps & { attachment: AttachmentDescriptor }) {
  const { media, attachment, senderId, senderName, selfId, conversationRef } = props
  const senderOnPhoneOnly = useFriendsApi(({ friends }) =>
    friends.some(({ userId, status, mobile }) => userId === senderId && status === 'online' && mobile),
  )
  // A kind that can't be drawn gets no "Get", as fetching it would be of no use here.
  if (attachment.kind === 'unknown') return <MediaUnknownCard attachment={attachment} />
  return (
    <DirectCard
      attachment={attachment}
      view={viewAsSeenHere(props, attachment)}
      who={{ senderName: isolate(senderName), senderOnPhoneOnly, self: senderId === selfId }}
      onWant={() => media.wantDirect(attachment.mediaId, conversationRef)}
    />
  )
}

function useDeliveryLine(props: AlbumProps, announce: (text: string) => void) {
  const { media, attachments, senderId, selfId, conversationRef } = props
  const line = useFriendsApi(({ friends }) => {
    // The line is for the sender alone; a receiver has the cards.
    if (senderId !== selfId) return null
    // Isolated, so that a name written from right to left can't reorder the words around it.
    // Someone who isn't among the friends gets an empty name.
    const nameOf = (id: string) => isolate(friends.find(({ userId }) => userId === id)?.displayName ?? '')
    // The views of all items are merged into one, so the message has a single line however many
    // attachments it has.
    const view = messageView(attachments.map(({ mediaId }) => media.directView(mediaId)))
    return directDeliveryLine(view, nameOf, conversationRef.startsWith('group:'))
  })
  const spoken = line && directLineSpoken(line)
  // Starts with the current words, so a line that is there at the first draw isn't read out.
  const lastSpoken = useRef(spoken)
  useEffect(() => {
    // Only a change from one text to another is spoken: from nothing to "A" is silent, from "A" to
    // "B" says "B".
    if (spoken && lastSpoken.current && spoken !== lastSpoken.current) announce(spoken)
    lastSpoken.current = spoken
  }, [spoken, announce])
  return line
}
