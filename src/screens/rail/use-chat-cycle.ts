import { useEffect } from 'react'
import { remoteControlActive } from '../../domains/calls/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { closeAllPopovers, isComposing } from '../../ground/ui/overlay/index.ts'

type Direction = 1 | -1

function chatCycleDirection({ code, ctrlKey, altKey, metaKey, shiftKey }: KeyboardEvent): Direction | null {
  if (code !== 'Tab' || !ctrlKey || altKey || metaKey) return null
  return shiftKey ? -1 : 1
}

function cycleTarget<Target>(targets: readonly Target[], current: number, direction: Direction): Target | undefined {
  if (targets.length < 2) return undefined
  if (current < 0) return targets.at(direction === 1 ? 0 : -1)
  return targets.at((current + direction) % targets.length)
}

/** Ctrl+Tab and Ctrl+Shift+Tab step through `targets` from anywhere in the window. `current` is -1 for none. */
export function useChatCycle<Target>(targets: readonly Target[], current: number, select: (target: Target) => void) {
  const onKeyDown = useStable((event: KeyboardEvent) => {
    const direction = chatCycleDirection(event)
    if (!direction || isComposing(event) || remoteControlActive()) return
    if (document.querySelector('[aria-modal="true"]')) return
    event.preventDefault()
    event.stopPropagation()

    const target = event.repeat ? undefined : cycleTarget(targets, current, direction)
    if (target === undefined) return
    closeAllPopovers()
    select(target)
  })

  useEffect(() => {
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [onKeyDown])
}
