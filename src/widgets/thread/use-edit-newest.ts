import { useEffect, useRef } from 'react'
import { noteMissedClick, noteRequest } from '../../ground/ui/overlay/index.ts'

const ARRIVAL_WAIT_MS = 3000

interface Newest {
  /** It hasn't arrived yet, and can't be edited before. */
  isOnItsWay: boolean
  /** Returns whether there was one. */
  open(): boolean
}

/** For the Up key. Until a message that is on its way has arrived and opened, nothing that is typed goes elsewhere. */
export function useEditNewest({ isOnItsWay, open }: Newest): () => boolean {
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)

  function endWait() {
    clearTimeout(waiting.current)
    waiting.current = undefined
    noteRequest()
  }
  useEffect(() => {
    if (isOnItsWay || !waiting.current) return
    endWait()
    open()
  })
  useEffect(() => () => clearTimeout(waiting.current), [])

  return () => {
    if (!isOnItsWay) return open()
    clearTimeout(waiting.current)
    waiting.current = setTimeout(endWait, ARRIVAL_WAIT_MS)
    noteMissedClick()
    return true
  }
}
