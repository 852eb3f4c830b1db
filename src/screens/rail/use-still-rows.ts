import { useEffect, useRef, useState } from 'react'

const HAND_RESTS_MS = 1000 // after the last move; most clicks come sooner

/**
 * Keeps rows in their places while the pointer moves over them or they scroll under it, since a click may be on its way to
 * one. New ones come last meanwhile.
 */
export function useStillRows<Row>(rows: readonly Row[], keyOf: (row: Row) => string) {
  const [places, setPlaces] = useState<ReadonlyMap<string, number> | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  function keepStill() {
    if (!places) setPlaces(new Map(rows.map((row, place) => [keyOf(row), place])))
    clearTimeout(timer.current)
    timer.current = setTimeout(setPlaces, HAND_RESTS_MS, null)
  }
  if (!places) return { rows, keepStill }
  const placeOf = (row: Row) => places.get(keyOf(row)) ?? places.size
  return { rows: rows.toSorted((a, b) => placeOf(a) - placeOf(b)), keepStill }
}
