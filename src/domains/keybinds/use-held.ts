import { useLayoutEffect, useState } from 'react'
import { holdVkOf, type KeyBinding } from './binding.ts'

/** In doubt the microphone stays closed: locking the screen releases push to talk, but not push to mute. */
const RELEASE_RULES = {
  pushToTalk: { endsAtLock: true, endsBySyntheticRelease: true },
  pushToMute: { endsAtLock: false, endsBySyntheticRelease: false },
}

/** Whether the action's key is down. A key that is no longer watched counts as up, since no release will come. */
export function useHeld(action: keyof typeof RELEASE_RULES, watched: KeyBinding | undefined): boolean {
  const [held, setHeld] = useState(false)
  const watchedVk = watched && holdVkOf(watched)

  useLayoutEffect(() => {
    const bridge = window.palvorin
    if (!bridge || watchedVk === undefined) return
    const { endsAtLock, endsBySyntheticRelease } = RELEASE_RULES[action]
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
