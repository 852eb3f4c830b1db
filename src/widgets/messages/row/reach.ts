// In a narrow pane the toolbar stands above its row, so the way there leads over another one.
import type { PointerEvent } from 'react'
import { listen } from '../../../ground/ui/overlay/index.ts'
import { LIST } from './list.ts'

const TURN_MS = 80 // for a hand that may be on its way; the next row's toolbar comes no later
const PAUSE_MS = 150 // for one that was, and rests before the last bit; or it has arrived, at the words of the next row
const STEP_PX = 4 // further than it trembles

/**
 * For a row that the pointer leaves: calls `letGo` once the hand isn't on its way to the row's toolbar, which is mostly at
 * once. Until then that toolbar stays, and no other comes. Presses still go to what is under the pointer.
 */
export function keepToolsInReach(left: PointerEvent<HTMLElement>, letGo: () => void) {
  const row = left.currentTarget
  const list = row.closest<HTMLElement>(LIST)
  const tools = row.querySelector('.msg-tools')
  if (!list || !tools || left.pointerType === 'touch' || 'reaching' in list.dataset) return letGo()

  /** Only sideways, so that a hand which moves on to the rows above comes no nearer. */
  const distanceFrom = ({ clientX: x, clientY: y }: { clientX: number; clientY: number }): number => {
    const { top, left, right } = tools.getBoundingClientRect()
    const isBeside = y >= top && y < row.getBoundingClientRect().top
    return isBeside ? Math.max(left - x, x - right) : Number.POSITIVE_INFINITY
  }
  let nearest = distanceFrom(left)
  if (nearest === Number.POSITIVE_INFINITY) return letGo()

  const side = left.clientX < tools.getBoundingClientRect().left ? 1 : -1
  const end = () => {
    clearTimeout(timer)
    stopFollowing()
    delete list.dataset.reaching
    delete row.dataset.reached
    if (!row.matches(':hover')) letGo()
  }
  const follow = (event: MouseEvent) => {
    const distance = distanceFrom(event)
    if (row.matches(':hover') || distance > nearest + STEP_PX) return end()
    // The first event is of the very move that led out of the row.
    if (distance > nearest - STEP_PX && event.movementX * side < STEP_PX) return
    nearest = Math.min(nearest, distance)
    clearTimeout(timer)
    timer = setTimeout(end, PAUSE_MS)
  }
  let timer = setTimeout(end, TURN_MS)
  const stopFollowing = listen(document, 'pointermove', follow)
  list.dataset.reaching = ''
  row.dataset.reached = ''
}
