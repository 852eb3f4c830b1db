import ChevronLeft from 'lucide-react/icons/chevron-left'
import ChevronRight from 'lucide-react/icons/chevron-right'
import Download from 'lucide-react/icons/download'
import LoaderCircle from 'lucide-react/icons/loader-circle'
import X from 'lucide-react/icons/x'
import { useLayoutEffect, useRef } from 'react'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import {
  type LightboxPager,
  type MediaTileState,
  mediaTileFace,
  type OlderPictures,
  type Picture,
  useLightboxPager,
  usePicture,
} from '../../../domains/media/index.ts'
import { Button, IconButton, REPEATABLE, savedBy, styleVariables } from '../../../ground/ui/controls/index.ts'
import { FileName } from '../../../ground/ui/identity/index.ts'
import { focusIfDropped, Viewer } from '../../../ground/ui/overlay/index.ts'
import { usePlaceholderUrl } from '../placeholder.ts'
import { useSaveCopy } from '../use-save-copy.ts'
import styles from './MediaLightbox.module.css'

/**
 * The right arrow steps to a higher index, which is also the direction in which older pictures are
 * loaded.
 */
const STEP_OF_KEY: Record<string, -1 | 1> = { ArrowLeft: -1, ArrowRight: 1 }

interface MediaLightboxProps {
  items: readonly Picture[]
  /** Where it opens. */
  index: number
  more?: OlderPictures
  onClose(): void
}

/** One picture at a time, over the whole window. */
export function MediaLightbox({ items, index, more, onClose }: MediaLightboxProps) {
  const pager = useLightboxPager(items.length, index, more)
  // Undefined when the list is empty or has become shorter than the index. Nothing is rendered
  // then.
  const picture = items[pager.index]
  return picture && <Stage picture={picture} pager={pager} count={items.length} onClose={onClose} />
}

function Stage({
  picture,
  pager,
  count,
  onClose,
}: {
  picture: Picture
  pager: LightboxPager
  count: number
  onClose(): void
}) {
  const { state, url, asking, media, canRequest, act, saveCopy } = usePicture(picture, 'opened')
  const name = safeFileName(picture.attachment.name)
  // Narrows the state to those that need a message. "placeholder" is left out as well, so a
  // picture that isn't fetched yet shows its blurred form without a status.
  const failure = state === 'ready' || state === 'loading' || state === 'placeholder' ? null : state
  const followSave = useSaveCopy()
  // Shared by the button in the bar and by the picture's own save handler, so both follow the copy
  // in the same way.
  const save = () => followSave(saveCopy(name))
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => focusIfDropped(box.current)) // a pressed "Retry" has gone

  function step(event: KeyboardEvent) {
    const delta = STEP_OF_KEY[event.key]
    // Keys other than the two arrows leave here, before preventDefault, and keep their usual
    // effect.
    if (!delta) return
    event.preventDefault()
    pager.go(delta)
  }

  return (
    <Viewer box={box} ariaLabel={name} className={styles.lightbox} onClose={onClose} onKey={step}>
      <span className={styles.name} aria-hidden>
        <FileName name={name} />
      </span>
      <div className={styles.bar}>
        {media && <IconButton icon={Download} label="Save image" onClick={save} />}
        <IconButton icon={X} label="Close" onClick={onClose} />
      </div>
      {(count > 1 || pager.open) && <Paging pager={pager} count={count} />}
      <Shown picture={picture} name={name} url={url} onSave={save} />
      {failure && <LightboxStatus state={failure} canRequest={canRequest} busy={asking} onAction={act} />}
    </Viewer>
  )
}

interface ShownProps {
  picture: Picture
  name: string
  url: string | null
  onSave(): void
}

function Shown({ picture, name, url, onSave }: ShownProps) {
  const { blurhash, w, h } = picture.attachment
  // Called before the early return below, because hooks must run in the same order on each render,
  // with or without a url.
  const placeholder = usePlaceholderUrl(blurhash)
  // The url is also the key, so each picture gets a new element and the previous one doesn't stay
  // visible while the next decodes.
  if (url)
    return <img key={url} ref={savedBy(onSave)} className={styles.picture} src={url} alt={name} draggable={false} />
  // Gives the placeholder the size of the real picture, so that the change between them moves
  // less: 1200 by 800 sets a width of 1200px and an aspect of 1.5. If either side is missing or 0,
  // the style sheet alone decides.
  const size = w && h ? styleVariables({ '--width': `${w}px`, '--aspect': w / h }) : undefined
  return (
    placeholder && <img className={styles.placeholder} style={size} src={placeholder} alt={name} draggable={false} />
  )
}

function Paging({ pager, count }: { pager: LightboxPager; count: number }) {
  // The index counts from zero and is shown from one: index 2 of 20 reads "3 / 20", and "3 / 20+"
  // while the list is open. The counter is hidden from screen readers, so a failure to load more
  // is repeated in a status element, which stays mounted so that its change is announced.
  const { index, go, open, canPrev, canNext, waiting, failedAtEnd } = pager
  return (
    <>
      <IconButton
        icon={ChevronLeft}
        {...REPEATABLE}
        label="Previous image"
        className={styles.previous}
        unavailable={!canPrev}
        onClick={() => go(-1)}
      />
      <IconButton
        icon={waiting ? LoaderCircle : ChevronRight}
        {...REPEATABLE}
        label={waiting ? 'Loading older images' : 'Next image'}
        title={waiting ? 'Loading older images…' : 'Next image'}
        className={styles.next}
        aria-busy={waiting || undefined}
        unavailable={!canNext}
        onClick={() => go(1)}
      />
      <span className={styles.counter} aria-hidden>
        {index + 1} / {count}
        {open && '+'}
        {failedAtEnd && " · Couldn't load more"}
      </span>
      <span className="sr" role="status">
        {failedAtEnd && "Couldn't load older images."}
      </span>
    </>
  )
}

interface LightboxStatusProps {
  state: MediaTileState
  canRequest: boolean
  busy: boolean
  onAction(): void
}

function LightboxStatus({ state, canRequest, busy, onAction }: LightboxStatusProps) {
  // A face may carry a note, whose spoken text then replaces the face's own. Without an action
  // there is no button. A request uses the face's label, and other actions read "Retry".
  const face = mediaTileFace(state, canRequest)
  return (
    <div className={styles.status} role="status">
      {(face.note ?? face).spoken('Image')}
      {face.action && (
        <Button type="button" variant="primary" className="small" loading={busy} unavailable={busy} onClick={onAction}>
          {face.action === 'request' ? face.label : 'Retry'}
        </Button>
      )}
    </div>
  )
}
