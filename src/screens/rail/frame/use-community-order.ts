import { type DragEvent, type KeyboardEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { orderCommunities, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { loadCommunityOrder, saveCommunityOrder } from '../../../ground/prefs/index.ts'
import { bare } from '../../../ground/ui/overlay/index.ts'

type Ids = readonly string[]

/** Not text, so that a text box under the pointer doesn't take the drop. */
const DRAG_TYPE = 'application/x-palvorin-community'

const KEY_STEPS: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

function movedBefore(ids: Ids, id: string, targetId: string): Ids {
  const others = ids.filter((each) => each !== id)
  const at = others.indexOf(targetId)
  return at < 0 || others.length === ids.length ? ids : others.toSpliced(at, 0, id)
}

function movedBy(ids: Ids, id: string, step: number): Ids {
  const from = ids.indexOf(id)
  const neighbour = ids[from + step]
  return neighbour === undefined ? ids : ids.with(from, neighbour).with(from + step, id)
}

/** The communities in this device's order, and the events of an icon that change it. */
export function useCommunityOrder() {
  const [order, setOrder] = useState<Ids>(loadCommunityOrder)
  const [drag, setDrag] = useState<{ id: string; overId: string | null } | null>(null)
  const ids = useCommunitiesApi(({ communities }) => orderCommunities(communities, order).map(({ id }) => id))

  function arrange(next: Ids) {
    if (next === ids) return
    saveCommunityOrder(next)
    setOrder(next)
  }

  const eventsOf = (id: string) => ({
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'move'
      dataTransfer.setData(DRAG_TYPE, id)
      setDrag({ id, overId: null })
    },
    onDragOver(event: DragEvent) {
      if (!drag) return
      event.preventDefault()
      if (drag.overId !== id) setDrag({ ...drag, overId: id })
    },
    onDragLeave: () => setDrag((held) => (held?.overId === id ? { ...held, overId: null } : held)),
    onDrop(event: DragEvent) {
      if (!drag) return
      event.preventDefault()
      arrange(movedBefore(ids, drag.id, id))
      setDrag(null)
    },
    onDragEnd: () => setDrag(null),
    onKeyDown(event: KeyboardEvent) {
      const step = KEY_STEPS[event.key]
      if (!step || !bare(event)) return
      event.preventDefault()
      const icon = event.currentTarget
      flushSync(() => arrange(movedBy(ids, id, step)))
      icon.scrollIntoView({ block: 'nearest' })
    },
  })

  // An icon that is removed while it is dragged never reports the drag's end.
  return { ids, drag: drag && ids.includes(drag.id) ? drag : null, eventsOf }
}
