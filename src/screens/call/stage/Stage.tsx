/*
 * Draws the tiles of a call, either as an even grid or with one tile on the stage and the rest in
 * a strip. The focused tile's id decides between the two: null means grid. It is derived from the
 * tiles, the arrangement and the voices, while the column count follows the measured size of the
 * box and the number of tiles.
 */
import { memo, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { derived, useSelected } from '../../../ground/state/source.ts'
import { styleVariables } from '../../../ground/ui/controls/index.ts'
import { focusTileId, gridColumns } from '../arrangement.ts'
import { ParticipantTile, type TilePlace } from '../tile/ParticipantTile.tsx'
import { useCallView } from '../view.ts'
import styles from './Stage.module.css'
import { StageNotices } from './StageNotices.tsx'

/** The id of the tile on the stage; null in grid view. */
export function useFocusTileId(): string | null {
  const { tiles, arrangement, voices } = useCallView()
  // The memo keeps one derived source across renders, so the subscription isn't rebuilt each time.
  const focus = useMemo(
    () =>
      derived([tiles, arrangement, voices], () => {
        const { layout, pinned } = arrangement.get()
        return layout === 'grid' ? null : focusTileId(tiles.get(), pinned, voices.get().active)
      }),
    [tiles, arrangement, voices],
  )
  return useSelected(focus, (id) => id)
}

function useGridColumns(box: RefObject<Element | null>, tileCount: number): number {
  const [columns, setColumns] = useState(1)
  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    const measure = () => {
      const { width, height } = element.getBoundingClientRect()
      // A box without height has no usable aspect, so the last column count stands.
      if (height > 0) setColumns(gridColumns(tileCount, width / height))
    }
    // Measuring in the layout effect sets the columns before the first paint. The observer then
    // follows later resizes, and a new tile count runs the effect again.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [box, tileCount])
  return columns
}

function placeOf(tileId: string, focusId: string | null): TilePlace {
  if (focusId === null) return 'grid'
  return tileId === focusId ? 'stage' : 'strip'
}

/** Both layouts keep the tiles in one list, so that a change of layout or speaker interrupts neither sound nor picture. */
export const Stage = memo(function Stage({ groupCallName }: { groupCallName?: string }) {
  const tiles = useSelected(useCallView().tiles, (all) => all)
  const focusId = useFocusTileId()
  const box = useRef<HTMLDivElement>(null)
  // The rows follow from the columns: 7 tiles in 3 columns need 3 rows, the last one partly
  // filled.
  const columns = useGridColumns(box, tiles.length)
  return (
    <div className={styles.stage}>
      <StageNotices groupCallName={groupCallName} />
      <div ref={box} className={styles.box}>
        <div
          className={focusId === null ? styles.grid : styles.speaker}
          style={styleVariables({ '--cols': columns, '--rows': Math.ceil(tiles.length / columns) })}
        >
          {tiles.map((tile) => (
            <ParticipantTile key={tile.id} tile={tile} place={placeOf(tile.id, focusId)} />
          ))}
        </div>
      </div>
    </div>
  )
})
