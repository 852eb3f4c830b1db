import { useEffect, useRef, useState } from 'react'

const HAND_RESTS_MS = 1000 // after the last move; most clicks come sooner

/** Keeps rows in their places while the pointer moves over them, since a click may be on its way to one. */
export function useStillRows<Row>(rows: readonly Row[], keyOf: (row: Row) => string) {
  const [places, setPlaces] = useState<readonly string[] | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  function onPointerMove() {
    if (!places) setPlaces(rows.map(keyOf))
    clearTimeout(timer.current)
    timer.current = setTimeout(setPlaces, HAND_RESTS_MS, null)
  }
  const still = places?.flatMap((key) => rows.find((row) => keyOf(row) === key) ?? [])
  return { rows: still ?? rows, onPointerMove }
}
