// Where people were reading: kept for opening a thread again, and for Back.
import { notifyBackChanged } from '../../ground/ui/overlay/index.ts'

/** The main pane, and the compact thread of a call. */
export type ScrollSlot = 'home' | 'call'

export interface NewBelowSnapshot {
  /** The newest message that is already accounted for. */
  tailId: string | null
  count: number
}

export interface SavedThreadScroll {
  /** The conversation's reference. */
  key: string
  anchorId: string
  /** Pixels from the list's top to the row's top; negative when the row begins above the view. */
  offset: number
  newBelow?: NewBelowSnapshot
}

/** A slot holds the position of the thread that last left it. */
const scrollMemory = new Map<ScrollSlot, SavedThreadScroll>()
/** The position that Back is returning to. The slot can't hold it: the thread being left still writes there. */
let resumed: SavedThreadScroll | null = null

export function rememberThreadScroll(slot: ScrollSlot, saved: SavedThreadScroll | null): void {
  if (saved) scrollMemory.set(slot, saved)
  else scrollMemory.delete(slot)
}

export function peekThreadScroll(slot: ScrollSlot, key: string): SavedThreadScroll | null {
  if (slot === 'home' && isResuming(key)) return resumed
  const saved = scrollMemory.get(slot)
  return saved?.key === key ? saved : null
}

export function takeThreadScroll(slot: ScrollSlot, key: string): SavedThreadScroll | null {
  const saved = peekThreadScroll(slot, key)
  if (saved === resumed) resumed = null
  else if (saved) scrollMemory.delete(slot)
  return saved
}

/** Has its thread open at this position when it next shows in the main pane. Null withdraws that. */
export function resumeThreadScroll(saved: SavedThreadScroll | null): void {
  resumed = saved
}

export const isResuming = (key: string): boolean => resumed?.key === key

export function resetThreadScrollMemory(): void {
  scrollMemory.clear()
  resumed = null
}

/** The anchor of a reader who follows the newest message; every other anchor is a message id. */
export const TAIL_ANCHOR = 'tail'

type RestorePosition = (anchor: string, offset: number) => void
type PositionListener = (ref: string, anchor: string, offset: number) => void

const threadPositions = new Map<string, RestorePosition>()
const positionListeners = new Set<PositionListener>()

/** Returns the function that removes this registration, but not a newer one for the same conversation. */
export function registerThreadPosition(ref: string, restore: RestorePosition): () => void {
  threadPositions.set(ref, restore)
  notifyBackChanged()
  return () => {
    if (threadPositions.get(ref) === restore) threadPositions.delete(ref)
    notifyBackChanged()
  }
}

export const threadRestorerOf = (ref: string): RestorePosition | undefined => threadPositions.get(ref)

/** A thread calls this with the position that it leaves by a jump. */
export function recordThreadPosition(ref: string, anchor: string, offset = 0): void {
  for (const listener of positionListeners) listener(ref, anchor, offset)
}

export function onThreadPositionLeft(listener: PositionListener): () => void {
  positionListeners.add(listener)
  return () => void positionListeners.delete(listener)
}
