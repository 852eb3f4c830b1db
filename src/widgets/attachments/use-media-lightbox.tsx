import { type ReactNode, useState } from 'react'
import type { OlderPictures, Picture } from '../../domains/media/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { MediaLightbox } from './views.ts'

interface Lightbox {
  openAt(index: number): void
  /** Null while it is closed. */
  node: ReactNode
}

/** Without `more`, the list is complete. */
export function useMediaLightbox(items: readonly Picture[], more?: OlderPictures): Lightbox {
  const [index, setIndex] = useState<number | null>(null)
  const close = () => setIndex(null)
  if (index === null || !items[index]) return { openAt: setIndex, node: null }
  const node = (
    <LazyIsland onFail={close}>
      <MediaLightbox key={index} items={items} index={index} more={more} onClose={close} />
    </LazyIsland>
  )
  return { openAt: setIndex, node }
}
