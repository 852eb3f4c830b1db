import type { SyntheticEvent } from 'react'

/** Adds a listener; returns the function that removes it. */
export function listen<Type extends keyof DocumentEventMap>(
  target: EventTarget,
  type: Type,
  listener: (event: DocumentEventMap[Type]) => void,
  capture = false,
): () => void {
  // The name decides the event's type, which `EventTarget` itself can't express.
  const untyped = listener as EventListener
  target.addEventListener(type, untyped, capture)
  return () => target.removeEventListener(type, untyped, capture)
}

export const endAll =
  (...ends: (() => void)[]) =>
  () => {
    for (const end of ends) end()
  }

/** React also bubbles events out of portals; true only for events from the element's own DOM subtree. */
export const happenedInside = ({ target, currentTarget }: SyntheticEvent): boolean =>
  target instanceof Node && currentTarget.contains(target)
