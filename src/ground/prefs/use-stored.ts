import { useCallback, useState } from 'react'
import { patched } from '../state/records.ts'

/** A stored record as state: read once, and every change is written at once. Both functions must be stable. */
export function useStored<Fields extends object>(load: () => Fields, save: (changes: Partial<Fields>) => void) {
  const [fields, setFields] = useState(load)
  const change = useCallback(
    (changes: Partial<Fields>) => {
      save(changes)
      setFields((held) => patched(held, changes))
    },
    [save],
  )
  return [fields, change] as const
}
