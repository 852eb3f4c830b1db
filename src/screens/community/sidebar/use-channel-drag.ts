import { type DragEvent, type KeyboardEvent, useState } from 'react'
import type { ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { orderAfterDrop, orderAfterStep } from './channel-order.ts'

const STEP_OF_KEY: Record<string, -1 | 1> = { ArrowUp: -1, ArrowDown: 1 }

export type ChannelDrag = ReturnType<ReturnType<typeof useChannelDrag>>

/** Returns what makes a channel's row movable by mouse and keyboard. Rows move only when the server has answered. */
export function useChannelDrag({ id: communityId, channels }: CommunityRecord) {
  const reorderChannels = useCommunitiesApi((api) => api.reorderChannels)
  const [dragged, setDragged] = useState<ChannelRecord>()
  const [hoveredId, setHoveredId] = useState<string>()
  const commitChannelOrder = (order: string[] | null) => order && reorderChannels(communityId, order)

  function endDrag() {
    setDragged(undefined)
    setHoveredId(undefined)
  }

  return (channel: ChannelRecord) => ({
    draggable: true,
    'aria-keyshortcuts': 'Alt+ArrowUp Alt+ArrowDown',
    'data-dragging': dragged?.id === channel.id || undefined,
    'data-drop-target': (hoveredId === channel.id && dragged?.id !== channel.id) || undefined,
    onDragStart: () => setDragged(channel),
    onDragEnd: endDrag,
    onDragOver(event: DragEvent) {
      if (dragged?.kind !== channel.kind) return
      event.preventDefault()
      setHoveredId(channel.id)
    },
    onDrop(event: DragEvent) {
      event.preventDefault()
      commitChannelOrder(orderAfterDrop(channels, dragged?.id, channel.id))
      endDrag()
    },
    onKeyDown(event: KeyboardEvent) {
      const step = STEP_OF_KEY[event.key]
      if (!step || !event.altKey) return
      event.preventDefault()
      commitChannelOrder(orderAfterStep(channels, channel, step))
    },
  })
}
