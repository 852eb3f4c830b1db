import { createContext, useContext, useEffect, useState } from 'react'
import { letterOf } from '../../ground/ui/overlay/index.ts'

/** While true, the call's views add their technical details. */
export const DiagnosticsContext = createContext(false)

export const useDiagnosticsMode = (): boolean => useContext(DiagnosticsContext)

/** Flipped by Ctrl+Shift+D, and off at every start. */
export function useAudioDebugToggle(): boolean {
  const [on, setOn] = useState(false)
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!event.ctrlKey || !event.shiftKey || letterOf(event) !== 'd') return
      event.preventDefault()
      if (!event.repeat) setOn((before) => !before)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
  return on
}
