// Writes that nobody answers directly: their controls rest until a new list arrives, or for a few seconds.
import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'

const PENDING_MARK_MS = 8000
const NONE: ReadonlySet<never> = new Set()

/** `markOnce` sends unless that key is still marked. A new `list` drops all marks. */
export function usePendingMarks<Key>(list: unknown) {
  const [marks, setMarks] = useState<{ list: unknown; keys: ReadonlySet<Key> } | null>(null)
  useEffect(() => (marks ? systemClock.after(PENDING_MARK_MS, () => setMarks(null)) : undefined), [marks])
  const marked: ReadonlySet<Key> = marks && marks.list === list ? marks.keys : NONE

  function markOnce(key: Key, send: () => void) {
    if (marked.has(key)) return
    setMarks({ list, keys: new Set([...marked, key]) })
    send()
  }
  return { marked, markOnce }
}
