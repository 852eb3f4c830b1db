/*
 * Shows the dialog in which a square is framed on a picture and confirmed. The zoom and centre are
 * the only state; the rectangle is worked out from them on each render and feeds the stage, the
 * previews, the spoken label and `onConfirm`, so what is seen is what is handed over. Drags, keys,
 * wheel, slider and reset all go through `setView`. Uploading is left to the caller, which reports
 * back through `busy` and `error`.
 */
import { useId, useState } from 'react'
import { Button, classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import type { AvatarSource } from './avatar-image.ts'
import { type CropRect, cropRectFor, initialCropView, maxZoomFor, zoomCropView } from './crop.ts'
import styles from './picture.module.css'
import { useCropGestures } from './use-crop-gestures.ts'

const ZOOM_STEP = 0.01
/**
 * Edge lengths in CSS pixels, also used as React keys, so they must differ from one another.
 */
const PREVIEW_SIZES = [84, 36]
const HELP = {
  zoomable:
    'Drag the picture, or focus it and use the arrow keys, to reposition it — scroll, press + or −, or use the slider to zoom. The dimmed corners are stored, but only show on square surfaces.',
  small:
    'This picture is small enough that there is nothing to zoom into — drag it, or focus it and use the arrow keys, to reposition it.',
}

interface AvatarCropModalProps {
  source: AvatarSource
  title: string
  confirmLabel: string
  busy: boolean
  error: string | null
  /**
   * Gets the square in the picture's own pixels, not in those of the screen.
   */
  onConfirm(rect: CropRect): void
  onCancel(): void
}

const percent = (share: number) => `${Math.round(share * 100)}%`

function stageName({ width, height }: AvatarSource, { sx, sy, size }: CropRect, zoom: number) {
  // The position is a share of the room the square has to move in. For a 1200 × 600 picture and a
  // square of 600 at `sx` 300, that is 300 / 600 = 50% from left; downwards there is no room, and
  // the `Math.max(1, …)` makes it 0 / 1 = 0% rather than 0 / 0.
  const [x, y] = [sx / Math.max(1, width - size), sy / Math.max(1, height - size)].map(percent)
  return `Crop area — ${x} from left, ${y} from top, zoom ${percent(zoom)}`
}

export function AvatarCropModal({
  source,
  title,
  confirmLabel,
  busy,
  error,
  onConfirm,
  onCancel,
}: AvatarCropModalProps) {
  // The initial view is computed on the first render only. Another picture therefore needs a new
  // instance, which the picker gets by using the source's URL as the `key`.
  const [view, setView] = useState(() => initialCropView(source))
  const stage = useCropGestures(source, busy, setView)
  const helpId = useId()
  // Computed anew from the view, never stored, so it can't fall out of step with it.
  const rect = cropRectFor(source, view)
  const maxZoom = maxZoomFor(source)

  return (
    <Modal
      className="w2"
      title={title}
      ariaLabel={title}
      dismissable={false}
      closeDisabled={busy}
      initialFocusRef={stage.ref}
      onClose={onCancel}
    >
      <div className={classNames('body', styles.body)}>
        <div className={styles.panes}>
          <div
            {...stage}
            className={styles.stage}
            role="application"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture
            tabIndex={0}
            aria-label={stageName(source, rect, view.zoom)}
            aria-describedby={helpId}
          >
            <Cropped source={source} rect={rect} />
          </div>
          <Previews source={source} rect={rect} />
        </div>
        <div className={styles.zoom}>
          <ZoomSlider
            zoom={view.zoom}
            maxZoom={maxZoom}
            busy={busy}
            onZoom={(zoom) => setView(zoomCropView(source, view, zoom))}
          />
          <Button variant="ghost" className="small" disabled={busy} onClick={() => setView(initialCropView(source))}>
            Reset
          </Button>
        </div>
        <ErrorNote error={error} />
        <SettingsNote id={helpId}>{maxZoom > 1 ? HELP.zoomable : HELP.small}</SettingsNote>
      </div>
      <footer>
        <Button variant="ghost" disabled={busy} onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="primary" loading={busy} unavailable={busy} onClick={() => onConfirm(rect)}>
          {busy ? 'Uploading…' : confirmLabel}
        </Button>
      </footer>
    </Modal>
  )
}

/**
 * Draws nothing for `null`. The alert role has the message read out when it appears, without
 * moving the focus.
 */
export const ErrorNote = ({ error }: { error: string | null }) =>
  error && (
    <div role="alert">
      <SettingsNote tone="error">{error}</SettingsNote>
    </div>
  )

interface CropProps {
  source: AvatarSource
  rect: CropRect
}

/** Placed so that the square fills the parent, whatever its size. */
function Cropped({ source: { url, width }, rect: { sx, sy, size } }: CropProps) {
  // Everything is a multiple of the parent's edge, so one calculation serves the stage and both
  // previews. For a picture 1200 wide with a square of 600 at `sx` 300, `--width` is 2 and
  // `--left` is -0.5: twice as wide as the parent and shifted left by half of it.
  const place = styleVariables({ '--width': width / size, '--left': -sx / size, '--top': -sy / size })
  return <img className={styles.picture} style={place} src={url} alt="" draggable={false} />
}

const Previews = (crop: CropProps) => (
  <div className={styles.previews}>
    Preview
    {PREVIEW_SIZES.map((edge) => (
      <div key={edge} className={styles.preview} style={styleVariables({ '--edge': `${edge}px` })}>
        <Cropped {...crop} />
      </div>
    ))}
  </div>
)

interface ZoomSliderProps {
  zoom: number
  maxZoom: number
  busy: boolean
  onZoom(zoom: number): void
}

function ZoomSlider({ zoom, maxZoom, busy, onZoom }: ZoomSliderProps) {
  // Rounded up to a whole step so the slider's end reaches the full zoom: 2.34375 becomes 2.35,
  // and `zoomCropView` cuts the surplus off again. When `maxZoom` is 1 the top is still 1.01,
  // which keeps the `--fill` division below from being 0 / 0; the slider is disabled then.
  const top = Math.max(1 + ZOOM_STEP, Math.ceil(maxZoom * 100) / 100)
  return (
    <label>
      Zoom
      <input
        type="range"
        className="slider"
        style={styleVariables({ '--fill': percent((zoom - 1) / (top - 1)) })}
        aria-valuetext={percent(zoom)}
        min={1}
        max={top}
        step={ZOOM_STEP}
        value={zoom}
        disabled={busy || maxZoom === 1}
        onChange={(event) => onZoom(event.target.valueAsNumber)}
      />
    </label>
  )
}
