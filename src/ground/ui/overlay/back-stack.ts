/** A higher rank is undone first. */
const BACK_RANK = {
  panelPage: 30,
  modal: 50,
  modalStep: 55,
  popover: 60,
  viewer: 70, // opened from inside a popover, and closed without it
  block: 90,
} as const

export type BackRank = keyof typeof BACK_RANK

/** Both fields are read when they are needed, so a layer can change without losing its place in the stack. */
export interface BackLayer {
  /** Null blocks: Back does nothing while this layer is on top. */
  readonly onBack: (() => void) | null
  readonly label?: string | undefined
}

interface BackStack {
  add(rank: BackRank, layer: BackLayer): () => boolean
  /** The newest layer of the highest rank. */
  top(): BackLayer | undefined
}

export function createBackStack(): BackStack {
  const entries = new Set<{ rank: number; layer: BackLayer }>()
  return {
    add(rank, layer) {
      const entry = { rank: BACK_RANK[rank], layer }
      entries.add(entry)
      return () => entries.delete(entry)
    },
    top: () => [...entries].sort((a, b) => a.rank - b.rank).at(-1)?.layer,
  }
}
