/*
 * Shows one picture of a message as a tile, following the state that usePicture reports. The
 * blurred placeholder lies at the bottom in each state. On top comes the picture as a button that
 * opens it, a spinner while it loads, or a TileOverlay that explains the state and may offer an
 * action. As these replace one another, the tile itself takes the focus in between, so that
 * keyboard users keep their place.
 */
import { useLayoutEffect, useRef } from 'react'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import { type Picture, useMayMove, usePicture } from '../../../domains/media/index.ts'
import { classNames, savedBy } from '../../../ground/ui/controls/index.ts'
import { Placeholder, Spinner } from '../parts.tsx'
import { useSaveCopy } from '../use-save-copy.ts'
import styles from './MediaImage.module.css'
import { StillPicture } from './StillPicture.tsx'
import { TileOverlay } from './TileOverlay.tsx'

interface MediaImageProps extends Picture {
  /** Shows what is stored, and fetches only after a tap. */
  noAutoDownload?: boolean
  /** Scales the picture down to fit, where it would be cropped to fill. */
  whole?: boolean
  onOpen(): void
}

/** One picture. It fills its positioned parent, which gives it its shape. */
export function MediaImage({ noAutoDownload, whole, onOpen, ...picture }: MediaImageProps) {
  // The second argument is the only place where noAutoDownload has an effect: it picks "stored"
  // over "tile".
  const { state, url, motion, asking, media, canRequest, act, saveCopy } = usePicture(
    picture,
    noAutoDownload ? 'stored' : 'tile',
  )
  const { attachment } = picture
  const name = safeFileName(attachment.name)
  const save = useSaveCopy()

  // The tile holds the focus between the button that was pressed and the one that follows it.
  const tile = useRef<HTMLDivElement>(null)
  // The hook has to run on each render, so a picture without motion passes an area of 0. One of
  // 600 by 400 passes 240000. When the answer is no, the first frame is drawn in place of the
  // moving image.
  const moves = useMayMove(tile, motion ? motion.size[0] * motion.size[1] : 0)
  // Has no dependency list, so it runs after each render and catches the one that brings the next
  // button. It acts only while the tile itself has the focus, and so doesn't pull it from
  // elsewhere.
  useLayoutEffect(() => {
    if (document.activeElement === tile.current) tile.current?.querySelector('button')?.focus({ preventScroll: true })
  })
  function tap() {
    // Comes before act, which may lead to the pressed button being removed: the browser would drop
    // the focus along with it.
    if (state !== 'expired') tile.current?.focus({ preventScroll: true })
    act()
  }

  return (
    <div
      ref={tile}
      tabIndex={-1}
      className={styles.tile}
      data-state={state}
      data-media-id={attachment.mediaId}
      data-media-mime={attachment.mime}
      data-media-name={attachment.name}
    >
      <Placeholder blurhash={attachment.blurhash} />
      {state === 'ready' && url && (
        <button
          ref={savedBy(() => save(saveCopy(name)))}
          type="button"
          className={classNames('bare', styles.open)}
          title={name}
          aria-label={`Open image ${name}`}
          onClick={onOpen}
        >
          {motion && !moves ? (
            <StillPicture {...motion} name={name} className={classNames(whole && styles.whole)} />
          ) : (
            <img
              className={classNames(whole && styles.whole)}
              src={url}
              alt={name}
              draggable={false}
              loading="lazy"
              decoding="async"
            />
          )}
        </button>
      )}
      {state === 'loading' && (
        <span className={classNames(styles.face, styles.waiting)}>
          <Spinner />
        </span>
      )}
      {media && state !== 'ready' && state !== 'loading' && (
        <TileOverlay state={state} canRequest={canRequest} busy={asking} onTap={tap} />
      )}
    </div>
  )
}
