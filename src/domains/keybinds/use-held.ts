import { useLayoutEffect, useState } from 'react'
import { holdVkOf, type KeyBinding } from './binding.ts'

/** In doubt the microphone stays closed: a lock lets go of push to talk, and only a real release of push to mute. */
const DOUBTS = {
  pushToTalk: { endsAtLock: true, endsBySyntheticRelease: true },
  pushToMute: { endsAtLock: false, endsBySyntheticRelease: false },
}

/** Whether the action's key is down. A key that is no longer watched counts as up, since its release will never come. */
export function useHeld(action: keyof typeof DOUBTS, watched: KeyBinding | undefined): boolean {
  const [held, setHeld] = useState(false)
  const watchedVk = watched && holdVkOf(watched)

  useLayoutEffect(() => {
    const bridge = window.palvorin
    if (!bridge || watchedVk === undefined) return
    const { endsAtLock, endsBySyntheticRelease } = DOUBTS[action]
    const stopEdges = bridge.keybinds.onHold((vk, down, synthetic) => {
      if (vk === watchedVk && (down || !synthetic || endsBySyntheticRelease)) setHeld(down)
    })
    const stopLocks = bridge.onScreenLocked((locked) => {
      if (locked && endsAtLock) setHeld(false)
    })
    return () => {
      stopEdges()
      stopLocks()
      setHeld(false)
    }
  }, [action, watchedVk])

  return held
}
