// How the person has arranged the tiles.
import { patched } from '../../ground/state/records.ts'
import { type CallTile, participantOf, SELF } from './tiles.ts'

export interface Arrangement {
  layout: 'grid' | 'speaker'
  pinned: string | null
  /** The ids of the tiles whose video the person has hidden. */
  hiddenVideos: readonly string[]
}

export const FIRST_ARRANGEMENT: Arrangement = { layout: 'grid', pinned: null, hiddenVideos: [] }

/** A pin counts only in speaker view. */
export const pinnedOnStage = ({ layout, pinned }: Arrangement) => (layout === 'speaker' ? pinned : null)

/** The tile on the stage in speaker view. A shared screen gets there only by a pin. */
export function focusTileId(tiles: readonly CallTile[], pinned: string | null, activeSpeaker: string | null): string {
  const wanted = pinned ?? activeSpeaker ?? tiles.find((tile) => !tile.isSelf && !tile.isScreen)?.id
  return tiles.find(({ id }) => id === wanted)?.id ?? SELF
}

export const shownVideo = (tile: CallTile, { hiddenVideos }: Arrangement) =>
  hiddenVideos.includes(tile.id) ? null : tile.videoTrack

export function withVideoToggled(arrangement: Arrangement, tileId: string): Arrangement {
  const others = arrangement.hiddenVideos.filter((id) => id !== tileId)
  return { ...arrangement, hiddenVideos: arrangement.hiddenVideos.includes(tileId) ? others : [...others, tileId] }
}

/** A pin ends with its tile. A hidden video stays hidden for as long as its person is there. */
export function pruned(arrangement: Arrangement, tiles: readonly CallTile[]): Arrangement {
  const exists = (tileId: string | null) => tiles.some(({ id }) => id === tileId)
  const { pinned, hiddenVideos } = arrangement
  const stillHidden = hiddenVideos.filter((id) => exists(participantOf(id)))
  return patched(arrangement, {
    pinned: exists(pinned) ? pinned : null,
    hiddenVideos: stillHidden.length === hiddenVideos.length ? hiddenVideos : stillHidden,
  })
}

type Band = readonly [fromAspect: number, columns: number]

/** By the number of tiles. Below the first band there is one column. */
const BANDS: readonly (readonly Band[])[] = [
  [],
  [],
  [[1, 2]],
  [
    [32 / 27, 2],
    [8 / 3, 3],
  ],
  [
    [8 / 9, 2],
    [32 / 9, 4],
  ],
  [
    [32 / 45, 2],
    [16 / 9, 3],
    [40 / 9, 5],
  ],
  [
    [16 / 27, 2],
    [16 / 9, 3],
    [16 / 3, 6],
  ],
]
const CROWD_BANDS: readonly Band[] = [
  [0, 2],
  [1, 3],
  [12 / 5, 4],
]

/** `aspect` is the width of the grid's box divided by its height. */
export const gridColumns = (tileCount: number, aspect: number): number =>
  (BANDS[tileCount] ?? CROWD_BANDS).findLast(([from]) => aspect >= from)?.[1] ?? 1
