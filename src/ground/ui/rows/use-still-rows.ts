import { useEffect, useRef, useState } from 'react'
import { endAll, listen, typesText, wasAskedFor, wasPressed } from '../overlay/index.ts'

const HAND_RESTS_MS = 1000 // after the last move; most clicks come sooner
const SENT_RESTS_MS = 5000 // long enough to choose the next row, and to set out for it
const FOCUS_RESTS_MS = 10_000 // long enough to hear a row, and to go on to another
const HAND_INPUTS = ['pointermove', 'pointerdown', 'wheel', 'focusin'] as const

/** What stands in a gap that a row has left. */
export const GAP = { 'data-gap': '' }
const GAP_UNDER_HAND = 'ul:hover [data-gap]'
const FOCUSED_ROW = 'li :focus-visible'

/**
 * Whether the hand is using the mouse or going from control to control, and so may be on its way to something. A list with
 * gaps may hold it for longer: they would close just as it sets out for the next row.
 */
export function useMovingHand(keepsGaps = false): boolean {
  const [isMoving, setIsMoving] = useState(false)
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout> | undefined
    let [handRestsAt, readerRestsAt] = [0, 0]
    function wait() {
      clearTimeout(rest)
      rest = setTimeout(stop, Math.max(handRestsAt, readerRestsAt) - performance.now())
    }
    function noteMove({ type }: Event) {
      const now = performance.now()
      if (type === 'focusin' && document.querySelector(FOCUSED_ROW)) readerRestsAt = now + FOCUS_RESTS_MS
      else handRestsAt = now + HAND_RESTS_MS
      setIsMoving(true)
      wait()
    }

    /** Who has sent something goes on to the next row, or writes on. */
    function noteKey(event: KeyboardEvent) {
      const now = performance.now()
      if (event.key === 'Enter') {
        readerRestsAt = now + SENT_RESTS_MS
        setIsMoving(true)
      } else if (readerRestsAt > now && (typesText(event) || event.isComposing)) readerRestsAt = now
      else return
      wait()
    }
    function stop() {
      if (keepsGaps && document.querySelector(GAP_UNDER_HAND)) rest = setTimeout(stop, HAND_RESTS_MS)
      else setIsMoving(false)
    }
    const forget = () => clearTimeout(rest)
    return endAll(
      ...HAND_INPUTS.map((type) => listen(window, type, noteMove)),
      listen(window, 'keydown', noteKey),
      forget,
    )
  }, [keepsGaps])
  return isMoving
}

export interface StillRows<Row> {
  rows: readonly Row[]
  keyOf(row: Row): string
  /** A row that leaves the list but is still among these stays, too. One that isn't leaves a gap, unless it was the last. */
  among?: readonly Row[]
  /** Its new rows are mostly the person's own, who goes on with them: one that was just asked for takes its place at once. */
  isOwn?: boolean
}

/**
 * Keeps rows in their places while the mouse is used, since it may be on its way to one. New ones come last meanwhile.
 * For a gap, the row that was there is returned: draw nothing in its place.
 */
export function useStillRows<Row>(list: StillRows<Row>): readonly Row[] {
  const isMoving = useMovingHand(list.among !== undefined)
  const shown = useRef(list.rows)
  shown.current = isMoving ? inTheirPlaces(shown.current, list) : list.rows
  return shown.current
}

function inTheirPlaces<Row>(shown: readonly Row[], { rows, keyOf, among, isOwn }: StillRows<Row>): readonly Row[] {
  const isNew = (row: Row) => !shown.some((before) => keyOf(before) === keyOf(row))
  if (isOwn && wasAskedFor() && rows.some(isNew)) return rows
  const now = new Map([...(among ?? []), ...rows].map((row) => [keyOf(row), row]))
  const keepsGaps = among && !wasPressed() // by a key, which leads on to the next row
  const placed = shown.flatMap((row) => now.get(keyOf(row)) ?? (keepsGaps ? row : []))
  const keys = new Set(placed.map(keyOf))
  const all = [...placed, ...rows.filter((row) => !keys.has(keyOf(row)))]
  const isThere = (row: Row) => now.get(keyOf(row)) === row
  return all.slice(0, all.findLastIndex(isThere) + 1)
}
