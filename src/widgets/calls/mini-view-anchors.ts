import type { Source } from '../../ground/state/source.ts'
import { createStore } from '../../ground/state/store.ts'

const anchors = createStore<readonly Element[]>([])

/** The small view of a call stands over the first of these that is visible. */
export const miniViewAnchors: Source<readonly Element[]> = anchors

/** Returns the function that removes the element again. */
export function registerMiniViewAnchor(element: Element): () => void {
  anchors.update((all) => [...all, element])
  return () => anchors.update((all) => all.filter((other) => other !== element))
}
