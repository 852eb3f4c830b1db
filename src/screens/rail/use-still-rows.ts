import { useEffect, useState } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { endAll, listen } from '../../ground/ui/overlay/index.ts'

const HAND_RESTS_MS = 1000 // after the last move; most clicks come sooner

/** Keeps rows in their places while the mouse is used, since it may be on its way to one. New ones come last meanwhile. */
export function useStillRows<Row>(rows: readonly Row[], keyOf: (row: Row) => string): readonly Row[] {
  const [places, setPlaces] = useState<ReadonlyMap<string, number> | null>(null)
  const latest = useLatest(rows)

  useEffect(() => {
    let rest: ReturnType<typeof setTimeout> | undefined
    function keepStill() {
      if (rest === undefined) setPlaces(new Map(latest.current.map((row, place) => [keyOf(row), place])))
      clearTimeout(rest)
      rest = setTimeout(() => {
        rest = undefined
        setPlaces(null)
      }, HAND_RESTS_MS)
    }
    const forget = () => clearTimeout(rest)
    return endAll(listen(window, 'pointermove', keepStill), listen(window, 'wheel', keepStill), forget)
  }, [keyOf, latest])

  if (!places) return rows
  const placeOf = (row: Row) => places.get(keyOf(row)) ?? places.size
  return rows.toSorted((a, b) => placeOf(a) - placeOf(b))
}
