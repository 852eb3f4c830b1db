/*
 * Tells a direct album which of its items are on this device and when their delivery changes.
 * `useStoredIds` asks the store at the start and again after events that may have brought a file.
 * `useDirectWatch` subscribes to the delivery states, redraws its component and words the
 * announcements. Both effects depend on the joined ids and read the list itself through `latest`,
 * so an equal list in a new array doesn't subscribe again.
 */
import { useEffect, useReducer, useState } from 'react'
import type { AttachmentDescriptor, MediaDirectState } from '../../../../shared/frames/index.ts'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import type { MediaClient } from '../../../domains/media/index.ts'
import { useLatest } from '../../../ground/state/latest.ts'

export interface DirectItems {
  media: MediaClient
  attachments: readonly AttachmentDescriptor[]
  senderId: string
  conversationRef: string
}

/** The effects follow the ids: a message that is drawn again may bring another list of the same items. */
const keyOf = ({ attachments }: DirectItems) => attachments.map(({ mediaId }) => mediaId).join(' ')

const isStored = (media: MediaClient, { kind, mediaId, mime }: AttachmentDescriptor, senderId: string) =>
  (kind === 'image' ? media.hasLocal(mediaId, mime, senderId) : media.hasLocalFile(mediaId, senderId)).catch(
    () => false,
  )

/** The ids of the items that are on this device; null until the store has answered. */
export function useStoredIds(items: DirectItems): readonly string[] | null {
  const { media, senderId } = items
  const latest = useLatest(items.attachments)
  const key = keyOf(items)
  const [stored, setStored] = useState<readonly string[] | null>(null)

  useEffect(() => {
    const mediaIds = key.split(' ')
    // Checks can overlap and finish in any order. `begun` numbers them, and `shown` is the newest
    // one whose answer was taken.
    let begun = 0
    let shown = 0
    async function check() {
      const turn = ++begun
      const found = await Promise.all(latest.current.map((item) => isStored(media, item, senderId)))
      // If check 2 answers before check 1, `shown` is 2, and the late answer is dropped because 1
      // < 2.
      if (turn < shown) return
      shown = turn
      // Answers are matched to ids by position, which works because equal keys mean the same ids
      // in the same order.
      const ids = mediaIds.filter((_, at) => found[at])
      // The old array is returned for the same ids, so React sees no change and lists memoized on
      // it stay.
      setStored((old) => (old?.join() === ids.join() ? old : ids))
    }
    // Subscribed before the first check, so a file that arrives while it runs sets off another
    // one. File progress isn't filtered by id: each report leads to a check.
    const stops = [
      media.onDirect((id) => mediaIds.includes(id) && media.directView(id).state === 'delivered' && check()),
      media.onLocalReady((id) => mediaIds.includes(id) && check()),
      media.onFileProgress(check),
    ]
    void check()
    return () => {
      // No turn reaches infinity, so a check still running after the cleanup can't set state.
      shown = Number.POSITIVE_INFINITY
      for (const stop of stops) stop()
    }
  }, [media, senderId, key, latest])

  return stored
}

/**
 * Only a receive that was seen to begin has an end to tell: `sending` to `delivered` is received,
 * `sending` back to `waiting` is broken off. A step from `waiting` straight to `delivered` stays
 * silent.
 */
function announcementOf(label: string, before: MediaDirectState | undefined, now: MediaDirectState | undefined) {
  if (now === before) return null
  if (now === 'sending') return `Receiving ${label}`
  if (before !== 'sending') return null
  if (now === 'delivered') return `${label} received`
  return now === 'waiting' ? `${label} didn’t arrive — it will be tried again` : null
}

/** Asks the server about the items, redraws when their views change, and announces a receive's start and end. */
export function useDirectWatch(items: DirectItems, announce: (text: string) => void): void {
  const { media, conversationRef } = items
  const latest = useLatest(items.attachments)
  const key = keyOf(items)
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)

  useEffect(() => {
    // Seeded with the present states, so the first event is compared with what was already shown
    // and an old state isn't announced.
    const states = new Map(key.split(' ').map((mediaId) => [mediaId, media.directView(mediaId).state]))
    function onChange(mediaId: string) {
      const item = latest.current.find((attachment) => attachment.mediaId === mediaId)
      // The client reports changes for items of other messages too.
      if (!item) return
      const { state } = media.directView(mediaId)
      const label = safeFileName(item.name || media.directName(mediaId) || 'Attachment')
      const text = announcementOf(label, states.get(mediaId), state)
      // Stored after the comparison, as the text needs the state before this change.
      states.set(mediaId, state)
      if (text) announce(text)
      redraw()
    }
    // The listener comes before the watches, so an answer to them can't be missed.
    const stops = [media.onDirect(onChange), ...[...states.keys()].map((id) => media.watchDirect(id, conversationRef))]
    // A view may have changed between the draw and this effect.
    redraw()
    return () => {
      for (const stop of stops) stop()
    }
  }, [media, conversationRef, key, latest, announce])
}
