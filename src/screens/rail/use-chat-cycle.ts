import { useEffect, useRef } from 'react'
import { remoteControlActive } from '../../domains/calls/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { REACTION_MS } from '../../ground/ui/controls/index.ts'
import { closeAllPopovers, endAll, isComposing, listen } from '../../ground/ui/overlay/index.ts'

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

/** Gives the order that was on the screen as the person chose: a message may have turned it right before the key. */
function useOrderSeen<Target>(targets: readonly Target[]) {
  const orders = useRef([{ since: Number.NEGATIVE_INFINITY, targets }])
  useEffect(() => {
    const isSeen = ({ since }: { since: number }) => performance.now() - since > REACTION_MS
    const seen = orders.current.findLastIndex(isSeen)
    orders.current = [...orders.current.slice(Math.max(seen, 0)), { since: performance.now(), targets }]
  }, [targets])
  return () => {
    const [first, ...later] = orders.current
    const seen = later.findLast(({ since }) => performance.now() - since > REACTION_MS)
    const order = (seen ?? first)?.targets ?? []
    return order.length < targets.length ? targets : order // new ones count at once
  }
}

/** Ctrl+Tab and Ctrl+Shift+Tab step through `targets` from anywhere in the window. */
export function useChatCycle<Target>(
  targets: readonly Target[],
  isCurrent: (target: Target) => boolean,
  select: (target: Target) => void,
) {
  const orderSeen = useOrderSeen(targets)
  /** The same until Ctrl is let go, for whoever has counted the steps. */
  const order = useRef<readonly Target[]>(null)
  const onKeyDown = useStable((event: KeyboardEvent) => {
    const direction = chatCycleDirection(event)
    if (!direction || isComposing(event) || remoteControlActive()) return
    if (document.querySelector('[aria-modal="true"]')) return
    event.preventDefault()
    event.stopPropagation()

    order.current ??= orderSeen()
    const { current } = order
    const target = event.repeat ? undefined : cycleTarget(current, current.findIndex(isCurrent), direction)
    if (target === undefined) return
    closeAllPopovers()
    select(target)
  })

  useEffect(() => {
    const endWalk = () => {
      order.current = null
    }
    return endAll(
      listen(window, 'keydown', onKeyDown, true),
      listen(window, 'keyup', ({ key }) => key === 'Control' && endWalk(), true),
      listen(window, 'blur', endWalk),
    )
  }, [onKeyDown])
}
