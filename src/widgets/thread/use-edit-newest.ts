import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useStable } from '../../ground/state/latest.ts'
import { listen, noteAwaited, noteRequest } from '../../ground/ui/overlay/index.ts'

const ARRIVAL_WAIT_MS = 3000

interface Newest {
  /** It hasn't arrived yet, and can't be edited before. */
  isOnItsWay: boolean
  /** Returns whether there was one. */
  open(): boolean
}

interface Wait {
  timer: ReturnType<typeof setTimeout>
  handsRest(): Promise<boolean>
}

/**
 * For the Up key. Until a message that is on its way has arrived and opened, nothing that is typed goes elsewhere. Whoever
 * has begun by then has lost the first letters, so the rest isn't taken either: it opens when they pause.
 */
export function useEditNewest({ isOnItsWay, open }: Newest): () => boolean {
  const waiting = useRef<Wait>(undefined)
  const isGone = useRef(false)
  const openNow = useStable(open)

  function stopWaiting() {
    clearTimeout(waiting.current?.timer)
    waiting.current = undefined
  }
  async function endWait({ handsRest }: Wait, hasArrived: boolean) {
    stopWaiting()
    if (!(await handsRest()) || isGone.current) return
    noteRequest()
    if (hasArrived) flushSync(openNow) // the next letter would still reach the composer
  }
  useEffect(() => {
    if (!isOnItsWay && waiting.current) void endWait(waiting.current, true)
  })
  const changeMind = useStable((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !waiting.current) return
    stopWaiting()
    noteRequest()
  })
  useEffect(() => listen(window, 'keydown', changeMind, true), [changeMind])
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
      clearTimeout(waiting.current?.timer)
    }
  }, [])

  return () => {
    if (!isOnItsWay) return open()
    stopWaiting()
    const wait: Wait = { handsRest: noteAwaited(), timer: setTimeout(() => endWait(wait, false), ARRIVAL_WAIT_MS) }
    waiting.current = wait
    return true
  }
}
